#include "engine/frames/SnapshotStyle.h"

#include "engine/frames/SnapshotSelectionResolver.h"
#include "engine/selection/SelectedColumns.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

SnapshotSelectionState::SnapshotSelectionState(const SelectionService& selection) {
    selection.terminal().terminalLock.preconditionLocked();
    active = selection.isActive();
    start = selection.start();
    end = selection.end();
    isBlock = selection.isBlock();
    isEndExact = selection.isEndExact();
}

std::optional<ColumnRange> SnapshotSelectionResolver::columns(std::int64_t row) const {
    if (!selection.active) return {};
    const auto& [active, start, end, isBlock, isEndExact] = selection;
    return selectedColumns({.start = start, .end = end, .isBlock = isBlock, .isEndExact = isEndExact}, row,
                           cols);
}

} // namespace cobaltine
