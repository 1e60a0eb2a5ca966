#include "engine/view/CaretPlace.h"

#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

std::optional<CaretPlace> CaretPlace::of(const Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    const std::int64_t bufferRow = buffer.yBase() + buffer.y();
    if (bufferRow < 0 || bufferRow >= buffer.lines().count()) return std::nullopt;

    const BufferLine& line = buffer.lines()[bufferRow];
    const std::int64_t viewRow = bufferRow - buffer.yDisp();
    CaretPlace place{.row = std::clamp<std::int64_t>(viewRow, 0, terminal.rows() - 1),
                     .column = buffer.x(),
                     .bufferRow = bufferRow,
                     .isInView = viewRow >= 0 && viewRow < terminal.rows(),
                     .isDoubled = line.renderMode() != RenderLineMode::single};
    if (line.count() > 0) {
        place.column = std::min(place.column, line.count() - 1);
        place.columns = std::max(line.getWidth(place.column), 1);
    }
    return place;
}

platform::Rect CaretPlace::rect(platform::Size cell, double viewHeight) const {
    const double width = isDoubled ? 2 * cell.width : cell.width;
    return {.x = width * static_cast<double>(column),
            .y = viewHeight - cell.height * static_cast<double>(row + 1),
            .width = width * static_cast<double>(columns),
            .height = cell.height};
}

} // namespace cobaltine
