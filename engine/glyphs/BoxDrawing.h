#pragma once

#include "engine/glyphs/CustomGlyphMetrics.h"

#include "platform/canvas/Canvas.h"

#include <cstdint>
#include <span>

namespace cobaltine {

/// A box-drawing character (U+2500 to U+257F) of a row.
struct BoxDrawingRenderItem {
    std::int64_t column = 0;
    std::int64_t columnWidth = 1;
    char32_t codePoint = 0;
    platform::Color foregroundColor{};
};

/// Where one character is drawn.
struct BoxDrawingCell {
    platform::Point origin{}; ///< the bottom left corner, in points
    platform::Size size{};    ///< in points
    double scale = 1;         ///< device pixels in a point
    int baseThickness = 1;    ///< of a light line, in device pixels
};

/// Lines on whole device pixels, so that they join across cells. Wants anti-aliasing off: arcs and diagonals
/// switch it on themselves, and diagonals leave it off. Draws nothing for other characters.
void drawBoxDrawingGlyph(char32_t codePoint, platform::Canvas& canvas, const platform::Color& color,
                         const BoxDrawingCell& cell);

/// `origin` is the bottom left corner of the row.
void drawBoxDrawings(std::span<const BoxDrawingRenderItem> items, platform::Canvas& canvas,
                     const CustomGlyphMetrics& metrics, platform::Point origin);

} // namespace cobaltine
