#include "engine/frames/SnapshotStyle.h"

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

} // namespace cobaltine
