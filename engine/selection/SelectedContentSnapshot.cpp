#include "engine/selection/SelectedContentSnapshot.h"

#include "engine/selection/CharacterStart.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <utility>

namespace cobaltine {

namespace {

struct SelectedRow {
    const BufferLine& line;
    ColumnRange columns; ///< those that its text stands in
    bool isInScrollback = false;
    bool isWhole = false;

    std::span<const PackedCell> cells() const {
        return line.cells().subspan(static_cast<std::size_t>(columns.start),
                                    static_cast<std::size_t>(columns.end - columns.start));
    }
};

/// Calls the body with each selected row until it gives false.
template <typename Body>
bool forSelectedRows(const SelectionService& selection, Body&& body) {
    const Buffer& buffer = selection.terminal().buffer();
    const RowRange rows = selection.selectedRows();
    for (std::int64_t row = rows.first; row <= rows.last; ++row) {
        const BufferLine& line = buffer.lines()[row];
        const std::int64_t length = std::min(line.count(), buffer.cols());
        const auto columns = selection.selectedColumns(row, length);
        if (!columns) continue;
        const std::int64_t start = characterStart(line, columns->start);
        if (!body(SelectedRow{.line = line,
                              .columns = {start, columns->end},
                              .isInScrollback = row < buffer.yBase(),
                              .isWhole = start == 0 && columns->end == length}))
            return false;
    }
    return true;
}

} // namespace

auto SelectedContentSnapshot::versionOf(const BufferLine& line) -> LineVersion {
    constexpr std::uint64_t contentMask = (std::uint64_t{1} << 40) - 1; // decoration counts in the bits above
    return {.line = line.renderIdentity(), .contentGeneration = line.generation() & contentMask};
}

SelectedContentSnapshot::SelectedContentSnapshot(const SelectionService& selection)
    : buffer_(&selection.terminal().buffer()) {
    lines_.reserve(static_cast<std::size_t>(selection.selectedRows().count()));
    forSelectedRows(selection, [&](const SelectedRow& row) {
        if (!row.isInScrollback || !row.isWhole) {
            rows_.push_back({.index = lines_.size(),
                             .columns = row.columns,
                             .isWrapped = row.line.isWrapped(),
                             .bidi = row.line.bidiState()});
            const std::span<const PackedCell> cells = row.cells();
            cells_.insert(cells_.end(), cells.begin(), cells.end());
        }
        lines_.push_back(versionOf(row.line));
        return true;
    });
}

bool SelectedContentSnapshot::isUnchanged(const SelectionService& selection) const {
    if (&selection.terminal().buffer() != buffer_ || !selection.liesInBuffer()) return false;
    std::size_t index = 0;
    auto nextRow = rows_.begin();
    const PackedCell* nextCells = cells_.data();
    const bool isSame = forSelectedRows(selection, [&](const SelectedRow& now) {
        if (index == lines_.size()) return false;
        const bool isSameLine = versionOf(now.line) == lines_[index];
        const bool hasCells = nextRow != rows_.end() && nextRow->index == index;
        ++index;
        if (!hasCells) return isSameLine && now.isWhole;

        const Row& row = *nextRow++;
        if (now.columns != row.columns) return false;
        const std::span<const PackedCell> cells = now.cells();
        const PackedCell* old = std::exchange(nextCells, nextCells + cells.size());
        return isSameLine || (now.line.isWrapped() == row.isWrapped && now.line.bidiState() == row.bidi &&
                              std::equal(cells.begin(), cells.end(), old));
    });
    return isSame && index == lines_.size();
}

} // namespace cobaltine
