#include "engine/model/CircularBufferLineList.h"

#include "engine/model/Buffer.h"
#include "platform/Log.h"
#include "platform/Text.h"

#include <algorithm>
#include <utility>

namespace cobaltine {

namespace {

constexpr std::int64_t firstCapacity = 64;

/// A wrong region comes from inconsistent positions, which must not take the terminal down.
bool isInside(RowRange region, std::int64_t count) {
    const char* fault = region.first < 0             ? "top < 0"
                        : region.last < region.first ? "bottom < top"
                        : region.last >= count       ? "bottom >= count"
                                                     : nullptr;
    if (fault)
        platform::printLine(platform::formatted("Assertion at top=%lld bottom=%lld: %s",
                                                static_cast<long long>(region.first),
                                                static_cast<long long>(region.last), fault));
    return !fault;
}

} // namespace

BufferLine& CircularBufferLineList::append(const BufferLine::Blank& blank) {
    CHECK(maxLength_ > 0);
    if (!isFull()) {
        push(owner_.makeBlankLine(blank));
        return *slots_[slot(count_ - 1)];
    }
    startIndex_ = startIndex_ + 1 == capacity() ? 0 : startIndex_ + 1;
    return recycle(count_ - 1, blank);
}

BufferLine& CircularBufferLineList::insert(std::int64_t row, const BufferLine::Blank& blank) {
    if (isFull()) --row;
    BufferLine& line = append(blank);
    if (row < count_ - 1) rotateDown({row, count_ - 1});
    return line;
}

bool CircularBufferLineList::scrollUp(RowRange region, const BufferLine::Blank& blank) {
    if (!isInside(region, count_)) return false;
    rotateUp(region);
    recycle(region.last, blank);
    return true;
}

bool CircularBufferLineList::scrollDown(RowRange region, const BufferLine::Blank& blank) {
    if (!isInside(region, count_)) return false;
    rotateDown(region);
    recycle(region.first, blank);
    return true;
}

BufferLine& CircularBufferLineList::recycle(std::int64_t row, const BufferLine::Blank& blank) {
    BufferLine& line = *slots_[slot(row)];
    if (line.hasImages()) --linesWithImagesCount_;
    line.recycle(blank);
    return line;
}

void CircularBufferLineList::rotateUp(RowRange region) {
    const std::size_t first = slot(region.first);
    const std::size_t last = slot(region.last);
    BufferLine* leaving = slots_[first];
    if (first <= last)
        std::copy(slots_.begin() + first + 1, slots_.begin() + last + 1, slots_.begin() + first);
    else
        for (std::int64_t row = region.first; row < region.last; ++row)
            slots_[slot(row)] = slots_[slot(row + 1)];
    slots_[last] = leaving;
}

void CircularBufferLineList::rotateDown(RowRange region) {
    const std::size_t first = slot(region.first);
    const std::size_t last = slot(region.last);
    BufferLine* leaving = slots_[last];
    if (first <= last)
        std::copy_backward(slots_.begin() + first, slots_.begin() + last, slots_.begin() + last + 1);
    else
        for (std::int64_t row = region.last; row > region.first; --row)
            slots_[slot(row)] = slots_[slot(row - 1)];
    slots_[first] = leaving;
}

void CircularBufferLineList::push(std::unique_ptr<BufferLine> line) {
    if (count_ == capacity()) grow();
    if (line->hasImages()) ++linesWithImagesCount_;
    line->owner_ = &owner_;
    slots_[slot(count_++)] = line.release();
}

void CircularBufferLineList::grow() {
    std::rotate(slots_.begin(), slots_.begin() + startIndex_, slots_.end());
    startIndex_ = 0;
    slots_.resize(static_cast<std::size_t>(std::min(maxLength_, std::max(firstCapacity, 2 * capacity()))));
}

void CircularBufferLineList::drop(std::int64_t row) {
    std::unique_ptr<BufferLine> line(std::exchange(slots_[slot(row)], nullptr));
    if (line->hasImages()) --linesWithImagesCount_;
}

void CircularBufferLineList::discardOldest(std::int64_t count) {
    for (std::int64_t left = std::min(count, count_); left > 0; --left, --count_) {
        drop(0);
        startIndex_ = startIndex_ + 1 == capacity() ? 0 : startIndex_ + 1;
    }
}

void CircularBufferLineList::discardNewest(std::int64_t count) {
    for (std::int64_t left = std::min(count, count_); left > 0; --left, --count_) drop(count_ - 1);
}

void CircularBufferLineList::setMaxLength(std::int64_t maxLength) {
    CHECK(count_ <= maxLength);
    maxLength_ = maxLength;
    if (capacity() > maxLength) assign(takeAll());
}

std::vector<std::unique_ptr<BufferLine>> CircularBufferLineList::takeAll() {
    std::vector<std::unique_ptr<BufferLine>> lines;
    lines.reserve(static_cast<std::size_t>(count_));
    for (std::int64_t row = 0; row < count_; ++row) lines.emplace_back(slots_[slot(row)]);
    slots_.clear();
    startIndex_ = 0;
    count_ = 0;
    linesWithImagesCount_ = 0;
    return lines;
}

void CircularBufferLineList::assign(std::vector<std::unique_ptr<BufferLine>> lines) {
    CHECK(std::ssize(lines) <= maxLength_);
    discardOldest(count_);
    slots_.assign(lines.size(), nullptr);
    startIndex_ = 0;
    for (auto& line : lines) push(std::move(line));
}

void CircularBufferLineList::addImage(std::int64_t row, std::shared_ptr<TerminalImage> image) {
    BufferLine& line = (*this)[row];
    if (!line.hasImages()) ++linesWithImagesCount_;
    line.images_.push_back(std::move(image));
    line.noteDecorationChange();
}

void CircularBufferLineList::removeImages(std::int64_t row,
                                          const std::function<bool(const TerminalImage&)>& isLeaving) {
    BufferLine& line = (*this)[row];
    if (std::erase_if(line.images_, [&](const auto& image) { return isLeaving(*image); }) == 0) return;
    if (!line.hasImages()) --linesWithImagesCount_;
    line.noteDecorationChange();
}

void CircularBufferLineList::clearImages(std::int64_t row) {
    BufferLine& line = (*this)[row];
    if (!line.hasImages()) return;
    --linesWithImagesCount_;
    line.images_.clear();
    line.noteDecorationChange();
}

} // namespace cobaltine
