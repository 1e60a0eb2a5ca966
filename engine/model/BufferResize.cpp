#include "engine/model/Buffer.h"

#include "engine/model/Reflow.h"

#include <algorithm>
#include <limits>
#include <span>
#include <utility>

namespace cobaltine {

void Buffer::resize(Size size) {
    ++resizeCount_;
    const std::int64_t length = getCorrectBufferLength(size.rows);
    marginLeft_ = 0;
    marginRight_ = size.cols - 1;
    scrollTop_ = 0;
    scrollBottom_ = size.rows - 1;
    tabStops.resize(size.cols);

    if (lines_.count() == 0) {
        lines_.setMaxLength(length);
        cols_ = size.cols;
        rows_ = size.rows;
        return;
    }

    // A cursor that waits to wrap stands behind its column: it finds its place there if the line gets longer.
    if (pendingWrap()) setX(x_ + 1);
    savedCursor.x += savedCursor.pendingWrap ? 1 : 0;

    lines_.setMaxLength(std::numeric_limits<std::int64_t>::max()); // nothing falls out on the way
    settleScreen(size.rows);
    if (size.cols != cols_) changeWidth(size.cols, length);
    trimToLength(length);

    if (x_ >= size.cols) setPendingWrap(true);
    x_ = std::min(size.cols - 1, x_);
    savedCursor.pendingWrap = savedCursor.x >= size.cols;
    savedCursor.x = std::min(size.cols - 1, savedCursor.x);
    savedCursor.y = std::clamp<std::int64_t>(savedCursor.y, 0, size.rows - 1);
}

/// The cursor's row on the screen changes only when there is no scrollback to give or take rows above it.
void Buffer::changeWidth(std::int64_t newCols, std::int64_t historyLimit) {
    const std::int64_t oldCols = std::exchange(cols_, newCols);
    if (!hasScrollback()) {
        for (std::int64_t row = 0; row < lines_.count(); ++row)
            if (lines_[row].count() < newCols) lines_[row].resize(newCols, {});
        return;
    }
    if (!isOnKnownRow()) learnRows();
    // At the beginning of its row a program may draw anew, but also go on to the next line: the cursor stays
    // with the end of the row.
    if (known_.starts[known_.cursor] == Position{x_, yBase_ + y_}) pending_ = Pending::drawingAnew;
    const bool followsScreen = yDisp_ == yBase_;
    std::vector<Position> positions{{x_, yBase_ + y_},
                                    {savedCursor.x, std::min(yBase_ + savedCursor.y, lines_.count() - 1)},
                                    {0, yBase_},
                                    {0, yDisp_}};
    const std::ptrdiff_t others = std::ssize(positions);
    positions.insert(positions.end(), known_.starts.begin(), known_.starts.end());
    const auto promptStart = semantics.startMark();
    ReflowResult result = reflow({.lines = lines_.takeAll(),
                                  .oldCols = oldCols,
                                  .newCols = newCols,
                                  .historyLimit = historyLimit,
                                  .positions = std::move(positions),
                                  .promptStart = promptStart});
    lines_.assign(std::move(result.lines));
    if (result.promptStart) semantics.moveStart(*result.promptStart);
    tellRowsMoved(result.moves);
    known_.starts.assign(result.positions.begin() + others, result.positions.end());

    const Position cursor = pendingDrawingAnew() ? Position{0, knownRowEnd() - 1} : result.positions[0];
    const Position saved = result.positions[1];
    yBase_ = std::min(result.positions[2].row, std::max<std::int64_t>(0, cursor.row - y_));
    x_ = cursor.col;
    y_ = cursor.row - yBase_;
    yDisp_ = followsScreen ? yBase_ : result.positions[3].row;
    savedCursor.x = saved.col;
    savedCursor.y = saved.row - yBase_;
    settleScreen(rows_);
    rememberCursorLine();
}

void Buffer::learnRows() {
    const std::int64_t cursorRow = yBase_ + y_;
    std::int64_t row = cursorRow;
    const auto goesOn = [&] { return row + 1 < lines_.count() && lines_[row + 1].isWrapped(); };
    while (goesOn() && lines_[row + 1].getTrimmedLength() > 0) ++row;
    if (goesOn()) lines_[row + 1].setWrapCause(BufferLine::WrapCause::none); // erased, so the text ends above
    known_ = {.starts = {}, .cursor = static_cast<std::size_t>(row - cursorRow)};
    for (; row >= yBase_; --row) known_.starts.push_back({0, row});
}

void Buffer::rememberCursorLine() {
    known_.line = cursorLine().renderIdentity();
    known_.generation = cursorLine().generation();
}

/// The line after the last one that holds text of the known row alone.
std::int64_t Buffer::knownRowEnd() const {
    std::int64_t end = known_.starts[known_.cursor].row + 1;
    if (known_.cursor > 0) return std::max(end, known_.starts[known_.cursor - 1].row);
    while (end < lines_.count() && lines_[end].isWrapped()) ++end;
    return end;
}

/// The program has at most erased the line since then.
bool Buffer::isOnKnownRow() const {
    if (known_.cursor >= known_.starts.size()) return false;
    const std::int64_t row = yBase_ + y_;
    const BufferLine& line = lines_[row];
    return line.renderIdentity() == known_.line &&
           (line.generation() == known_.generation || line.getTrimmedLength() == 0) &&
           known_.starts[known_.cursor].row <= row && row <= knownRowEnd();
}

bool Buffer::moveUpToDrawAnew(std::int64_t rows) {
    if (!isOnKnownRow()) {
        known_.starts.clear();
        return false;
    }
    makeKnownRowOneLine(y_);
    for (; rows > 0 && known_.cursor + 1 < known_.starts.size(); --rows) {
        ++known_.cursor;
        makeKnownRowOneLine(std::max<std::int64_t>(0, y_ - 1));
    }
    rememberCursorLine();
    return true;
}

bool Buffer::moveDownToDrawAnew() {
    if (!isOnKnownRow()) return false;
    if (known_.cursor == 0) { // the next row is none of it, and lies below all lines of this one
        setY(knownRowEnd() - 1 - yBase_);
        return false;
    }
    setY(known_.starts[--known_.cursor].row - yBase_);
    rememberCursorLine();
    return true;
}

/// The cursor comes to the row of the screen, as long as rows come back from the scrollback.
void Buffer::makeKnownRowOneLine(std::int64_t screenRow) {
    Position start = known_.starts[known_.cursor];
    std::int64_t end = knownRowEnd();
    if (start.col > 0) { // behind other text, which stays
        BufferLine& above = lines_[start.row];
        above.clearWidePair(start.col);
        above.replaceCells({start.col, above.count()}, {});
        start = {0, start.row + 1};
        if (start.row == end) {
            insertLine(start.row);
            ++end;
        } else {
            lines_[start.row].replaceCells({0, cols_}, {});
        }
    }
    known_.starts[known_.cursor] = start;
    lines_[start.row].setWrapCause(BufferLine::WrapCause::none);
    removeLines(start.row + 1, end);

    const std::int64_t savedRow = savedCursor.y;
    const bool followsScreen = yDisp_ == yBase_;
    yBase_ = std::min(yBase_, std::max<std::int64_t>(0, start.row - screenRow));
    yDisp_ = followsScreen ? yBase_ : std::min(yDisp_, yBase_);
    setY(start.row - yBase_);
    settleScreen(rows_);
    trimToLength(getCorrectBufferLength(rows_));
    savedCursor.y = savedRow;
}

/// Makes the screen end where the lines end, with the cursor on its line.
///
/// Rows that don't fit go into the scrollback, but blank ones below the cursor first go altogether. Missing
/// rows come back from the scrollback when the cursor is on the last line, else blank ones are added.
void Buffer::settleScreen(std::int64_t newRows) {
    const std::int64_t cursorRow = yBase_ + y_;
    const std::int64_t savedRow = yBase_ + savedCursor.y;
    const bool followsScreen = yDisp_ == yBase_;
    rows_ = newRows;

    std::int64_t surplus = lines_.count() - yBase_ - newRows;
    if (surplus < 0 && cursorRow == lines_.count() - 1) {
        const std::int64_t back = std::min(-surplus, yBase_);
        yBase_ -= back;
        surplus += back;
    }
    for (; surplus < 0; ++surplus) lines_.append({.fill = {}, .bidi = defaultBidiState});

    std::int64_t droppable = 0;
    const auto isDroppable = [&](const BufferLine& line) {
        return !hasScrollback() || (!line.hasVisibleContent() && !line.hasImages());
    };
    while (droppable < std::min(surplus, lines_.count() - 1 - cursorRow) &&
           isDroppable(lines_[lines_.count() - 1 - droppable]))
        ++droppable;
    discardNewest(droppable);
    surplus -= droppable;
    const std::int64_t scrolled = std::min(surplus, cursorRow - yBase_);
    yBase_ += scrolled;
    discardNewest(surplus - scrolled);

    y_ = cursorRow - yBase_;
    savedCursor.y = savedRow - yBase_; // perhaps off the screen, until all of the resize is done
    yDisp_ = followsScreen ? yBase_ : std::min(yDisp_, yBase_);
}

void Buffer::changeHistorySize(std::optional<std::int64_t> scrollback) {
    scrollback_ = scrollback;
    trimToLength(getCorrectBufferLength(rows_));
}

void Buffer::clearScrollback() {
    discardOldest(yBase_);
}

void Buffer::trimToLength(std::int64_t length) {
    discardOldest(std::max<std::int64_t>(0, lines_.count() - length));
    lines_.setMaxLength(length);
}

void Buffer::discardOldest(std::int64_t count) {
    if (count == 0) return;
    const std::int64_t last = lines_.count() - 1;
    lines_.discardOldest(count);
    yBase_ = std::max<std::int64_t>(0, yBase_ - count);
    yDisp_ = std::max<std::int64_t>(0, yDisp_ - count);
    const RowMove moves[] = {{0, count - 1, {}}, {count, last, -count}};
    tellRowsMoved(std::span(moves).first(count <= last ? 2 : 1));
}

void Buffer::discardNewest(std::int64_t count) {
    if (count == 0) return;
    const std::int64_t last = lines_.count() - 1;
    lines_.discardNewest(count);
    const RowMove move{last - count + 1, last, {}};
    tellRowsMoved({&move, 1});
}

void Buffer::removeLines(std::int64_t first, std::int64_t end) {
    const std::int64_t count = end - first;
    if (count <= 0) return;
    const std::int64_t last = lines_.count() - 1;
    for (std::int64_t left = count; left > 0; --left)
        lines_.scrollUp({first, last}, {.bidi = defaultBidiState});
    lines_.discardNewest(count);
    const RowMove moves[] = {{first, end - 1, {}}, {end, last, -count}};
    tellRowsMoved(std::span(moves).first(end <= last ? 2 : 1));
}

/// The list may get longer than it should be by that.
void Buffer::insertLine(std::int64_t row) {
    if (lines_.isFull()) lines_.setMaxLength(lines_.count() + 1);
    const RowMove move{row, lines_.count() - 1, 1};
    lines_.insert(row, {.bidi = defaultBidiState});
    if (row <= move.last) tellRowsMoved({&move, 1});
}

void Buffer::tellRowsMoved(std::span<const RowMove> moves) {
    followKnownRows(moves);
    if (owner_) owner_->rowsMoved(*this, moves);
}

void Buffer::followKnownRows(std::span<const RowMove> moves) {
    auto& [starts, cursor, line, generation] = known_;
    for (std::size_t i = starts.size(); i-- > 0;) {
        const auto next = std::ranges::upper_bound(moves, starts[i].row, {}, &RowMove::first);
        if (next == moves.begin() || starts[i].row > std::prev(next)->last) continue;
        if (const std::optional<std::int64_t> movedBy = std::prev(next)->movedBy) {
            starts[i].row += *movedBy;
        } else {
            starts.erase(starts.begin() + static_cast<std::ptrdiff_t>(i));
            if (i < cursor) --cursor;
        }
    }
}

} // namespace cobaltine
