#pragma once

#include "engine/process/LocalProcess.h"
#include "tools/vt/Command.h"

namespace vt {

/// A command as it is started on a terminal of the workbench: sought along PATH, and in an environment that
/// tells it what terminal it has.
cobaltine::LocalProcess::Program programOf(Arguments command);

} // namespace vt
