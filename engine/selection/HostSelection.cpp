/*
 * Turns pointer events given in screen cells into selections over buffer rows, and hands viewport,
 * selected columns and text back as plain values. The public functions take the terminal's lock,
 * while viewportOf and applyPointer expect it to be held. A press or drag runs from
 * updateSelection through applyPointer into applyHostSelection, which picks the kind of selection
 * from the mode and the present state. cellSpan and takeInWideCells then keep both ends on whole
 * characters.
 */
#include "engine/selection/HostSelection.h"

#include "engine/selection/CharacterStart.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <mutex>

namespace cobaltine {

namespace {

// With 100 lines and 24 rows the maximum is 76; a buffer with fewer lines than rows gives 0, not a
// negative number.
TerminalViewportState viewportOf(const Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    return {.topRow = buffer.yDisp(),
            .maximumTopRow = std::max<std::int64_t>(0, buffer.lines().count() - terminal.rows()),
            .isAlternateScreen = terminal.isCurrentBufferAlternate()};
}

bool applyPointer(SelectionService& selection, const HostSelectionEvent& event) {
    const Terminal& terminal = selection.terminal();
    if (event.column < 0 || event.column >= terminal.cols() || event.row < 0 || event.row >= terminal.rows())
        return false;
    // Screen row 3 is buffer row 73 while the viewport begins at 70. The buffer may have fewer
    // lines than the screen has rows, hence the second check.
    const std::int64_t bufferRow = event.row + terminal.buffer().yDisp();
    if (bufferRow >= terminal.buffer().lines().count()) return false;
    selection.applyHostSelection({event.column, bufferRow}, event.action == HostSelectionAction::press,
                                 event.mode);
    return true;
}

} // namespace

TerminalViewportState viewportState(Terminal& terminal) {
    std::lock_guard guard(terminal.terminalLock);
    return viewportOf(terminal);
}

void scrollViewport(Terminal& terminal, std::int64_t rows, ViewportScroll how) {
    std::lock_guard guard(terminal.terminalLock);
    const auto [top, last, isAlternate] = viewportOf(terminal);
    // The distance is limited before it is added, so a huge number of rows can't overflow the sum;
    // the next line brings the result into range.
    const std::int64_t wanted = how == ViewportScroll::to ? rows : top + std::clamp(rows, -top, last);
    const std::int64_t target = std::clamp<std::int64_t>(wanted, 0, last);
    // Set before the early return, so the flag is right even when the viewport doesn't move.
    if (!isAlternate) terminal.userScrolling = target < last;
    if (target == top) return;
    terminal.buffer().setYDisp(target);
    terminal.markRowDirty(0);
    terminal.markRowDirty(terminal.rows() - 1);
}

bool updateSelection(SelectionService& selection, const HostSelectionEvent& event) {
    std::lock_guard guard(selection.terminal().terminalLock);
    // Hosts pass plain numbers, so a value beyond the last mode can arrive; it is refused for all
    // actions.
    if (event.mode > HostSelectionMode::extend) return false;
    switch (event.action) {
    case HostSelectionAction::press:
    case HostSelectionAction::drag: return applyPointer(selection, event);
    case HostSelectionAction::clear: selection.selectNone(); return true;
    case HostSelectionAction::selectAll: selection.selectAll(); return true;
    }
    // Reached by an action number that has no enumerator.
    return false;
}

TerminalSelectionState selectionState(SelectionService& selection) {
    const Terminal& terminal = selection.terminal();
    std::lock_guard guard(selection.terminal().terminalLock);
    TerminalSelectionState state{.viewport = viewportOf(terminal),
                                 .active = selection.isActive() && selection.hasSelectionRange(),
                                 .spans = {},
                                 .start = selection.start(),
                                 .end = selection.end()};
    // With the top at 70, screen row 2 asks about buffer row 72 and is stored as 2. Rows without
    // selected columns get no span.
    for (std::int64_t row = 0; selection.isActive() && row < terminal.rows(); ++row)
        if (const auto columns = selection.selectedColumns(state.viewport.topRow + row, terminal.cols()))
            state.spans.push_back({.row = row, .startColumn = columns->start, .endColumn = columns->end});
    return state;
}

std::string selectionText(SelectionService& selection) {
    std::lock_guard guard(selection.terminal().terminalLock);
    return selection.isActive() ? selection.getSelectedText() : "";
}

void feedPreservingSelection(SelectionService& selection, Bytes bytes) {
    std::lock_guard guard(selection.terminal().terminalLock);
    selection.keepWhileUnchanged([&] { selection.terminal().parse(bytes); });
}

// ---- Presses and drags on cells

void SelectionService::applyHostSelection(Position at, bool isPress, HostSelectionMode mode) {
    if (!liesInBuffer()) selectNone(); // made on the main screen, which has more rows
    const Span cell = cellSpan(at);
    if (isPress && mode == HostSelectionMode::word) {
        pivot.reset();
        selectWordOrExpression(at);
        // Where no word was found, the pressed cell becomes the range, so that a drag has
        // something to extend.
        if (!hasSelectionRange()) setRange(cell, End::exact);
        takeInWideCells();
        wordAnchor_ = {start_, end_};
    } else if (isPress && mode == HostSelectionMode::row) {
        pivot.reset();
        select(at.row);
    } else if (isPress && (mode == HostSelectionMode::character || !active_)) {
        // An extending press comes here too when nothing is active; a drag without an active
        // selection changes nothing.
        startSelection(cell.start);
        setRange(cell, End::exact);
        // Remembers the pressed cell, because start_ moves once the drag goes to the left of it.
        pivot = cell.start;
    } else if (!active_) {
        return;
    } else if (mode_ == SelectionMode::character) {
        // The anchor's cell stays selected in both directions: after a press on column 5, a drag
        // to 2 selects 2 up to 6, and one to 8 selects 5 up to 9, the end not included.
        const Span anchor = cellSpan(pivot.value_or(start_));
        setRange(cell.start >= anchor.start ? Span{anchor.start, cell.end} : Span{cell.start, anchor.end},
                 End::exact);
        pivot = anchor.start;
    } else {
        isPress ? shiftExtend(cell.start) : dragExtend(cell.start);
        // The end is exclusive, so a range that ends at the pointer's cell would leave that cell
        // out.
        if (mode_ == SelectionMode::word && end_ == cell.start && start_ <= cell.start)
            setRange({start_, cell.end}, End::exact);
        takeInWideCells();
    }
    activate();
}

/// The cells of the character at a position.
auto SelectionService::cellSpan(Position at) const -> Span {
    const CircularBufferLineList& lines = terminal_.buffer().lines();
    if (at.row < 0 || at.row >= lines.count()) return {at, at}; // a word that was clicked on the other screen
    const BufferLine& line = lines[at.row];
    at.col = characterStart(line, at.col);
    // A column beyond the cells that the line stores counts as one narrow cell.
    const bool isWide = at.col < line.count() && line[at.col].isWide();
    return {at, {std::min(at.col + (isWide ? 2 : 1), terminal_.cols()), at.row}};
}

/// Leaves no character cut in half at either end.
void SelectionService::takeInWideCells() {
    Span range{start_, end_};
    if (start_.col < terminal_.cols()) range.start = cellSpan(start_).start;
    // An end inside a wide character moves behind it: on cells 4 and 5, an end of 5 becomes 6. An
    // end at the screen's edge cuts nothing.
    if (end_.col < terminal_.cols() && cellSpan(end_).start != end_) ++range.end.col;
    setRange(range, isEndExact_ ? End::exact : End::pointed);
}

} // namespace cobaltine
