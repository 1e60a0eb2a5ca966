#pragma once

#include "tools/vt/Command.h"

namespace vt {

/// Measures how long preparing frames takes, and how long it keeps the program waiting, while a terminal
/// takes what stands in files.
int benchFrames(Arguments arguments);

} // namespace vt
