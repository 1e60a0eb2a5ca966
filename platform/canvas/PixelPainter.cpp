/*
 * Paints rectangles, glyphs and bitmaps into a bitmap by cutting each to the clip and handing its
 * rows to the blend functions. The clip lies within the bitmap, so the cut also keeps row
 * addresses inside it. A glyph of plain coverage that lies wholly within the clip skips the
 * cutting and is blended in one call.
 */
#include "platform/canvas/PixelPainter.h"

#include "platform/text/GlyphPicture.h"

#include <algorithm>
#include <cstring>

namespace platform {

namespace {

/// Cells are narrow: four pixels at a time, the last four once more where there is a rest.
void fillPixels(std::uint32_t* pixels, int count, std::uint32_t color) {
    // Fewer than four pixels would make the last copy begin before the row.
    if (count < 4 || count > 64) {
        std::fill_n(pixels, count, color);
        return;
    }
    const std::uint32_t four[] = {color, color, color, color};
    for (int x = 0; x + 4 <= count; x += 4) std::memcpy(pixels + x, four, sizeof four);
    // Overlaps the copies before it: of 10 pixels, fours are written at 0, 4 and 6.
    std::memcpy(pixels + count - 4, four, sizeof four);
}

} // namespace

void PixelPainter::fill(const PixelRect& rect, const Ink& ink) {
    const PixelRect area = rect.intersected(clip());
    for (int y = area.y; y < area.maxY(); ++y) {
        std::uint32_t* const pixels = bitmap_.row(y) + area.x;
        // At full coverage an ink of full weight leaves nothing of what was there, so its colour
        // can simply be written.
        if (ink.isOpaque())
            fillPixels(pixels, area.width, ink.color);
        else
            blendColor(pixels, area.width, ink, 255);
    }
}

void PixelPainter::draw(const GlyphPicture& picture, int x, int y, const Ink& ink) {
    const PixelRect place{x + picture.left, y - picture.top, picture.width, picture.height};
    const bool isColor = picture.format == GlyphPicture::Format::color;
    const PixelRect& seen = clip();
    // Colour pictures are left out because a mask has one byte for each pixel.
    if (!isColor && place.x >= seen.x && place.maxX() <= seen.maxX() && place.y >= seen.y &&
        place.maxY() <= seen.maxY()) {
        if (place.isEmpty()) return;
        blendMask(bitmap_.row(place.y) + place.x, bitmap_.width(), ink,
                  {.coverage = picture.pixels.data(), .stride = picture.stride, .height = picture.height});
        return;
    }
    const PixelRect area = place.intersected(clip());
    // Bytes cut off at the left: a glyph at column -3 with the clip at 0 skips three pixels of
    // each row.
    const std::size_t skipped = std::size_t(area.x - place.x) * picture.bytesPerPixel();
    for (int line = area.y; line < area.maxY(); ++line) {
        const std::uint8_t* const row = picture.row(line - place.y) + skipped;
        std::uint32_t* const pixels = bitmap_.row(line) + area.x;
        if (isColor)
            blendPicture(pixels, area.width, row);
        else
            blendMask(pixels, area.width, ink, row);
    }
}

void PixelPainter::draw(const Bitmap& image, int x, int y, std::uint8_t opacity) {
    const PixelRect area = PixelRect{x, y, image.width(), image.height()}.intersected(clip());
    for (int line = area.y; line < area.maxY(); ++line) {
        // Both offsets lead back from the target to the image's own pixels, so a negative `x` or
        // `y` starts further inside the image.
        const std::uint32_t* const pixels = image.row(line - y) + (area.x - x);
        blendPicture(bitmap_.row(line) + area.x, area.width, reinterpret_cast<const std::uint8_t*>(pixels),
                     opacity);
    }
}

} // namespace platform
