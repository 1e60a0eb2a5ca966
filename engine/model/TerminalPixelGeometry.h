#pragma once

#include <cstdint>

namespace cobaltine {

/// The character grid and the size of one cell in pixels.
struct TerminalPixelGeometry {
    std::int64_t rows = 0;
    std::int64_t columns = 0;
    std::int64_t cellWidth = 0;
    std::int64_t cellHeight = 0;

    bool operator==(const TerminalPixelGeometry&) const = default;
};

} // namespace cobaltine
