#pragma once

#include "tools/vt/Command.h"

namespace vt {

/// Opens a window with a program on a terminal.
extern const Command window;

} // namespace vt
