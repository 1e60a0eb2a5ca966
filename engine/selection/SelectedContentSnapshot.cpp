/*
 * Remembers the selected rows that are on the screen and later tells whether the selection still
 * covers the same content. Both the constructor and isUnchanged() read rows through look(), the
 * latter at their present places, so a selection that has moved along with its text compares
 * equal. Cheap checks of buffer, resizes and row count come before any row is read.
 */
#include "engine/selection/SelectedContentSnapshot.h"

#include "engine/selection/CharacterStart.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

SelectedContentSnapshot::SelectedContentSnapshot(const SelectionService& selection)
    : buffer_(&selection.terminal().buffer()), resizeCount_(buffer_->resizeCount()) {
    const RowRange rows = selection.selectedRows();
    // With yBase at 100 and rows 90 to 104 selected, 10 rows are only counted and 5 are recorded.
    // The clamp covers selections wholly above or wholly on the screen.
    scrollbackRows_ = std::clamp<std::int64_t>(buffer_->yBase() - rows.first, 0, rows.count());
    for (std::int64_t row = rows.first + scrollbackRows_; row <= rows.last; ++row)
        screenRows_.push_back(look(selection, row));
}

bool SelectedContentSnapshot::isUnchanged(const SelectionService& selection) const {
    const Buffer& buffer = selection.terminal().buffer();
    // liesInBuffer() must hold before look() uses the rows as indices.
    if (&buffer != buffer_ || !selection.liesInBuffer()) return false;
    if (scrollbackRows_ > 0 && buffer.resizeCount() != resizeCount_) return false;
    const RowRange rows = selection.selectedRows();
    if (rows.count() != scrollbackRows_ + std::ssize(screenRows_)) return false;
    std::int64_t row = rows.first + scrollbackRows_;
    // The row advances with each comparison, which relies on the records being visited in order.
    return std::ranges::all_of(
        screenRows_, [&](const Row& before) { return showsTheSame(before, look(selection, row++)); });
}

auto SelectedContentSnapshot::look(const SelectionService& selection, std::int64_t row) -> Row {
    constexpr std::uint64_t contentMask = (std::uint64_t{1} << 40) - 1; // decoration counts in the bits above
    const Buffer& buffer = selection.terminal().buffer();
    const BufferLine& line = buffer.lines()[row];
    // A row without selected columns is recorded as the empty range at 0, with no cells.
    ColumnRange columns =
        selection.selectedColumns(row, std::min(line.count(), buffer.cols())).value_or(ColumnRange{});
    columns.start = characterStart(line, columns.start);
    return {.line = line.renderIdentity(),
            .contentGeneration = line.generation() & contentMask,
            .columns = columns,
            .isWrapped = line.isWrapped(),
            .bidi = line.bidiState(),
            .cells = {line.cells().begin() + columns.start, line.cells().begin() + columns.end}};
}

bool SelectedContentSnapshot::showsTheSame(const Row& before, const Row& now) {
    if (now.columns != before.columns) return false;
    // An equal line and generation settle it without a look at the cells. Otherwise, equal cells,
    // wrapping and bidi state still count as unchanged.
    const bool isSameLine = now.line == before.line && now.contentGeneration == before.contentGeneration;
    return isSameLine ||
           (now.isWrapped == before.isWrapped && now.bidi == before.bidi && now.cells == before.cells);
}

} // namespace cobaltine
