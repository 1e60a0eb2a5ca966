#pragma once

#include "engine/frames/SnapshotStyle.h"
#include "engine/model/BufferLine.h"

#include <cstdint>
#include <optional>

namespace cobaltine {

/// Tells which columns of a row light up: those that Copy takes.
struct SnapshotSelectionResolver {
    SnapshotSelectionState selection;
    std::int64_t cols = 0;

    /// The row counts from the oldest line kept.
    std::optional<ColumnRange> columns(std::int64_t row) const;
};

} // namespace cobaltine
