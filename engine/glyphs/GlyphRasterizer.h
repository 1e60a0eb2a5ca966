#pragma once

#include "platform/text/Font.h"

#include <cstdint>
#include <expected>
#include <vector>

namespace cobaltine {

/// A glyph as the renderer keeps it in its atlases.
///
/// Four bytes a pixel, the top row first, without padding: blue, green, red and alpha, premultiplied. All
/// four hold the same coverage in the picture of a letter, which is drawn in any colour.
struct GlyphBitmap {
    int width = 0;
    int height = 0;
    platform::Point bearing; ///< the bottom left corner, from the glyph's origin, in whole pixels
    std::vector<std::uint8_t> pixels;
    bool isColor = false;
};

enum class MissingGlyphBitmap {
    empty,            ///< nothing to draw, for good
    transientFailure, ///< worth another try later
};

using GlyphRasterizationResult = std::expected<GlyphBitmap, MissingGlyphBitmap>;

class GlyphRasterizer {
  public:
    bool fontSmoothing = true;

    /// `font` has its size in device pixels, `bounds` is the glyph's ink box in them. `darkOnLight` tells
    /// that the glyph will be darker than what lies behind it.
    GlyphRasterizationResult rasterize(const platform::Font& font, platform::GlyphId glyph,
                                       const platform::Rect& bounds, bool darkOnLight) const;

    static bool isColorFont(const platform::Font& font);
};

} // namespace cobaltine
