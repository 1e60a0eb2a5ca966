/*
 * Keeps the two endpoints of a selection and changes them as the user selects, extends or drags,
 * and as rows move in the buffer. Methods that select or extend work out a span, hand it to
 * setRange and end with activate, which tells the host. The mode and the anchors for words and
 * rows stay behind from the method that began the selection and steer the extending ones, so
 * resetExtension has to run before an anchor is stored. When the terminal moves rows, follow
 * shifts endpoints, anchors and pivot together, or the selection is given up.
 */
#include "engine/selection/SelectionService.h"

#include "engine/selection/SelectedColumns.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <utility>

namespace cobaltine {

namespace {

template <typename Body>
void withLockHeld(Terminal& terminal, Body&& body) {
    // The lock is made without being taken, and is taken on the next line unless this thread has
    // it. A selection can therefore be made or destroyed inside a locked section, and a lock that
    // the caller took is still held afterwards.
    std::unique_lock lock(terminal.terminalLock, std::defer_lock);
    if (!terminal.terminalLock.isHeldByCurrentThread()) lock.lock();
    body();
}

/// Where a row went; none when it is gone.
std::optional<std::int64_t> rowAfter(std::span<const RowMove> moves, std::int64_t row) {
    // Finds the first move whose last row is not above this one, which needs moves that are sorted
    // and do not overlap. With rows 5 to 9 moved by -2, row 7 goes to 5, while row 3 lies before
    // the move and stays.
    const auto move = std::ranges::lower_bound(moves, row, {}, &RowMove::last);
    if (move == moves.end() || row < move->first) return row;
    return move->movedBy ? std::optional(row + *move->movedBy) : std::nullopt;
}

/// By how many rows all of these moved down together; none when they parted, or some are gone.
std::optional<std::int64_t> commonMove(std::span<const RowMove> moves, RowRange rows) {
    const std::optional<std::int64_t> first = rowAfter(moves, rows.first);
    if (!first) return {};
    const std::int64_t movedBy = *first - rows.first;
    std::int64_t unnamed = rows.first; // rows that no move names stayed
    for (auto move = std::ranges::lower_bound(moves, rows.first, {}, &RowMove::last);
         move != moves.end() && move->first <= rows.last; ++move) {
        // A gap before this move holds rows that stayed, which fits only a common distance of 0. A
        // move without a distance means lost rows and never equals movedBy.
        if (move->movedBy != movedBy || (unnamed < move->first && movedBy != 0)) return {};
        unnamed = move->last + 1;
    }
    // Rows behind the last move stayed as well. For rows 3 to 8 with 3 to 5 moved by -1, unnamed
    // ends at 6, so the rows parted; with 6 to 8 also moved by -1 it ends at 9 and the answer is
    // -1.
    return unnamed > rows.last || movedBy == 0 ? std::optional(movedBy) : std::nullopt;
}

/// Of two edges the one farther from a value; the lower one when both are as far.
std::int64_t farther(std::int64_t a, std::int64_t b, std::int64_t value) {
    const auto [lower, upper] = std::minmax(a, b);
    return std::abs(value - lower) < std::abs(value - upper) ? upper : lower;
}

} // namespace

SelectionService::SelectionService(Terminal& terminal, Options options)
    : pivot(Position{}), terminal_(terminal), exclusiveEnd_(options.exclusiveEnd) {
    // Registered in the body, when all fields have their values, because the terminal may call
    // this object from then on.
    withLockHeld(terminal_, [&] { terminal_.selections.add(*this); });
}

SelectionService::~SelectionService() {
    withLockHeld(terminal_, [&] { terminal_.selections.remove(*this); });
}

// ---- What is selected

std::optional<ColumnRange> SelectionService::selectedColumns(std::int64_t row,
                                                             std::int64_t lineLength) const {
    // Asks isEndExact() and not the field, so that the option for an exclusive end counts too.
    const SelectedSpan span{.start = start_, .end = end_, .isBlock = isBlock_, .isEndExact = isEndExact()};
    return cobaltine::selectedColumns(span, row, lineLength);
}

// ---- Selecting anew

void SelectionService::startSelection(Position at) {
    setRange({at, at}, End::pointed);
    resetExtension(SelectionMode::character);
    activate();
}

// Leaves mode, anchors and block flag alone, unlike startSelection, so the next extension goes on
// in the old steps.
void SelectionService::setSoftStart(Position at) {
    setRange({at, at}, End::pointed);
    activate();
}

void SelectionService::startBlockSelection(Position at) {
    at = clampPosition(at);
    setRange({at, at}, End::pointed);
    pivot.reset();
    resetExtension(SelectionMode::character);
    // Has to follow resetExtension, which switches the block off.
    setBlock(true);
    activate();
}

void SelectionService::setSelection(Position start, Position end) {
    setRange({clampPosition(start), clampPosition(end)}, End::pointed);
    pivot.reset();
    resetExtension(SelectionMode::character);
    activate();
}

// The positions are not clamped: on 80 columns without an exclusive end, clampPosition would turn
// an end at 80 into 79 and lose the edge behind the last column.
void SelectionService::selectExactly(Position start, Position end) {
    setRange({start, end}, End::exact);
    pivot.reset();
    resetExtension(SelectionMode::character);
    activate();
}

void SelectionService::selectAll() {
    // The column is one too far for a selection without an exclusive end; setSelection clamps it
    // to lastEdge().
    setSelection({}, {terminal_.cols(), terminal_.buffer().lines().count() - 1});
}

void SelectionService::selectRows(std::int64_t from, std::int64_t to) {
    resetExtension(SelectionMode::row);
    // Stored after resetExtension, which would clear it. It keeps the row asked for, not the start
    // of the wrapped text that setRowSpan widens to.
    rowAnchor_ = clampPosition({0, from}).row;
    setRowSpan(*rowAnchor_, clampPosition({0, to}).row);
    activate();
}

void SelectionService::selectNone() {
    // An inactive selection returns here with its pivot, mode and anchors untouched.
    if (!active_) return;
    setActive(false);
    resetExtension(SelectionMode::character);
}

// ---- Extending

void SelectionService::shiftExtend(Position to) {
    if (isBlock_) {
        to = clampPosition(to);
        // The corner farther from the click stays, for columns and rows separately. With edges at
        // columns 2 and 10, a click at 9 keeps 2, and a click at 3 keeps 10.
        setRange({{farther(start_.col, end_.col, to.col), farther(start_.row, end_.row, to.row)}, to},
                 End::pointed);
    } else if (mode_ == SelectionMode::row) {
        setRowSpan(rowAnchor_.value_or(start_.row), to.row);
    } else {
        to = snapToWord(to, start_);
        // A click beyond the start swaps the fixed end. For a selection from 5 to 10, a click at 2
        // extends from 10 back to 2, while clicks at 7 or 12 extend from 5. The second half of the
        // condition does the same for a selection made backwards.
        const bool turnsRound = start_ < end_ ? to < start_ : end_ < start_ && start_ < to;
        extendTo(turnsRound ? end_ : start_, to);
    }
    activate();
}

void SelectionService::dragExtend(Position to) {
    if (isBlock_) {
        setRange({start_, clampPosition(to)}, End::pointed);
    } else if (mode_ == SelectionMode::row) {
        // The anchor is needed because start_ moves to the top row once the drag goes above the
        // row first selected.
        setRowSpan(rowAnchor_.value_or(start_.row), to.row);
    } else if (wordAnchor_) {
        const auto [start, end] = *wordAnchor_;
        // The word first taken stays selected whichever way the drag goes. With an anchor from 4
        // to 8, reaching into a word from 11 to 15 gives 4 to 15, and going back into one from 0
        // to 3 gives 0 to 8.
        setRange({to < start ? wordBoundary(to, Direction::backward) : start,
                  to > end ? wordBoundary(to, Direction::forward) : end},
                 End::exact);
    } else {
        extendTo(start_, snapToWord(to, start_));
    }
    activate();
}

void SelectionService::pivotExtend(Position to) {
    if (!pivot) return;
    if (mode_ == SelectionMode::row) {
        setRowSpan(pivot->row, to.row);
    } else {
        to = snapToWord(to, *pivot);
        setRange({std::min(to, *pivot), std::max(to, *pivot)}, pointedEnd());
    }
    activate();
}

void SelectionService::extendTo(Position from, Position to) {
    // When the fixed end is the later one, it was not moved, so it keeps its own exactness;
    // otherwise the moved end decides.
    const bool keepsLaterEnd = to < from && from == std::max(start_, end_);
    const End laterEnd = isEndExact_ ? End::exact : End::pointed;
    setRange({from, to}, keepsLaterEnd ? laterEnd : pointedEnd());
}

/// What an endpoint is that the user has just moved.
auto SelectionService::pointedEnd() const -> End {
    return mode_ == SelectionMode::word ? End::exact : End::pointed;
}

/// In word mode, takes in the whole word that a selection reaches.
Position SelectionService::snapToWord(Position to, Position from) const {
    if (mode_ != SelectionMode::word) return to;
    // Going forward yields the edge behind the word, going backward its first column, so the word
    // is taken in from either side.
    return wordBoundary(to, to < from ? Direction::backward : Direction::forward);
}

void SelectionService::setRowSpan(std::int64_t from, std::int64_t to) {
    const auto [first, last] = std::minmax(from, to);
    setRange({{0, logicalLineBounds(first).first}, {lastEdge(), logicalLineBounds(last).last}}, End::pointed);
}

RowRange SelectionService::logicalLineBounds(std::int64_t row) const {
    const CircularBufferLineList& lines = terminal_.buffer().lines();
    RowRange bounds{row, row};
    // Extending passes rows on unclamped, so a row outside the buffer can arrive here and is
    // returned alone.
    if (row < 0 || row >= lines.count()) return bounds;
    while (bounds.first > 0 && lines[bounds.first].isWrapped()) --bounds.first;
    while (bounds.last + 1 < lines.count() && lines[bounds.last + 1].isWrapped()) ++bounds.last;
    return bounds;
}

// ---- What the terminal tells

void SelectionService::adjustForRegionScroll(std::int64_t top, std::int64_t bottom, std::int64_t delta) {
    const RowRange region{top, bottom};
    const RowRange selected = selectedRows();
    if (!active_ || delta == 0 || selected.first > bottom || selected.last < top) return;
    // Text that is partly inside the region would be torn apart by the scroll.
    if (!region.contains(selected.first) || !region.contains(selected.last)) return selectNone();
    follow([&](std::int64_t row) {
        if (!region.contains(row)) return std::optional(row);
        // A positive delta moves text up. In a region from 5 to 20 with a delta of 3, row 10 goes
        // to 7, while row 6 would leave the region and is lost.
        return region.contains(row - delta) ? std::optional(row - delta) : std::nullopt;
    });
}

void SelectionService::invalidateForColumnRestrictedScroll(const CellArea& area) {
    const auto [first, last] = std::minmax(start_, end_);
    if (area.bottom < first.row || area.top > last.row) return;
    // Columns are compared only when the selection lies on one row; over several rows, sharing a
    // row with the area is enough to give it up.
    if (first.row == last.row && (last.col < area.left || first.col > area.right)) return;
    selectNone();
}

void SelectionService::rowsMoved(const Buffer&, std::span<const RowMove> moves) {
    if (!active_) return;
    const std::optional<std::int64_t> movedBy = commonMove(moves, selectedRows());
    if (!movedBy) return selectNone();
    if (*movedBy == 0) return;
    follow([&](std::int64_t row) {
        const std::optional<std::int64_t> to = rowAfter(moves, row);
        // An anchor may lie outside the selected rows. It has to move as far as they do, or follow
        // gives the selection up.
        return to == row + *movedBy ? to : std::nullopt;
    });
}

/// Moves every row that stands for text, or gives the selection up when one of them is lost.
template <typename RowAfter>
void SelectionService::follow(RowAfter rowAfter) {
    bool isWhole = true;
    const auto move = [&](std::int64_t& row) {
        const std::optional<std::int64_t> to = rowAfter(row);
        isWhole = isWhole && to;
        row = to.value_or(row);
    };
    // Everything is moved in copies first, so that a lost row leaves no half-moved state behind.
    Span range{start_, end_};
    std::optional<Span> word = wordAnchor_;
    std::optional<std::int64_t> row = rowAnchor_;
    std::optional<Position> movedPivot = pivot;
    move(range.start.row);
    move(range.end.row);
    if (word) move(word->start.row), move(word->end.row);
    if (row) move(*row);
    // A pivot elsewhere is left over from an earlier selection.
    if (movedPivot && selectedRows().contains(movedPivot->row)) move(movedPivot->row);
    if (!isWhole) return selectNone();

    setRange(range, isEndExact_ ? End::exact : End::pointed);
    wordAnchor_ = word;
    rowAnchor_ = row;
    pivot = movedPivot;
    tellHost();
}

// ---- Bookkeeping

void SelectionService::activate() {
    // Changed endpoints have already raised the revision in setRange; here it grows only for the
    // step from inactive to active.
    if (!active_) ++revision_;
    active_ = true;
    tellHost();
}

void SelectionService::setActive(bool active) {
    if (active != active_) {
        active_ = active;
        ++revision_;
        tellHost();
    }
    if (!active) pivot.reset();
}

void SelectionService::tellHost() {
    if (TerminalDelegate* host = terminal_.delegate()) host->selectionChanged(terminal_);
}

void SelectionService::setRange(Span range, End end) {
    const bool isExact = end == End::exact;
    // Exactness is compared too, since it changes what an end on the last column includes.
    if (range.start == start_ && range.end == end_ && isExact == isEndExact_) return;
    start_ = range.start;
    end_ = range.end;
    isEndExact_ = isExact;
    ++revision_;
}

void SelectionService::setBlock(bool isBlock) {
    if (isBlock == isBlock_) return;
    isBlock_ = isBlock;
    ++revision_;
}

void SelectionService::resetExtension(SelectionMode mode) {
    mode_ = mode;
    wordAnchor_.reset();
    rowAnchor_.reset();
    setBlock(false);
}

RowRange SelectionService::selectedRows() const {
    return {std::min(start_.row, end_.row), std::max(start_.row, end_.row)};
}

std::int64_t SelectionService::lastEdge() const {
    return terminal_.cols() - (exclusiveEnd_ ? 0 : 1);
}

Position SelectionService::clampPosition(Position position) const {
    // An empty buffer would give -1, and std::clamp must not get an upper bound below the lower
    // one.
    const std::int64_t lastRow = std::max<std::int64_t>(0, terminal_.buffer().lines().count() - 1);
    return {std::clamp<std::int64_t>(position.col, 0, lastEdge()),
            std::clamp<std::int64_t>(position.row, 0, lastRow)};
}

std::string SelectionService::debugDescription() const {
    const auto text = [](bool value) { return value ? "true" : "false"; };
    return std::string("[Selection (active=") + text(active_) + ", start=" + start_.debugDescription() +
           " end=" + end_.debugDescription() + " hasSR=" + text(hasSelectionRange()) +
           " pivot=" + (pivot ? pivot->debugDescription() : "nil") + "]";
}

} // namespace cobaltine
