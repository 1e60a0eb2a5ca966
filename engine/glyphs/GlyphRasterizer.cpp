/*
 * Turns one glyph of a font into a bitmap of four bytes a pixel. rasterize rounds the ink box to
 * whole pixels, lets the platform draw the glyph, widens the box to hold what was drawn and copies
 * the drawing into it. Last it decides whether the pixels are colours or a mask. Heights count
 * upwards from the baseline, while the rows of the bitmap run downwards.
 */
#include "engine/glyphs/GlyphRasterizer.h"

#include "platform/text/GlyphPicture.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace cobaltine {

namespace {

/// Whole pixels, from the glyph's origin.
struct PixelBox {
    int left;
    int bottom;
    int right;
    int top;

    int width() const { return right - left; }
    int height() const { return top - bottom; }
};

std::optional<PixelBox> pixelBox(const platform::Rect& bounds) {
    constexpr double limit = 8192;
    // The comparison has to be this way round: a NaN fails it and is turned down, as infinite
    // edges are, before the casts to int.
    const auto isUsable = [](double edge) { return std::abs(edge) <= limit; }; // false for what is no number
    if (bounds.isEmpty() || !isUsable(bounds.x) || !isUsable(bounds.y) || !isUsable(bounds.maxX()) ||
        !isUsable(bounds.maxY()))
        return std::nullopt;
    // Rounds outwards, so that no ink is cut off: edges at 0.4 and 5.2 give 0 to 6. A bottom at
    // -2.3 becomes -3, where a plain cast would stop at -2.
    return PixelBox{.left = static_cast<int>(std::floor(bounds.x)),
                    .bottom = static_cast<int>(std::floor(bounds.y)),
                    .right = static_cast<int>(std::ceil(bounds.maxX())),
                    .top = static_cast<int>(std::ceil(bounds.maxY()))};
}

/// Hinting moves edges, so that a picture may reach beyond the ink box.
void includePicture(PixelBox& box, const platform::GlyphPicture& picture) {
    // An empty picture has no position that should widen the box.
    if (picture.width == 0) return;
    box.left = std::min(box.left, picture.left);
    box.right = std::max(box.right, picture.left + picture.width);
    box.top = std::max(box.top, picture.top);
    box.bottom = std::min(box.bottom, picture.top - picture.height);
}

// The box must enclose the picture, or the rows would be written outside the buffer;
// includePicture sees to that.
GlyphBitmap bitmapOf(const platform::GlyphPicture& picture, const PixelBox& box) {
    GlyphBitmap bitmap{.width = box.width(),
                       .height = box.height(),
                       .bearing = {static_cast<double>(box.left), static_cast<double>(box.bottom)},
                       .pixels = {}};
    const auto rowBytes = static_cast<std::size_t>(bitmap.width) * 4;
    // New bytes are zero, so whatever the picture doesn't cover stays transparent.
    bitmap.pixels.resize(rowBytes * static_cast<std::size_t>(bitmap.height));
    for (int y = 0; y < picture.height; ++y) {
        const std::uint8_t* from = picture.row(y);
        // With the box's top at 10 and the picture's at 8, the first row goes to row 2. With left
        // edges at -1 and 1, it starts 2 pixels, or 8 bytes, in.
        std::uint8_t* to = bitmap.pixels.data() +
                           static_cast<std::size_t>(box.top - picture.top + y) * rowBytes +
                           static_cast<std::size_t>(picture.left - box.left) * 4;
        if (picture.format == platform::GlyphPicture::Format::color)
            std::copy_n(from, picture.width * 4, to);
        else
            for (int x = 0; x < picture.width; ++x) std::fill_n(to + x * 4, 4, from[x]);
    }
    return bitmap;
}

/// Greys count as colours, unlike the white letters that serve as a mask.
bool hasColor(const std::vector<std::uint8_t>& pixels) {
    for (std::size_t i = 0; i < pixels.size(); i += 4)
        if (pixels[i] != pixels[i + 3] || pixels[i + 1] != pixels[i + 3] || pixels[i + 2] != pixels[i + 3])
            return true;
    return false;
}

} // namespace

GlyphRasterizationResult GlyphRasterizer::rasterize(const platform::Font& font, platform::GlyphId glyph,
                                                    const platform::Rect& bounds, bool darkOnLight) const {
    auto box = pixelBox(bounds);
    if (!box) return std::unexpected(MissingGlyphBitmap::empty);
    // The scale is 1 because the font's size is in device pixels already.
    const auto picture = platform::rasterise(font, glyph, {.x = 1, .y = 1});
    if (!picture) return std::unexpected(MissingGlyphBitmap::transientFailure);
    includePicture(*box, *picture);

    GlyphBitmap bitmap = bitmapOf(*picture, *box);
    // Dark text with smoothing is taken as a mask without a look at its pixels, unless the font
    // may hold coloured glyphs.
    const bool isCoverage = fontSmoothing && darkOnLight && !isColorFont(font);
    bitmap.isColor = !isCoverage && hasColor(bitmap.pixels);
    return bitmap;
}

bool GlyphRasterizer::isColorFont(const platform::Font& font) {
    // The tables are searched only when the font itself reports no coloured glyphs; one matching
    // table is enough.
    if (font.hasColorGlyphs()) return true;
    constexpr std::uint32_t colorTables[] = {0x73626978, 0x43424454, 0x434F4C52,
                                             0x53564720}; // sbix CBDT COLR SVG
    return std::ranges::any_of(font.tableTags(), [&](std::uint32_t tag) {
        return std::ranges::find(colorTables, tag) != std::end(colorTables);
    });
}

} // namespace cobaltine
