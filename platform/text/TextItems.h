#pragma once

#include "platform/text/Font.h"
#include "platform/text/FontFace.h"

#include <cstdint>
#include <string_view>
#include <vector>

namespace platform {

/// A piece of text that HarfBuzz can shape at once: it has one font and one script, and is a single grapheme
/// where the script runs from right to left.
struct TextItem {
    Font font;
    hb_script_t script;
    std::uint32_t begin;
    std::uint32_t end; ///< both in UTF-16 units
};

/// Finds a font for everything that `font` lacks.
std::vector<TextItem> itemized(std::u16string_view text, const Font& font);

} // namespace platform
