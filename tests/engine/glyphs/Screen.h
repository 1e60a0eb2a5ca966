/*
 * Gives tests a bitmap and a canvas that draws into it at a given number of pixels per point, with
 * the metrics of a cell to match, and tells which pixels got ink.
 */
#pragma once

#include "engine/glyphs/CustomGlyphMetrics.h"

#include "platform/canvas/Canvas.h"

#include <cmath>
#include <ostream>

namespace cobaltine {

/// A window of a few rows, as large as its scale and its height in points make it.
struct Screen {
    Screen(double pixelsPerPoint, double height)
        : viewHeight(height),
          bitmap(int(std::ceil(120 * pixelsPerPoint)), int(std::ceil(height * pixelsPerPoint))),
          canvas(bitmap, pixelsPerPoint) {
        metrics.scale = pixelsPerPoint;
        metrics.underlineThickness = 0.57;
        // Cells take whole pixels: at 1.25 pixels per point a width of 7.83 is 9.79 pixels,
        // rounded to 10, which makes the cell 8 points wide.
        metrics.cellSize = {platform::nearestPixel(7.83 * pixelsPerPoint) / pixelsPerPoint,
                            platform::nearestPixel(17 * pixelsPerPoint) / pixelsPerPoint};
    }

    Screen(const Screen&) = delete;
    Screen& operator=(const Screen&) = delete;

    // Points count upwards from the bottom edge, so row 0 has the greatest y.
    platform::Point rowOrigin(int row) const { return {0, viewHeight - metrics.cellSize.height * (row + 1)}; }
    // True from an alpha of 51 on, as 51 * 5 is 255.
    bool hasInk(int x, int y) const { return (bitmap.row(y)[x] >> 24) * 5 >= 255; }

    friend std::ostream& operator<<(std::ostream& out, const Screen& screen) {
        return out << "scale " << screen.metrics.scale << ", height " << screen.viewHeight;
    }

    double viewHeight;
    platform::Bitmap bitmap;
    // Declared after the bitmap because it is constructed from it.
    platform::Canvas canvas;
    CustomGlyphMetrics metrics;
};

constexpr double scales[] = {1, 1.25, 1.5, 1.75, 2, 2.5, 3};

} // namespace cobaltine
