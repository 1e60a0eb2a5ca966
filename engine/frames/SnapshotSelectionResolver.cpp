#include "engine/frames/SnapshotSelectionResolver.h"

#include "engine/selection/SelectedColumns.h"

namespace cobaltine {

std::optional<ColumnRange> SnapshotSelectionResolver::columns(std::int64_t row) const {
    if (!selection.active) return {};
    const auto& [active, start, end, isBlock, isEndExact] = selection;
    return selectedColumns({.start = start, .end = end, .isBlock = isBlock, .isEndExact = isEndExact}, row,
                           cols);
}

} // namespace cobaltine
