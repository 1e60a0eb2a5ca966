/*
 * Works out which columns of a row a selection covers, the end not included, or none when the row
 * is outside or nothing remains. A block takes the same columns in each of its rows; otherwise the
 * rows between the first and the last are covered whole.
 */
#include "engine/selection/SelectedColumns.h"

#include <algorithm>

namespace cobaltine {

std::optional<ColumnRange> selectedColumns(const SelectedSpan& selection, std::int64_t row,
                                           std::int64_t lineLength) {
    const auto& [start, end, isBlock, isEndExact] = selection;
    const auto [first, last] = std::minmax(start, end);
    if (row < first.row || row > last.row) return {};
    const auto upperEdge = [&](std::int64_t column) {
        // In a row of 80, an end at column 79 becomes 80, or the last cell could not be selected
        // by pointing at it.
        const bool isPointedAtLastCell = !isEndExact && column == lineLength - 1;
        return column + (isPointedAtLastCell ? 1 : 0);
    };

    ColumnRange columns{0, lineLength};
    if (isBlock) {
        const auto [left, right] = std::minmax(start.col, end.col);
        if (left == right) return {};
        columns = {left, upperEdge(right)};
    } else {
        if (row == first.row) columns.start = first.col;
        // Dragged to the left within a row, a selection leaves out the cell where it began.
        const bool leavesOutLastCell = start.row == end.row && end < start;
        if (row == last.row) columns.end = leavesOutLastCell ? last.col : upperEdge(last.col);
        if (start == end) return {};
    }
    // The edges may lie beyond a short row. One that ends before the selection's first column
    // yields none.
    columns = {std::clamp<std::int64_t>(columns.start, 0, lineLength), std::min(columns.end, lineLength)};
    return columns.start < columns.end ? std::optional(columns) : std::nullopt;
}

} // namespace cobaltine
