#include "engine/model/Buffer.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace cobaltine {

Buffer::Buffer(Size size, Options options)
    : defaultBidiState(options.bidiState),
      tabStops(size.cols),
      semantics(*this),
      cols_(size.cols),
      marginRight_(size.cols - 1),
      scrollBottom_(size.rows - 1),
      rows_(size.rows),
      scrollback_(options.scrollback),
      arena_(options.arena ? std::move(options.arena) : std::make_shared<CellArena>()),
      lines_(*this, getCorrectBufferLength(size.rows)) {}

std::int64_t Buffer::getCorrectBufferLength(std::int64_t rows) const {
    constexpr std::int64_t most = std::numeric_limits<std::int32_t>::max();
    return std::min(most, rows + std::clamp<std::int64_t>(scrollback_.value_or(0), 0, most));
}

std::unique_ptr<BufferLine> Buffer::makeBlankLine(const BufferLine::Blank& blank) const {
    return std::make_unique<BufferLine>(cols_, arena_, blank);
}

void Buffer::fillViewportRows() {
    if (lines_.count() != 0) return;
    for (std::int64_t row = 0; row < rows_; ++row) lines_.append({.fill = {}, .bidi = defaultBidiState});
}

void Buffer::loosenWrapBelowCursor() {
    const std::int64_t next = yBase_ + y_ + 1;
    if (next < lines_.count() && lines_[next].wrapCause() == BufferLine::WrapCause::screenEdge)
        lines_[next].setWrapCause(BufferLine::WrapCause::soft);
}

CharData Buffer::getCharAtBufferRelative(Position at) const {
    const BufferLine& line = lines_[at.row];
    return at.col >= 0 && at.col < line.count() ? line.charData(at.col) : CharData{};
}

std::optional<std::int64_t> Buffer::findRow(BufferLine::RenderIdentity line, std::int64_t near) const {
    const std::int64_t count = lines_.count();
    near = std::clamp<std::int64_t>(near, 0, std::max<std::int64_t>(0, count - 1));
    for (std::int64_t below = near, above = near - 1; below < count || above >= 0; ++below, --above) {
        if (below < count && lines_[below].renderIdentity() == line) return below;
        if (above >= 0 && lines_[above].renderIdentity() == line) return above;
    }
    return std::nullopt;
}

void Buffer::rebindCells(std::shared_ptr<CellArena> arena) {
    arena_ = std::move(arena);
    for (std::int64_t row = 0; row < lines_.count(); ++row) lines_[row].rebind(arena_);
}

void Buffer::clearLines() {
    discardOldest(lines_.count());
}

void Buffer::clear() {
    clearLines();
    lines_.setMaxLength(getCorrectBufferLength(rows_));
    x_ = y_ = yBase_ = yDisp_ = linesTop_ = 0;
    pending_ = Pending::nothing;
    scrollTop_ = 0;
    scrollBottom_ = rows_ - 1;
    marginLeft_ = 0;
    marginRight_ = cols_ - 1;
    semantics.reset();
}

void Buffer::softReset() {
    savedCursor = {};
    marginLeft_ = 0;
    marginRight_ = cols_ - 1;
}

} // namespace cobaltine
