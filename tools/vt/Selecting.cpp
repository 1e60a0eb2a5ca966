/*
 * Reads the places and options of selecting and finding from text, hands them to the engine's
 * services, and describes the selection that results. Text and output count rows from the top of
 * the screen, while the services count lines of the whole buffer, so yBase is added on the way in
 * and subtracted on the way out.
 */
#include "tools/vt/Selecting.h"

#include "engine/selection/FindAndSelect.h"
#include "engine/terminal/Terminal.h"
#include "platform/Text.h"
#include "tools/vt/Options.h"
#include "tools/vt/ScreenObject.h"

#include <QJsonObject>
#include <string>
#include <utility>

namespace vt {

namespace {

using namespace cobaltine;

/// What stands before and after the separator.
std::pair<std::string_view, std::string_view> cut(std::string_view text, char separator) {
    const std::size_t at = text.find(separator);
    // Without a separator all of the text is the first part and the second is empty.
    if (at == text.npos) return {text, {}};
    return {text.substr(0, at), text.substr(at + 1)};
}

std::int64_t parseRow(const Terminal& terminal, std::string_view text) {
    // The range is checked before yBase is added, so only rows of the screen can be named, not the
    // scrollback.
    return parseNumber(text, 0, terminal.rows() - 1) + terminal.buffer().yBase();
}

Position parseCell(const Terminal& terminal, std::string_view text) {
    const auto [row, column] = cut(text, ',');
    // The text names the row first, a Position the column: "2,5" with 100 lines of scrollback is
    // column 5, row 102.
    return {parseNumber(column, 0, terminal.cols() - 1), parseRow(terminal, row)};
}

QJsonObject positionObject(const Terminal& terminal, Position position) {
    return {{"row", static_cast<qint64>(position.row - terminal.buffer().yBase())},
            {"col", static_cast<qint64>(position.col)}};
}

} // namespace

void select(SelectionService& selection, std::string_view what) {
    const Terminal& terminal = selection.terminal();
    const auto [kind, place] = cut(what, ':');
    if (kind == "word") {
        selection.selectWordOrExpression(parseCell(terminal, place));
    } else if (kind == "row") {
        selection.select(parseRow(terminal, place));
    } else if (kind == "text" || kind == "block") {
        const auto [from, to] = cut(place, '-');
        // Both cells are read before the selection is touched, so a bad second one leaves the old
        // selection as it was.
        const Position start = parseCell(terminal, from);
        const Position end = parseCell(terminal, to);
        kind == "text" ? selection.startSelection(start) : selection.startBlockSelection(start);
        selection.dragExtend(end);
    } else {
        throw BadArguments("cannot select '" + std::string(kind) + "'");
    }
}

void find(SearchService& search, SelectionService& selection, std::string_view options,
          std::string_view text) {
    SearchPattern pattern{.term = std::string(text)};
    auto direction = SearchService::Direction::next;
    // The order of the options does not matter, and an unknown one throws before anything is
    // searched.
    for (const std::string_view option : platform::pieces(options, '-')) {
        if (option == "back") {
            direction = SearchService::Direction::previous;
        } else if (option == "case") {
            pattern.options.caseSensitive = true;
        } else if (option == "word") {
            pattern.options.wholeWord = true;
        } else if (option == "regex") {
            pattern.options.regex = true;
        } else {
            throw BadArguments("cannot find by '" + std::string(option) + "'");
        }
    }
    findAndSelect(search, selection, pattern, direction);
}

QJsonValue selectionValue(const SelectionService& selection) {
    const Terminal& terminal = selection.terminal();
    if (!selection.isActive()) return {};
    std::optional<Position> start, end;
    const RowRange rows = selection.selectedRows();
    for (std::int64_t row = rows.first; row <= rows.last; ++row) {
        const auto columns = selection.selectedColumns(row, terminal.cols());
        // Rows without selected columns are passed over. If rows 4 to 6 are selected but 4 has no
        // columns, the start comes from row 5 and the end from row 6.
        if (!columns) continue;
        if (!start) start = {columns->start, row};
        end = {columns->end, row};
    }
    // A selection can be active and yet cover no columns; that is null as well.
    if (!start) return {};
    return QJsonObject{{"text", utf8Text(selection.getSelectedText())},
                       {"start", positionObject(terminal, *start)},
                       {"end", positionObject(terminal, *end)}};
}

} // namespace vt
