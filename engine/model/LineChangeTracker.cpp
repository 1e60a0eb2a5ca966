#include "engine/model/LineChangeTracker.h"

namespace cobaltine {

void LineChangeTracker::capture(Buffer& buffer, std::int64_t rows) {
    rows_.clear();
    yBase_ = buffer.yBase();
    for (std::int64_t row = 0; row < rows; ++row) rows_.push_back(lineAt(buffer, yBase_ + row));
}

std::optional<RowRange> LineChangeTracker::changedRows(Buffer& buffer, std::int64_t rows) const {
    std::optional<RowRange> range = changes(buffer, rows, buffer.yBase());
    if (range) *range = {range->first - buffer.yBase(), range->last - buffer.yBase()};
    return range;
}

std::optional<RowRange> LineChangeTracker::scrollInvariantChangedRows(Buffer& buffer,
                                                                      std::int64_t rows) const {
    return changes(buffer, rows, yBase_);
}

/// Ring rows whose line is another one than that captured, when the captured rows begin at `capturedBase`.
std::optional<RowRange> LineChangeTracker::changes(Buffer& buffer, std::int64_t rows,
                                                   std::int64_t capturedBase) const {
    const std::int64_t base = buffer.yBase();
    const auto captured = static_cast<std::int64_t>(rows_.size());
    if (rows <= 0) return std::nullopt;
    if (rows != captured) return RowRange{base, base + rows - 1};
    std::optional<RowRange> range;
    for (std::int64_t row = base; row < base + rows; ++row) {
        const std::int64_t index = row - capturedBase;
        const bool wasThere = index >= 0 && index < captured;
        if (wasThere && rows_[static_cast<std::size_t>(index)] == lineAt(buffer, row)) continue;
        range = RowRange{range ? range->first : row, row};
    }
    return range;
}

LineChangeTracker::Row LineChangeTracker::lineAt(Buffer& buffer, std::int64_t ringRow) {
    if (ringRow < 0 || ringRow >= buffer.lines().count()) return {};
    const BufferLine& line = buffer.lines()[ringRow];
    return {line.renderIdentity(), line.generation()};
}

} // namespace cobaltine
