/*
 * Copies the rows, cursor, modes and colours of a terminal into plain values. A region is first
 * turned into a range of ring rows, where 0 is the oldest line kept, and the rows of that range
 * are then copied cell by cell. Adding the buffer's linesTop turns a ring row into an absolute
 * one. The functions that take the lock only wrap their Locked counterparts, so all that one
 * snapshot holds comes from the same moment.
 */
#include "engine/reports/TerminalContentSnapshot.h"

#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

/// Rows by their place in the ring.
struct RingRange {
    std::int64_t start = 0;
    std::int64_t end = 0;
};

// The ring row where the screen begins: 76 for 100 lines and 24 rows. With fewer lines than rows
// the clamp makes it 0 instead of a negative row.
std::int64_t screenTop(const Buffer& buffer) {
    return buffer.lines().count() - std::clamp<std::int64_t>(buffer.rows(), 0, buffer.lines().count());
}

struct RangeOf {
    const Buffer& buffer;
    std::int64_t count = buffer.lines().count();

    RingRange operator()(const region::History& history) const {
        // With 100 lines and 24 rows, a request for 10 rows of scrollback gives 66 to 100. The
        // clamp turns a negative request into 0 and one for 1000 rows into the 76 there are.
        const std::int64_t top = screenTop(buffer);
        return {top - std::clamp<std::int64_t>(history.maximumScrollbackRows, 0, top), count};
    }
    RingRange operator()(const AbsoluteRowRange& rows) const {
        const std::int64_t start = ringRow(rows.start);
        // An end before the start gives an empty range, not one of negative length. With a
        // linesTop of 50 and 100 lines, the rows 40 to 60 become 0 to 10.
        return {start, std::max(start, ringRow(rows.end))};
    }
    RingRange operator()(region::All) const { return {0, count}; }
    RingRange operator()(region::Viewport) const {
        const std::int64_t start = std::clamp<std::int64_t>(buffer.yDisp(), 0, count);
        // The count less the screen's top is the height of the screen in lines that exist.
        // Scrolled to row 30 of 100 with 24 rows, this gives 30 to 54.
        return {start, std::min(count, start + count - screenTop(buffer))};
    }

  private:
    /// Compares before it subtracts: the caller's number may be any.
    std::int64_t ringRow(std::int64_t absoluteRow) const {
        return absoluteRow <= buffer.linesTop() ? 0 : std::min(count, absoluteRow - buffer.linesTop());
    }
};

TerminalContentRowSnapshot rowSnapshot(const Buffer& buffer, std::int64_t row) {
    const BufferLine& line = buffer.lines()[row];
    const CellArena& arena = *buffer.cellArena();
    // A line may hold more or fewer cells than the buffer has columns. Cells beyond the width are
    // not copied, and a shorter line gives a shorter row.
    const auto cells = line.cells().first(static_cast<std::size_t>(std::min(line.count(), buffer.cols())));

    TerminalContentRowSnapshot result{
        .absoluteRow = row + buffer.linesTop(), .isWrapped = line.isWrapped(), .cells = {}};
    result.cells.reserve(cells.size());
    for (const PackedCell cell : cells) {
        result.cells.push_back(
            {.text = arena.text(cell), .width = cell.columns(), .attribute = arena.attribute(cell)});
    }
    return result;
}

} // namespace

std::string TerminalContentRowSnapshot::text() const {
    // The search from the back stops at the last cell that is not blank, and the distance to the
    // front counts the cells up to and including it. "a", blank, "b", blank gives 3 and the text
    // "a b"; a row of blanks gives 0 and an empty text.
    const auto last = std::ranges::find_if_not(cells.rbegin(), cells.rend(), &TerminalCellSnapshot::isBlank);
    const std::size_t used = static_cast<std::size_t>(cells.rend() - last);
    std::string text;
    for (std::size_t column = 0; column < used; ++column) {
        // The blank behind a cell two columns wide is part of that character and adds nothing. Any
        // other blank before the end is a skipped column and becomes a space.
        const bool isSecondHalf = cells[column].isBlank() && column > 0 && cells[column - 1].width == 2;
        if (!isSecondHalf) text += cells[column].isBlank() ? " " : cells[column].text;
    }
    return text;
}

TerminalInputStateSnapshot inputStateSnapshot(Terminal& terminal) {
    return terminal.terminalLock.withLock([&] { return inputStateSnapshotLocked(terminal); });
}

TerminalContentSnapshot contentSnapshot(Terminal& terminal, const TerminalContentRegion& region,
                                        BufferKind buffer) {
    return terminal.terminalLock.withLock([&] { return contentSnapshotLocked(terminal, region, buffer); });
}

TerminalInputStateSnapshot inputStateSnapshotLocked(const Terminal& terminal) {
    terminal.terminalLock.preconditionLocked();
    return {.dimensions = {.cols = terminal.cols(), .rows = terminal.rows()},
            .isAlternateBuffer = terminal.isCurrentBufferAlternate(),
            .applicationCursor = terminal.modes.applicationCursor,
            .applicationKeypad = terminal.modes.applicationKeypad,
            .bracketedPasteMode = terminal.modes.bracketedPaste,
            .mouseMode = terminal.mouse.mode,
            .keyboardEnhancementFlags = terminal.keyboardEnhancementFlags(),
            .focusReportingEnabled = terminal.modes.sendFocus};
}

TerminalContentSnapshot contentSnapshotLocked(Terminal& terminal, const TerminalContentRegion& region,
                                              BufferKind kind) {
    terminal.terminalLock.preconditionLocked();
    const Buffer& buffer = bufferOf(terminal, kind);
    const std::int64_t linesTop = buffer.linesTop();
    const RingRange range = std::visit(RangeOf{buffer}, region);

    // Comparing addresses settles which buffer `active` stood for, so the snapshot names the
    // normal or the alternate one. The cursor row and the live top leave yDisp out, so they tell
    // where the screen is and not where the user has scrolled.
    TerminalContentSnapshot snapshot{
        .inputState = inputStateSnapshotLocked(terminal),
        .bufferKind = &buffer == &terminal.altBuffer() ? BufferKind::alt : BufferKind::normal,
        .dimensions = {.cols = buffer.cols(), .rows = buffer.rows()},
        .capturedRange = {.start = range.start + linesTop, .end = range.end + linesTop},
        .liveTopRow = screenTop(buffer) + linesTop,
        .rows = {},
        .cursorRow = linesTop + buffer.yBase() + buffer.y(),
        .cursorColumn = buffer.x(),
        .palette = terminal.colors.palette,
        .foregroundColor = terminal.colors.foreground,
        .backgroundColor = terminal.colors.background,
    };
    // In each kind of region the end is at least the start; a negative difference would turn into
    // a huge size in this cast.
    snapshot.rows.reserve(static_cast<std::size_t>(range.end - range.start));
    for (std::int64_t row = range.start; row < range.end; ++row)
        snapshot.rows.push_back(rowSnapshot(buffer, row));
    return snapshot;
}

Buffer& bufferOf(Terminal& terminal, BufferKind kind) {
    switch (kind) {
    case BufferKind::active: return terminal.buffer();
    case BufferKind::normal: return terminal.normalBuffer();
    case BufferKind::alt: return terminal.altBuffer();
    }
    // Each enumerator returns above, so only a number cast to the enum without being one of them
    // could get here, and that would be undefined behaviour.
    std::unreachable();
}

// The row is a ring row, not an absolute one, and has to exist, as nothing is checked here.
std::string contentRowText(const Buffer& buffer, std::int64_t row, std::int64_t columns) {
    const BufferLine& line = buffer.lines()[row];
    std::string text =
        line.translateToString({.endCol = line.trimmedLength(columns), .skipNullCellsFollowingWide = true});
    // Cells that were never written come out as U+0000, which has to become a space for the
    // columns to keep their places.
    std::ranges::replace(text, '\0', ' ');
    return text;
}

} // namespace cobaltine
