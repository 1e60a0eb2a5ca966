#pragma once

#include "platform/Geometry.h"
#include "platform/PixelGrid.h"

#include <algorithm>

namespace cobaltine {

/// What the painters of box drawing, blocks and powerline glyphs know of their view.
struct CustomGlyphMetrics {
    platform::Size cellSize;       ///< in points
    double scale = 1;              ///< device pixels in a point
    double underlineThickness = 1; ///< of the normal font, in points
    bool antiAliasCustomBlockGlyphs = false;

    /// How thick a light line is, in device pixels.
    int baseThickness() const {
        const double thickness = platform::nearestPixel(scale * underlineThickness * 1.35);
        return int(std::max({1.0, platform::nearestPixel(scale), thickness}));
    }

    /// Rows are counted down from a window's upper edge, which may lie between pixels; what is drawn in them
    /// starts on a whole one.
    platform::Point onPixel(platform::Point point) const {
        return {platform::nearestPixel(scale * point.x) / scale,
                platform::nearestPixel(scale * point.y) / scale};
    }

    bool operator==(const CustomGlyphMetrics&) const = default;
};

} // namespace cobaltine
