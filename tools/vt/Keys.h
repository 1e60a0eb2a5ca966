#pragma once

#include "tools/vt/Command.h"

namespace vt {

/// Shows what keys send to the program, one key event a line.
extern const Command keys;

} // namespace vt
