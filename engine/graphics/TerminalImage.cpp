#include "engine/graphics/TerminalImage.h"

#include <algorithm>

namespace cobaltine {

namespace {

constexpr double hair = 1e-6;

} // namespace

std::optional<TerminalImage> TerminalImage::bandOn(std::int64_t line) const {
    const double pixelsPerRow = sourceHeight / rows;
    TerminalImage band = *this;
    band.top = std::max(top - static_cast<double>(line), 0.0);
    const double first = static_cast<double>(line) + band.top - top; // of the picture's own rows
    band.rows = std::min(1 - band.top, rows - first);
    if (!(band.rows > hair)) return std::nullopt;
    band.sourceY = sourceY + first * pixelsPerRow;
    band.sourceHeight = band.rows * pixelsPerRow;
    return band;
}

bool TerminalImage::covers(const TerminalImage& other) const {
    const auto contains = [](double start, double length, double otherStart, double otherLength) {
        return start <= otherStart + hair && otherStart + otherLength <= start + length + hair;
    };
    return image && image->isOpaque() && image->pixels() && contains(top, rows, other.top, other.rows) &&
           contains(static_cast<double>(col) + left, cols, static_cast<double>(other.col) + other.left,
                    other.cols);
}

} // namespace cobaltine
