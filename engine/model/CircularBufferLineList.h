#pragma once

#include "engine/model/BufferLine.h"
#include "platform/Check.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

namespace cobaltine {

class Buffer;

/// Rows from `first` to `last`, both included.
struct RowRange {
    std::int64_t first = 0;
    std::int64_t last = 0;

    std::int64_t count() const { return last - first + 1; }
    bool contains(std::int64_t row) const { return first <= row && row <= last; }
    bool operator==(const RowRange&) const = default;
};

/// The lines of one buffer, the oldest first: scrollback, then screen.
///
/// Scrolling only turns the ring or a region of it: the line that leaves at one end comes back as the blank
/// one at the other, so nothing is copied or allocated once the ring is full.
class CircularBufferLineList {
  public:
    CircularBufferLineList(Buffer& owner, std::int64_t maxLength) : owner_(owner), maxLength_(maxLength) {}
    ~CircularBufferLineList() { discardOldest(count_); }
    CircularBufferLineList(const CircularBufferLineList&) = delete;
    CircularBufferLineList& operator=(const CircularBufferLineList&) = delete;

    std::int64_t count() const { return count_; }
    std::int64_t maxLength() const { return maxLength_; }
    bool isFull() const { return count_ == maxLength_; }

    [[gnu::always_inline]] BufferLine& operator[](std::int64_t row) {
        CHECK(static_cast<std::uint64_t>(row) < static_cast<std::uint64_t>(count_));
        return *slots_[slot(row)];
    }
    const BufferLine& operator[](std::int64_t row) const {
        return const_cast<CircularBufferLineList&>(*this)[row];
    }

    /// A blank line at the end. A full list recycles its oldest line for it, and every row moves up by one.
    BufferLine& append(const BufferLine::Blank& blank);
    /// The same before a row, which moves down by one unless the oldest line fell out.
    BufferLine& insert(std::int64_t row, const BufferLine::Blank& blank);

    // Scroll a region by one line. False, and nothing done, when it does not lie inside the list.

    bool scrollUp(RowRange region, const BufferLine::Blank& blank);
    bool scrollDown(RowRange region, const BufferLine::Blank& blank);

    void discardOldest(std::int64_t count);
    void discardNewest(std::int64_t count);
    /// Must not be below the count.
    void setMaxLength(std::int64_t maxLength);

    /// Hands all lines over, the oldest first, and leaves none.
    std::vector<std::unique_ptr<BufferLine>> takeAll();
    void assign(std::vector<std::unique_ptr<BufferLine>> lines);

    // Lines carry images only with the list's knowledge, so that it can count those that do.

    std::int64_t linesWithImagesCount() const { return linesWithImagesCount_; }
    void addImage(std::int64_t row, std::shared_ptr<TerminalImage> image);
    void removeImages(std::int64_t row, const std::function<bool(const TerminalImage&)>& isLeaving);
    void clearImages(std::int64_t row);

    // How the lines are stored, for the debug view.

    std::int64_t capacity() const { return static_cast<std::int64_t>(slots_.size()); }
    std::int64_t startIndex() const { return startIndex_; }

  private:
    std::size_t slot(std::int64_t row) const {
        const std::int64_t index = startIndex_ + row;
        return static_cast<std::size_t>(index < capacity() ? index : index - capacity());
    }
    void push(std::unique_ptr<BufferLine> line);
    void grow();
    void drop(std::int64_t row);
    void rotateUp(RowRange region);
    void rotateDown(RowRange region);
    BufferLine& recycle(std::int64_t row, const BufferLine::Blank& blank);

    Buffer& owner_;
    /// Owned. Plain pointers, so that a region turns by one block move. The room grows with the lines, up to
    /// `maxLength_`, which may be far more than anybody needs.
    std::vector<BufferLine*> slots_;
    std::int64_t startIndex_ = 0;
    std::int64_t count_ = 0;
    std::int64_t maxLength_ = 0;
    std::int64_t linesWithImagesCount_ = 0;
};

} // namespace cobaltine
