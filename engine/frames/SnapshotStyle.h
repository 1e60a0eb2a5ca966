#pragma once

#include "engine/frames/LinkHighlightMode.h"
#include "engine/model/Position.h"
#include "engine/reports/LinkLookup.h"

#include <optional>
#include <vector>

namespace cobaltine {

class SelectionService;

/// What the user has selected, as plain values. Rows count from the oldest line kept.
struct SnapshotSelectionState {
    bool active = false;
    Position start;
    Position end;
    bool isBlock = false;
    bool isEndExact = false; ///< the later end is an edge also on the last column

    SnapshotSelectionState() = default;
    /// The caller holds the terminal's lock.
    explicit SnapshotSelectionState(const SelectionService& selection);

    bool operator==(const SnapshotSelectionState&) const = default;
};

/// What stands out on the screen without being a part of its text.
struct SnapshotStyle {
    SnapshotSelectionState selection;
    std::optional<std::vector<LinkMatch::RowRange>> linkHighlightRange;
    LinkHighlightMode linkHighlightMode = LinkHighlightMode::hoverWithModifier;
    bool commandActive = false; ///< the link key is held
    bool textBlinkVisible = true;
    bool enableOsc8Hyperlinks = true;

    bool operator==(const SnapshotStyle&) const = default;
};

} // namespace cobaltine
