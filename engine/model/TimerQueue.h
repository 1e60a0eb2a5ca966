#pragma once

#include "platform/Queue.h"

#include <memory>

namespace cobaltine {

/// The one queue on which the timers of all terminals run.
const std::shared_ptr<platform::Queue>& ioTimerQueue();

} // namespace cobaltine
