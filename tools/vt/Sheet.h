#pragma once

#include "tools/vt/Command.h"

namespace vt {

/// Draws one picture of all that a screen may have to show: styles, scripts, emoji, boxes, blocks,
/// separators.
extern const Command sheet;

} // namespace vt
