#pragma once

#include "tools/vt/Command.h"

namespace vt {

/// Measures how fast a terminal takes what stands in files.
extern const Command bench;

} // namespace vt
