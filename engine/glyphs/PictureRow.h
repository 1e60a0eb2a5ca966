#pragma once

#include "engine/frames/SnapshotRenderContext.h"
#include "engine/model/RenderLineMode.h"
#include "platform/PixelGrid.h"
#include "platform/PixelRect.h"

#include <algorithm>
#include <cstdint>

namespace cobaltine {

/// The cells of a picture in whole device pixels.
struct CellPixels {
    double scale = 1; ///< device pixels in a point
    int width = 1;
    int height = 1;

    CellPixels() = default;
    explicit CellPixels(const SnapshotRenderContext& context)
        : scale(context.imageScale),
          width(pixels(context.cellDimension.width)),
          height(pixels(context.cellDimension.height)) {}

    /// A length in points, at least one pixel long.
    int pixels(double points) const { return int(std::max(1.0, platform::nearestPixel(points * scale))); }

    bool operator==(const CellPixels&) const = default;
};

/// How much larger than usual the characters of a line are.
struct Stretch {
    int x = 1;
    int y = 1;

    Stretch() = default;
    explicit Stretch(RenderLineMode mode)
        : x(mode == RenderLineMode::single ? 1 : 2),
          y(mode == RenderLineMode::doubledTop || mode == RenderLineMode::doubledDown ? 2 : 1) {}

    bool operator==(const Stretch&) const = default;
};

/// Where a row of a snapshot lies in a picture.
struct PictureRow {
    int left = 0; ///< of its first cell
    int top = 0;  ///< of its characters: a lower half begins a row above itself
    Stretch stretch;
    platform::PixelRect cells; ///< what belongs to the row
    /// Where its letters may reach: half a row up and down. No accent is cut off there, and a change repaints
    /// no more than that. The halves of a line of double height end where they meet.
    platform::PixelRect ink;

    PictureRow() = default;
    /// `index` counts from the picture's top.
    PictureRow(std::int64_t index, RenderLineMode mode, const CellPixels& cell, int pictureWidth)
        : stretch(mode) {
        const int reach = cell.height / 2;
        const int rowTop = int(index) * cell.height;
        const int above = mode == RenderLineMode::doubledDown ? 0 : reach;
        const int below = mode == RenderLineMode::doubledTop ? 0 : reach;
        top = mode == RenderLineMode::doubledDown ? rowTop - cell.height : rowTop;
        cells = {0, rowTop, pictureWidth, cell.height};
        ink = {0, rowTop - above, pictureWidth, cell.height + above + below};
    }

    void move(int x, int y) {
        left += x;
        top += y;
        for (platform::PixelRect* rect : {&cells, &ink}) {
            rect->x += x;
            rect->y += y;
        }
    }
};

} // namespace cobaltine
