#include "engine/frames/FrameViewState.h"

#include "platform/PixelGrid.h"

namespace cobaltine {

void FrameViewState::fitGrid(std::int64_t cols, std::int64_t rows, double scale) {
    cellDimension = cellSize(fonts.normal, 1, scale);
    cellPixelWidth = static_cast<std::int64_t>(platform::nearestPixel(cellDimension.width * scale));
    cellPixelHeight = static_cast<std::int64_t>(platform::nearestPixel(cellDimension.height * scale));
    renderingScale = scale;
    imageScale = scale;
    viewBounds = {.width = static_cast<double>(cols * cellPixelWidth) / scale,
                  .height = static_cast<double>(rows * cellPixelHeight) / scale};
    viewFrameHeight = viewBounds.height;
}

} // namespace cobaltine
