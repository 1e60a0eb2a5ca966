#include "engine/interaction/PointerGrid.h"

#include "engine/terminal/Terminal.h"
#include "platform/PixelGrid.h"

#include <algorithm>

namespace cobaltine {

namespace {

constexpr double farthest = 1e9;

std::int64_t pixelsBetween(double corner, double pointer, double scale) {
    const double pixels = platform::pixelBelow(pointer * scale) - platform::nearestPixel(corner * scale);
    return static_cast<std::int64_t>(std::clamp(pixels, -farthest, farthest));
}

/// The last number below a limit, or 0.
std::int64_t below(std::int64_t limit, std::int64_t value) {
    return std::clamp<std::int64_t>(value, 0, std::max<std::int64_t>(limit - 1, 0));
}

} // namespace

PointerPlace PointerGrid::place(WindowPoint pointer, WindowPoint corner) const {
    const Position pixel{.col = pixelsBetween(corner.x, pointer.x, scale),
                         .row = pixelsBetween(corner.y, pointer.y, scale)};
    return {.pixel = pixel, .cell = {.col = pixel.col / cell.width, .row = pixel.row / cell.height}};
}

double PointerGrid::dragDistance() const {
    return std::max(static_cast<double>(std::min(cell.width, cell.height)) / 2, 3 * scale);
}

MousePoint PointerGrid::screenPoint(const Terminal& terminal, const PointerPlace& place) const {
    return {.cell = {.col = below(terminal.cols(), place.cell.col),
                     .row = below(terminal.rows(), place.cell.row)},
            .pixel = {.col = below(terminal.cols() * cell.width, place.pixel.col),
                      .row = below(terminal.rows() * cell.height, place.pixel.row)}};
}

Position ringCell(const Terminal& terminal, const PointerPlace& place) {
    const Buffer& buffer = terminal.buffer();
    return {.col = below(terminal.cols(), place.cell.col),
            .row = below(buffer.lines().count(), buffer.yDisp() + place.cell.row)};
}

} // namespace cobaltine
