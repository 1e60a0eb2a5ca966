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
    const std::int64_t column = x_ + (pendingWrap_ ? 1 : 0);
    const std::int64_t savedColumn = savedCursor.x + (savedCursor.pendingWrap ? 1 : 0);

    lines_.setMaxLength(std::numeric_limits<std::int64_t>::max()); // nothing falls out on the way
    settleScreen(size.rows);
    if (size.cols != cols_) changeWidth(size.cols, length);
    trimToLength(length);

    x_ = std::min(size.cols - 1, column);
    pendingWrap_ = column >= size.cols;
    savedCursor.x = std::min(size.cols - 1, savedColumn);
    savedCursor.y = std::clamp<std::int64_t>(savedCursor.y, 0, size.rows - 1);
    savedCursor.pendingWrap = savedColumn >= size.cols;
}

/// The cursor's row on the screen changes only when there is no scrollback to give or take rows above it.
void Buffer::changeWidth(std::int64_t newCols, std::int64_t historyLimit) {
    const std::int64_t oldCols = std::exchange(cols_, newCols);
    if (!hasScrollback()) {
        for (std::int64_t row = 0; row < lines_.count(); ++row)
            if (lines_[row].count() < newCols) lines_[row].resize(newCols, {});
        return;
    }
    if (!isOnKnownRow() || known_.cursor > 0) {
        known_ = {};
        for (std::int64_t row = yBase_ + y_; row >= yBase_; --row) known_.rows.push_back(row);
    }
    const bool followsScreen = yDisp_ == yBase_;
    const std::int64_t oldSavedRow = std::min(yBase_ + savedCursor.y, lines_.count() - 1);
    const auto promptStart = semantics.startMark();
    ReflowResult result = reflow({.lines = lines_.takeAll(),
                                  .oldCols = oldCols,
                                  .newCols = newCols,
                                  .cursorRow = yBase_ + y_,
                                  .historyLimit = historyLimit,
                                  .otherRows = {yBase_, yDisp_, oldSavedRow},
                                  .promptStart = promptStart});
    lines_.assign(std::move(result.lines));
    if (result.promptStart) semantics.moveStart(*result.promptStart);
    tellRowsMoved(result.moves);

    const auto [screenRow, viewRow, savedRow] = result.otherRows;
    yBase_ = std::min(screenRow, std::max<std::int64_t>(0, result.cursorRow - y_));
    y_ = result.cursorRow - yBase_;
    yDisp_ = followsScreen ? yBase_ : viewRow;
    savedCursor.y = savedRow - yBase_;
    settleScreen(rows_);
    known_.line = cursorLine().renderIdentity();
    known_.generation = cursorLine().generation();
}

bool Buffer::isOnKnownRow() const {
    const auto& [rows, cursor, line, generation] = known_;
    if (cursor >= rows.size() || rows[cursor] != yBase_ + y_ || rows[0] >= lines_.count()) return false;
    return lines_[rows[0]].renderIdentity() == line && lines_[rows[0]].generation() == generation;
}

bool Buffer::moveUpToDrawAnew(std::int64_t rows) {
    if (!isOnKnownRow()) {
        known_.rows.clear();
        return false;
    }
    for (; rows > 0 && known_.cursor + 1 < known_.rows.size(); --rows) {
        const std::int64_t below = known_.rows[known_.cursor++];
        removeAboveCursor(known_.rows[known_.cursor] + 1, below);
    }
    setY(std::max<std::int64_t>(0, known_.rows[known_.cursor] - yBase_));
    return true;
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

/// The cursor keeps its row on the screen, as long as rows come back from the scrollback.
void Buffer::removeAboveCursor(std::int64_t first, std::int64_t end) {
    const std::int64_t count = end - first;
    if (count <= 0) return;
    const std::int64_t last = lines_.count() - 1;
    for (std::int64_t left = count; left > 0; --left)
        lines_.scrollUp({first, last}, {.bidi = defaultBidiState});
    const RowMove moves[] = {{first, end - 1, {}}, {end, last, -count}};
    tellRowsMoved(moves);

    const std::int64_t back = std::min(count, yBase_);
    discardNewest(back);
    yBase_ -= back;
    yDisp_ = std::min(yDisp_, yBase_);
    y_ -= count - back;
}

void Buffer::tellRowsMoved(std::span<const RowMove> moves) {
    followKnownRows(moves);
    if (owner_) owner_->rowsMoved(*this, moves);
}

void Buffer::followKnownRows(std::span<const RowMove> moves) {
    auto& rows = known_.rows;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const auto next = std::ranges::upper_bound(moves, rows[i], {}, &RowMove::first);
        if (next != moves.begin() && rows[i] <= std::prev(next)->last) {
            const std::optional<std::int64_t> movedBy = std::prev(next)->movedBy;
            if (!movedBy) return rows.resize(i);
            rows[i] += *movedBy;
        }
        if (i > 0) rows[i] = std::min(rows[i], rows[i - 1]); // text may take fewer rows than before
    }
}

} // namespace cobaltine
