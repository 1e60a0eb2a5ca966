#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace cobaltine {

/// What to draw for a character in right-to-left text: brackets open to the other side, and box-drawing
/// corners turn around when the line asks for it. None when it looks the same.
std::optional<std::u32string> mirroredText(std::u32string_view text, bool boxMirroring);

} // namespace cobaltine
