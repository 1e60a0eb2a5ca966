#pragma once

#include "tools/vt/Command.h"

namespace vt {

/// Compares the two kinds of surfaces that the GPU draws on.
extern const Command surfaces;

} // namespace vt
