#pragma once

#include "platform/text/Font.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace platform {

/// One glyph at its final size, to be drawn at whole device pixels. Without pixels when the glyph is blank.
///
/// The top row comes first. Rows are `stride` pixels long, a multiple of four; what lies beyond `width` is 0.
struct GlyphPicture {
    enum class Format : std::uint8_t {
        coverage, ///< a byte a pixel: how much of it the glyph covers
        color,    ///< four bytes a pixel: blue, green, red, alpha, premultiplied
    };

    Format format = Format::coverage;
    int width = 0;
    int height = 0;
    int stride = 0;
    int left = 0; ///< pixels from the glyph's origin to the picture's left edge
    int top = 0;  ///< pixels from the baseline up to the picture's upper edge
    std::vector<std::uint8_t> pixels;
    /// No other picture has the same one, also when it gets the memory of one that is gone.
    std::uint64_t identity = newIdentity();

    const std::uint8_t* row(int y) const {
        return pixels.data() +
               static_cast<std::size_t>(y) * static_cast<std::size_t>(stride) * bytesPerPixel();
    }
    std::size_t bytesPerPixel() const { return format == Format::color ? 4 : 1; }

  private:
    static std::uint64_t newIdentity();
};

/// Device pixels a point, by axis.
struct GlyphScale {
    double x = 1;
    double y = 1;

    bool operator==(const GlyphScale&) const = default;
};

/// The glyph's picture, from a cache of bounded size. Usable from any thread. None when it cannot be drawn
/// now.
std::shared_ptr<const GlyphPicture> rasterise(const Font& font, GlyphId glyph, GlyphScale scale);

} // namespace platform
