#pragma once

#include "platform/text/Font.h"

#include <string_view>

namespace platform {

/// The font to draw the characters of one grapheme with: this one, one of its cascade, or one of the system.
/// What belongs to emoji is looked for in colour first, or without colour where the text says so.
/// None when no font has all of them.
std::optional<Font> fontCovering(const Font& font, std::u32string_view grapheme);

} // namespace platform
