#include "engine/view/ViewGeometry.h"

#include "engine/frames/CellSize.h"
#include "engine/terminal/Terminal.h"
#include "platform/PixelGrid.h"

#include <algorithm>
#include <cmath>

namespace cobaltine {

namespace {

std::int64_t pixels(double points, double scale) {
    return static_cast<std::int64_t>(std::clamp(platform::nearestPixel(points * scale), 1.0, 1e9));
}

} // namespace

ViewGeometry ViewGeometry::of(const platform::Font& font, double lineSpacing, double scale) {
    if (!std::isfinite(scale) || scale <= 0) scale = 1;
    const platform::Size cell = cellSize(font, lineSpacing, scale);
    return {.scale = scale,
            .cell = cell,
            .cellPixels = {.width = pixels(cell.width, scale), .height = pixels(cell.height, scale)}};
}

FrameTerminalSize ViewGeometry::wholeCells(platform::Size view) const {
    return {.cols = std::max<std::int64_t>(pixels(view.width, scale) / cellPixels.width, 1),
            .rows = std::max<std::int64_t>(pixels(view.height, scale) / cellPixels.height, 1)};
}

FrameTerminalSize ViewGeometry::grid(platform::Size view) const {
    const FrameTerminalSize cells = wholeCells(view);
    return {.cols = std::max(cells.cols, Terminal::minimumCols),
            .rows = std::max(cells.rows, Terminal::minimumRows)};
}

platform::Size ViewGeometry::sizeFor(FrameTerminalSize grid) const {
    return {.width = static_cast<double>(grid.cols * cellPixels.width) / scale,
            .height = static_cast<double>(grid.rows * cellPixels.height) / scale};
}

platform::Rect ViewGeometry::bounds(platform::Size view) const {
    return {.width = platform::pixelAbove(view.width * scale) / scale,
            .height = platform::pixelAbove(view.height * scale) / scale};
}

void ViewGeometry::fill(FrameViewState& state, platform::Size view) const {
    state.cellDimension = cell;
    state.cellPixelWidth = cellPixels.width;
    state.cellPixelHeight = cellPixels.height;
    state.renderingScale = state.imageScale = scale;
    state.viewBounds = bounds(view);
    state.viewFrameHeight = state.viewBounds.height;
}

} // namespace cobaltine
