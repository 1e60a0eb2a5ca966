#pragma once

#include "platform/Queue.h"

#include <string>

namespace platform {

/// Runs a job that may block on a thread of its own, which ends with it. A serial queue would make everything
/// behind the job wait too.
void runInBackground(std::string threadName, Job job);

} // namespace platform
