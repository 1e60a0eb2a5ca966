#pragma once

#include "engine/graphics/ImageSizeRequest.h"
#include "engine/graphics/TerminalImage.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace cobaltine {

class Terminal;

// Pictures that stand on lines, and scroll, move and vanish with them. The caller holds the terminal's lock.

/// A band as a painter or a host finds it.
struct TerminalRasterPlacement {
    std::int64_t row = 0;
    TerminalImage band;
};

/// What a program asked for, in the unit of the cell's length; `own` is the picture's, and `cells` a screen
/// full of them.
double requestedLength(const ImageSizeRequest& request, double cell, std::int64_t cells, double own);

/// How large a picture shall be, and the cells that it is cut for, in any unit.
struct RasterImageSize {
    double cellWidth = 0;
    double cellHeight = 0;
    ImageSizeRequest width;
    ImageSizeRequest height;
    bool preserveAspectRatio = true;
};
/// Puts a picture at the cursor, which ends up below it. One that can't be shown changes nothing.
void insertRasterImage(Terminal& terminal, const std::shared_ptr<TerminalRasterImage>& image,
                       const RasterImageSize& size);

/// Where a picture stands from the cursor on, in cells.
struct RasterImageBox {
    double left = 0;
    double top = 0;
    double cols = 0;
    double rows = 0;
    std::int64_t lines = 0; ///< that the cursor moves down
};
void placeRasterImage(Terminal& terminal, const std::shared_ptr<TerminalRasterImage>& image,
                      const RasterImageBox& box);

/// Adds a band to the cursor's line, and takes away what it hides.
void attachImageToCursorLine(Terminal& terminal, TerminalImage band);

/// Those of one line, counted from the oldest one kept.
std::vector<TerminalRasterPlacement> rasterImageSlices(Terminal& terminal, std::int64_t row);
/// Those in view, with rows counted from its top.
std::vector<TerminalRasterPlacement> rasterImagePlacements(Terminal& terminal);

} // namespace cobaltine
