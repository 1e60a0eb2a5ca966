#include "engine/terminal/BidiControls.h"
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/CursorMotion.h"
#include "engine/terminal/Erase.h"
#include "engine/terminal/Printing.h"
#include "engine/terminal/Scrolling.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

bool isInScrollRegion(const Buffer& buffer) {
    return buffer.scrollTop() <= buffer.y() && buffer.y() <= buffer.scrollBottom();
}

/// From the cursor row to the end of the scroll region, in rows of the ring.
RowRange rowsFromCursor(const Buffer& buffer) {
    return {buffer.yBase() + buffer.y(), buffer.yBase() + buffer.scrollBottom()};
}

void markLinesMoved(Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    terminal.refresh(buffer.y(), buffer.scrollBottom());
    if (buffer.scrollTop() > 0 || buffer.scrollBottom() < terminal.rows() - 1)
        terminal.refresh(buffer.scrollTop(), buffer.scrollBottom());
}

} // namespace

void cmdInsertChars(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = terminal.buffer();
    const ColumnRange columns = scrolledColumns(terminal);
    if (!columns.contains(buffer.x())) return;
    buffer.setPendingWrap(false);
    buffer.loosenWrapBelowCursor();
    buffer.cursorLine().insertCells(
        {.column = buffer.x(), .count = countOf(parameters), .rightMargin = columns.end - 1},
        terminal.pen.eraseBlank);
    terminal.markRowDirty(buffer.y());
}

void cmdDeleteChars(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = terminal.buffer();
    const ColumnRange columns = scrolledColumns(terminal);
    buffer.setPendingWrap(false);
    if (!columns.contains(buffer.x())) return;
    buffer.loosenWrapBelowCursor();
    buffer.cursorLine().deleteCells(
        {.column = buffer.x(), .count = countOf(parameters), .rightMargin = columns.end - 1},
        terminal.pen.eraseBlank);
    terminal.markRowDirty(buffer.y());
}

void cmdEraseChars(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = terminal.buffer();
    buffer.setPendingWrap(false);
    buffer.loosenWrapBelowCursor();
    const EraseInLine erase{.row = buffer.y(),
                            .start = buffer.x(),
                            .end = buffer.x() + std::min(countOf(parameters), terminal.cols())};
    const bool sparesProtected = terminal.modes.characterProtectionMode == CharacterProtectionMode::iso;
    (sparesProtected ? eraseUnprotectedInBufferLine : eraseInBufferLine)(terminal, erase);
}

void cmdInsertLines(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = terminal.buffer();
    if (!isInScrollRegion(buffer)) return;
    buffer.setPendingWrap(false);
    const RowRange rows = rowsFromCursor(buffer);
    const std::int64_t count = std::min(countOf(parameters), rows.count());
    const RowShift shift{.rows = rows, .delta = -count};
    if (!terminal.modes.margin) {
        shiftLines(terminal, shift);
        const bool movesAny = rows.contains(rows.first + count);
        hardenBidiLineShiftBoundaries(
            terminal, {.firstChanged = rows.first,
                       .firstMoved = movesAny ? std::optional(rows.first + count) : std::nullopt,
                       .lastChanged = rows.last});
    } else if (scrolledColumns(terminal).contains(buffer.x())) {
        shiftBand(terminal, shift);
    }
    markLinesMoved(terminal);
}

void cmdDeleteLines(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    restrictCursor(terminal);
    Buffer& buffer = terminal.buffer();
    if (isInScrollRegion(buffer)) {
        const RowRange rows = rowsFromCursor(buffer);
        const RowShift shift{.rows = rows, .delta = std::min(countOf(parameters), buffer.rows() + 1)};
        if (!terminal.modes.margin) {
            shiftLines(terminal, shift);
            hardenBidiLineShiftBoundaries(
                terminal, {.firstChanged = rows.first, .firstMoved = {}, .lastChanged = rows.last});
        } else if (scrolledColumns(terminal).contains(buffer.x())) {
            shiftBand(terminal, shift);
        }
    }
    markLinesMoved(terminal);
}

void cmdRepeatPrecedingCharacter(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = terminal.buffer();
    std::int64_t column = buffer.pendingWrap() ? buffer.x() : buffer.x() - 1;
    const BufferLine& line = buffer.cursorLine();
    while (column > 0 && line[column].isSpacerTail()) --column;
    const PackedCell cell = column < 0 ? PackedCell{} : line[column];
    if (cell.isSpacerTail()) return;
    for (std::int64_t i = std::min(countOf(parameters), 2 * terminal.cols() * terminal.rows()); i > 0; --i)
        printCell(terminal, cell);
    terminal.endLongTurn();
}

void cmdTabClear(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = terminal.buffer();
    const std::int64_t which = parameters.empty() ? 0 : parameters[0];
    if (which == 0) buffer.tabStops.clear(buffer.x());
    if (which == 3) buffer.tabStops.clearAll();
}

} // namespace cobaltine
