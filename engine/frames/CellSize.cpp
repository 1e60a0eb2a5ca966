/*
 * Works out a cell's size in points from the font's line metrics and the advance of its W, snapped
 * to device pixels and held between 1 and 8192.
 */
#include "engine/frames/CellSize.h"

#include "platform/PixelGrid.h"

#include <algorithm>
#include <cmath>

namespace cobaltine {
namespace {

/// A side that is not a number becomes 1.
double clampedSide(double side) {
    return side >= 1 ? std::min(side, 8192.0) : 1;
}

double letterAdvance(const platform::Font& font) {
    auto letter = font.glyph(U'W');
    if (!letter) letter = font.glyphNamed("W");
    return letter ? font.advance(*letter) : 0;
}

} // namespace

platform::Size cellSize(const platform::Font& font, double lineSpacing, double scale) {
    const platform::FontMetrics& metrics = font.metrics();
    // Rounded up to whole points before the scale comes in: 13.2 at a spacing of 1.2 is 15.84,
    // which becomes 16.
    const double lineHeight = std::ceil((metrics.ascent + metrics.descent + metrics.leading) * lineSpacing);
    return {.width = clampedSide(platform::nearestPixel(letterAdvance(font) * scale) / scale),
            .height = clampedSide(platform::pixelAbove(lineHeight * scale) / scale)};
}

} // namespace cobaltine
