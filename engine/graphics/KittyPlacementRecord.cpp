/*
 * Takes whole rows off a placement and shrinks the picture and its source in the same proportion.
 */
#include "engine/graphics/KittyPlacementRecord.h"

namespace cobaltine {

void KittyPlacementRecord::cutTop(std::int64_t count) {
    // With rowOffset 0.5 and drawnRows 2, cutting 1 row loses 0.5 drawn rows, a quarter of
    // sourceHeight.
    const double lost = std::clamp(static_cast<double>(count) - rowOffset, 0.0, drawnRows);
    const double lostSource = drawnRows > 0 ? sourceHeight * lost / drawnRows : 0;
    sourceY += lostSource;
    sourceHeight -= lostSource;
    drawnRows -= lost;
    rowOffset = 0;
    pixelOffsetY = 0;
    row += count;
    rows -= count;
}

void KittyPlacementRecord::cutBottom(std::int64_t count) {
    rows -= count;
    const double left = std::clamp(static_cast<double>(rows) - rowOffset, 0.0, drawnRows);
    if (drawnRows > 0) sourceHeight *= left / drawnRows;
    drawnRows = left;
}

} // namespace cobaltine
