#include "engine/terminal/Scrolling.h"

#include "engine/graphics/GraphicsServices.h"
#include "engine/terminal/BidiControls.h"
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/CursorMotion.h"
#include "engine/terminal/Erase.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace cobaltine {

namespace {

using WrapCause = BufferLine::WrapCause;

/// The scroll region in rows of the ring.
RowRange scrollRegion(const Buffer& buffer) {
    return {buffer.yBase() + buffer.scrollTop(), buffer.yBase() + buffer.scrollBottom()};
}

bool spansScreen(ColumnRange columns, const Terminal& terminal) {
    return columns.start < 1 && columns.end >= terminal.cols();
}

/// Whether anything stands on rows by their numbers, and must move with them.
bool hasFollowers(const Terminal& terminal) {
    return terminal.selections.hasActive() || GraphicsServices::hasPlacements(terminal);
}

void followView(Terminal& terminal) {
    if (!terminal.userScrolling) terminal.buffer().setYDisp(terminal.buffer().yBase());
}

CellArea area(RowRange rows, ColumnRange columns) {
    return {.top = rows.first, .bottom = rows.last, .left = columns.start, .right = columns.end - 1};
}

void moveSelections(Terminal& terminal, RowRange rows, std::int64_t delta) {
    terminal.selections.forEachActive([&](RegisteredSelection& selection) {
        selection.adjustForRegionScroll(rows.first, rows.last, delta);
    });
}

/// The top line goes into the scrollback, or is lost when there is no room. The lines below the region stay.
void scrollIntoScrollback(Terminal& terminal, RowRange region, const BufferLine::Blank& blank) {
    Buffer& buffer = terminal.buffer();
    CircularBufferLineList& lines = buffer.lines();
    const std::int64_t last = lines.count() - 1;
    const bool losesOldest = lines.isFull();
    region.last == last ? lines.append(blank) : lines.insert(region.last + 1, blank);
    if (!losesOldest) {
        buffer.setYBase(buffer.yBase() + 1);
    } else if (buffer.hasScrollback()) {
        buffer.setLinesTop(buffer.linesTop() + 1);
    }

    if (hasFollowers(terminal)) {
        if (losesOldest) {
            const RowMove moves[] = {{0, 0, {}}, {1, region.last, -1}};
            terminal.rowsMoved(buffer, std::span(moves).first(region.last > 0 ? 2 : 1));
        } else if (region.last < last) {
            terminal.rowsMoved(buffer, std::array{RowMove{region.last + 1, last, 1}});
        }
    }
    if (terminal.userScrolling && losesOldest) buffer.setYDisp(std::max<std::int64_t>(0, buffer.yDisp() - 1));
}

/// The cells between the margins move up by `delta`, or down when it is negative. Their lines lose what holds
/// only for a line as a whole.
void scrollBand(Terminal& terminal, RowRange region, std::int64_t delta) {
    CircularBufferLineList& lines = terminal.buffer().lines();
    shiftBand(terminal, {.rows = region, .delta = delta});
    for (std::int64_t row = region.first; row <= region.last; ++row) {
        lines[row].setWrapCause(WrapCause::none);
        lines[row].setRenderMode(RenderLineMode::single);
        lines.clearImages(row);
    }
    GraphicsServices::scrollPlacements(terminal, area(region, scrolledColumns(terminal)), delta);
}

/// The direction of text moves up with it.
void moveBidiStatesUp(Terminal& terminal, RowRange region) {
    CircularBufferLineList& lines = terminal.buffer().lines();
    for (std::int64_t row = region.first; row < region.last; ++row)
        lines[row].setBidiState(lines[row + 1].bidiState());
    lines[region.last].setBidiState(terminal.bidi);
}

/// Blanks wide characters that stand across an edge of the columns.
void splitWidePairs(BufferLine& line, ColumnRange columns) {
    line.clearWidePair(columns.start);
    line.clearWidePair(columns.end);
}

} // namespace

ColumnRange scrolledColumns(const Terminal& terminal) {
    if (!terminal.modes.margin) return {0, terminal.cols()};
    return {terminal.buffer().marginLeft(), terminal.buffer().marginRight() + 1};
}

void scroll(Terminal& terminal, WrapCause wrapCause) {
    Buffer& buffer = terminal.buffer();
    const RowRange region = scrollRegion(buffer);
    const std::int64_t count = buffer.lines().count();
    if (region.last >= count) return;
    if (terminal.userScrolling && buffer.hasScrollback() && buffer.yDisp() == buffer.yBase())
        terminal.userScrolling = false; // what the user read has been cleared away
    if (terminal.modes.margin && !spansScreen(scrolledColumns(terminal), terminal)) {
        scrollBand(terminal, region, 1);
        moveBidiStatesUp(terminal, region);
    } else {
        // Text that goes on in the new line keeps its direction.
        const BufferLine::Blank blank{
            .fill = terminal.pen.eraseBlank,
            .wrap = wrapCause,
            .bidi = wrapCause == WrapCause::none ? terminal.bidi : buffer.lines()[region.last].bidiState()};
        if (buffer.scrollTop() == 0 && (region.last == count - 1 || buffer.hasScrollback())) {
            scrollIntoScrollback(terminal, region, blank);
        } else {
            buffer.lines().scrollUp(region, blank);
            moveSelections(terminal, region, 1);
            GraphicsServices::scrollPlacements(terminal, area(region, scrolledColumns(terminal)), 1);
        }
    }
    followView(terminal);
    terminal.recordScrollNotification();
}

void shiftLines(Terminal& terminal, const RowShift& shift) {
    CircularBufferLineList& lines = terminal.buffer().lines();
    const BufferLine::Blank blank{.fill = terminal.pen.eraseBlank,
                                  .bidi = terminal.buffer().defaultBidiState};
    for (std::int64_t i = std::min(std::abs(shift.delta), shift.rows.count()); i > 0; --i)
        shift.delta > 0 ? lines.scrollUp(shift.rows, blank) : lines.scrollDown(shift.rows, blank);
    moveSelections(terminal, shift.rows, shift.delta);
    if (std::abs(shift.delta) > 1) terminal.endLongTurn();
}

void shiftBand(Terminal& terminal, const RowShift& shift) {
    CircularBufferLineList& lines = terminal.buffer().lines();
    const ColumnRange columns = scrolledColumns(terminal);
    const RowRange rows = shift.rows;
    for (std::int64_t row = rows.first; row <= rows.last; ++row) splitWidePairs(lines[row], columns);

    // Each row takes from one that has not been written yet.
    const bool up = shift.delta > 0;
    for (std::int64_t i = 0; i < rows.count(); ++i) {
        const std::int64_t row = up ? rows.first + i : rows.last - i;
        const std::int64_t from = row + shift.delta;
        if (rows.contains(from)) {
            lines[row].copyFrom(
                lines[from],
                {.from = columns.start, .to = columns.start, .count = columns.end - columns.start});
        } else {
            lines[row].replaceCells(columns, terminal.pen.eraseBlank);
        }
    }
    terminal.selections.forEachActive([&](RegisteredSelection& selection) {
        selection.invalidateForColumnRestrictedScroll(area(rows, columns));
    });
    terminal.endLongTurn();
}

void resetBufferLine(Terminal& terminal, std::int64_t row, const std::optional<BidiPresentationState>& bidi) {
    eraseInBufferLine(
        terminal,
        {.row = row, .start = 0, .end = terminal.cols(), .clearWrap = true, .clearRenderMode = true});
    Buffer& buffer = terminal.buffer();
    if (bidi) buffer.lines()[buffer.yBase() + row].setBidiState(*bidi);
    terminal.markRowDirty(row);
}

void reverseIndex(Terminal& terminal) {
    terminal.cursorStartsNewGrapheme = true;
    restrictCursor(terminal);
    Buffer& buffer = terminal.buffer();
    const ColumnRange columns = scrolledColumns(terminal);
    if (buffer.y() != buffer.scrollTop() || buffer.x() < columns.start) {
        if (buffer.y() > 0 && buffer.y() != buffer.scrollTop()) buffer.setY(buffer.y() - 1);
        return;
    }
    if (buffer.x() >= columns.end) return;

    const RowRange region = scrollRegion(buffer);
    if (spansScreen(columns, terminal)) {
        shiftLines(terminal, {.rows = region, .delta = -1});
        GraphicsServices::scrollPlacements(terminal, area(region, columns), -1);
    } else {
        scrollBand(terminal, region, -1);
    }
    terminal.refresh(buffer.scrollTop(), buffer.scrollBottom());
}

void cmdScrollUp(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = terminal.buffer();
    const std::int64_t count = std::min(countOf(parameters), 2 * terminal.rows());
    const ColumnRange columns = scrolledColumns(terminal);
    if (buffer.hasScrollback() && buffer.scrollTop() == 0 && spansScreen(columns, terminal)) {
        for (std::int64_t i = std::min(count, buffer.scrollBottom() + 1); i > 0; --i) scroll(terminal);
        return;
    }
    const RowRange region = scrollRegion(buffer);
    (terminal.modes.margin ? shiftBand : shiftLines)(terminal, {.rows = region, .delta = count});
    GraphicsServices::scrollPlacements(terminal, area(region, columns), count);
    hardenBidiScrollBoundaries(terminal, 0);
    terminal.refresh(buffer.scrollTop(), buffer.scrollBottom());
}

void cmdScrollDown(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = terminal.buffer();
    const std::int64_t count = std::min(countOf(parameters), terminal.rows());
    const RowRange region = scrollRegion(buffer);
    (terminal.modes.margin ? shiftBand : shiftLines)(terminal, {.rows = region, .delta = -count});
    GraphicsServices::scrollPlacements(terminal, area(region, scrolledColumns(terminal)), -count);
    hardenBidiScrollBoundaries(terminal, count);
    terminal.refresh(buffer.scrollTop(), buffer.scrollBottom());
}

void columnScroll(Terminal& terminal, const ColumnShift& shift) {
    Buffer& buffer = terminal.buffer();
    const ColumnRange columns = scrolledColumns(terminal);
    const bool isInRegion = buffer.scrollTop() <= buffer.y() && buffer.y() <= buffer.scrollBottom();
    if (!isInRegion || !columns.contains(buffer.x()) || shift.at < columns.start) return;

    terminal.cursorStartsNewGrapheme = true;
    const BufferLine::Shift cells{
        .column = shift.at, .count = std::max<std::int64_t>(shift.count, 1), .rightMargin = columns.end - 1};
    const RowRange region = scrollRegion(buffer);
    for (std::int64_t row = region.first; row <= region.last; ++row) {
        BufferLine& line = buffer.lines()[row];
        shift.toLeft ? line.deleteCells(cells, terminal.pen.eraseBlank)
                     : line.insertCells(cells, terminal.pen.eraseBlank);
        line.setWrapCause(WrapCause::none);
    }
    if (region.last + 1 < buffer.lines().count())
        buffer.lines()[region.last + 1].setWrapCause(WrapCause::none);
    terminal.refresh(buffer.scrollTop(), buffer.scrollBottom());
    terminal.endLongTurn();
}

namespace {

std::int64_t firstScrolledColumn(const Terminal& terminal) {
    return scrolledColumns(terminal).start;
}

} // namespace

void cmdScrollLeft(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    columnScroll(terminal,
                 {.at = firstScrolledColumn(terminal), .count = countOf(parameters), .toLeft = true});
}

void cmdScrollRight(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    columnScroll(terminal,
                 {.at = firstScrolledColumn(terminal), .count = countOf(parameters), .toLeft = false});
}

void cmdDeleteColumns(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    columnScroll(terminal, {.at = terminal.buffer().x(), .count = countOf(parameters), .toLeft = true});
}

void Terminal::clearScrollback() {
    if (normalBuffer_->yBase() > 0) {
        allowReclamation();
        normalBuffer_->clearScrollback();
    }
    refresh(0, rows_ - 1);
}

void Terminal::changeScrollback(std::optional<std::int64_t> limit) {
    const std::int64_t before = normalBuffer_->lines().count();
    normalBuffer_->changeHistorySize(limit);
    if (normalBuffer_->lines().count() < before) allowReclamation();
    options_.scrollback = limit.value_or(0);
    refresh(0, rows_ - 1);
}

} // namespace cobaltine
