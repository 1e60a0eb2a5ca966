#include "engine/graphics/TerminalImage.h"

namespace cobaltine {

bool TerminalImage::covers(const TerminalImage& other) const {
    constexpr double hair = 1e-6;
    const auto contains = [](double start, double length, double otherStart, double otherLength) {
        return start <= otherStart + hair && otherStart + otherLength <= start + length + hair;
    };
    return image && image->isOpaque() && image->pixels() && contains(top, rows, other.top, other.rows) &&
           contains(static_cast<double>(col) + left, cols, static_cast<double>(other.col) + other.left,
                    other.cols);
}

} // namespace cobaltine
