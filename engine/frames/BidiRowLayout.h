#pragma once

#include "engine/frames/BidiPresentationState.h"

#include <cstdint>
#include <string>
#include <vector>

namespace cobaltine {

/// A cell in the place where it is shown.
struct BidiCell {
    std::int64_t logicalCol = 0;
    std::int64_t width = 1;
    std::u32string display; ///< drawn in place of the cell's own text; empty leaves that

    bool operator==(const BidiCell&) const = default;
};

/// The order in which a row is read. A row without one is shown as it is stored.
struct BidiRowLayout {
    std::vector<BidiCell> visualCells;            ///< from the left edge on
    std::vector<std::int64_t> logicalToVisualCol; ///< one for each column
    /// One for each column; both columns of a wide character lead to its first.
    std::vector<std::int64_t> visualToLogicalCol;
    BidiDirection baseDirection = BidiDirection::leftToRight;

    bool operator==(const BidiRowLayout&) const = default;
};

} // namespace cobaltine
