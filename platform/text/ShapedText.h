#pragma once

#include "platform/text/Font.h"

#include <memory>
#include <string_view>
#include <vector>

namespace platform {

struct ShapedGlyph {
    GlyphId glyph;
    std::uint32_t offset; ///< of the text it stands for, in UTF-16 units; equal within a cluster
    Point position;       ///< of its origin, from the start of the text
    double advance = 0;   ///< of the pen behind it; none for a mark

    bool operator==(const ShapedGlyph&) const = default;
};

/// Glyphs of one font. In each cluster the glyph with an advance comes first, its marks follow.
struct ShapedRun {
    Font font; ///< the one that has the characters
    std::uint32_t begin = 0;
    std::uint32_t end = 0; ///< of the text behind the run, in UTF-16 units
    std::vector<ShapedGlyph> glyphs;

    bool operator==(const ShapedRun&) const = default;
};

struct ShapedText {
    std::vector<ShapedRun> runs; ///< from left to right

    bool operator==(const ShapedText&) const = default;
};

/// Lays text out from left to right, with the font's ligatures and kerning and with other fonts for what it
/// lacks. Letters of right-to-left scripts are neither joined nor reordered: who wants that does it before.
/// Usable from any thread; remembers what it shaped last.
std::shared_ptr<const ShapedText> shape(std::u16string_view text, const Font& font);

} // namespace platform
