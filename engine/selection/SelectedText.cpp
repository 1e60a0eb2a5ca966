/*
 * Turns the selection into text. A block is read row by row with the same columns, trimmed and
 * joined by line feeds; any other selection becomes two ordered positions for getText(). Without a
 * range, or with its first row outside the buffer, the text is empty.
 */
#include "engine/reports/TextExport.h"
#include "engine/selection/CharacterStart.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

std::string blockRowText(const BufferLine& line, ColumnRange columns) {
    std::string text = line.translateToString({.trimRight = true,
                                               .startCol = characterStart(line, columns.start),
                                               .endCol = columns.end,
                                               .skipNullCellsFollowingWide = true});
    // Null characters become blanks first so that they are trimmed too: "a", null, blank ends as
    // "a". In a row of blanks nothing is found, and npos + 1 is 0, which erases it all.
    std::ranges::replace(text, '\0', ' ');
    text.erase(text.find_last_not_of(' ') + 1);
    return text;
}

} // namespace

std::string SelectionService::getSelectedText() const {
    const CircularBufferLineList& lines = terminal_.buffer().lines();
    const RowRange rows = selectedRows();
    if (!hasSelectionRange() || rows.first < 0 || rows.first >= lines.count()) return "";
    if (isBlock_) return blockSelectedText();

    auto [first, last] = std::pair<Position, Position>(std::minmax(start_, end_));
    // The end comes from the same rule as the highlighted columns, so that a selection pointed at
    // the last cell includes it.
    if (const auto columns = selectedColumns(last.row, terminal_.cols())) last.col = columns->end;
    first.col = characterStart(lines[first.row], first.col);
    return getText(terminal_, first, last);
}

std::string SelectionService::blockSelectedText() const {
    const CircularBufferLineList& lines = terminal_.buffer().lines();
    const RowRange rows = selectedRows();
    const std::optional<ColumnRange> columns = selectedColumns(rows.first, terminal_.cols());
    if (!columns) return "";
    std::string text;
    // Rows that the buffer does not have are left out, while blank ones still add their line feed.
    for (std::int64_t row = rows.first; row <= std::min(rows.last, lines.count() - 1); ++row)
        text += (row > rows.first ? "\n" : "") + blockRowText(lines[row], *columns);
    return text;
}

bool SelectionService::liesInBuffer() const {
    const RowRange rows = selectedRows();
    return rows.first >= 0 && rows.last < terminal_.buffer().lines().count();
}

} // namespace cobaltine
