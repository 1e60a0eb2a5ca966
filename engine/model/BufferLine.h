#pragma once

#include "engine/frames/BidiPresentationState.h"
#include "engine/graphics/TerminalImage.h"
#include "engine/model/CellArena.h"
#include "engine/model/RenderLineMode.h"
#include "engine/reports/SemanticMark.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace cobaltine {

class Buffer;

/// Columns from `start` up to, but without, `end`.
struct ColumnRange {
    std::int64_t start = 0;
    std::int64_t end = 0;

    bool contains(std::int64_t column) const { return start <= column && column < end; }
    bool operator==(const ColumnRange&) const = default;
};

/// One row of the screen or of the scrollback.
///
/// Cells outside [usedStart, usedLength) equal `tailBlankCell`; recycling a row refills only that range, so
/// whoever writes cells directly gets them from `edit`, which widens it.
///
/// The generation tells caches that something changed. It grows by 1 for content (cells, wrap, direction of
/// text), by 2^40 for decoration (marks, images, size of the characters, another arena).
class BufferLine {
  public:
    /// Whether the line goes on with the text of the one above, and if so, why.
    enum class WrapCause : std::uint8_t {
        none,
        soft,
        screenEdge, ///< the text above filled the last column of the screen
    };
    /// Stays with the line object for life; no other line ever has it.
    using RenderIdentity = std::uint64_t;

    /// What a new or recycled line looks like.
    struct Blank {
        PackedCell fill = {};
        WrapCause wrap = WrapCause::none;
        BidiPresentationState bidi = {};
    };

    /// A blank line whose cells belong to the arena.
    BufferLine(std::int64_t cols, std::shared_ptr<CellArena> arena, const Blank& blank);
    /// A line with an arena of its own, for use without a buffer.
    explicit BufferLine(std::int64_t cols, const CharData& fill = {});
    /// The same text, marks and images under another identity, in no buffer.
    BufferLine(const BufferLine& other);
    BufferLine& operator=(const BufferLine&) = delete;

    std::int64_t count() const { return count_; }
    std::uint64_t generation() const { return generation_; }
    RenderIdentity renderIdentity() const { return identity_; }
    /// How often the line object began a new life as a blank line.
    std::uint64_t recycleGeneration() const { return recycleGeneration_; }
    const std::shared_ptr<CellArena>& arena() const { return arena_; }

    // Cells

    std::span<const PackedCell> cells() const { return {cells_.get(), static_cast<std::size_t>(count_)}; }
    PackedCell operator[](std::int64_t column) const { return cells_[column]; }

    /// The cells of the range for writing, counted as one change. The range must lie inside the line.
    PackedCell* edit(ColumnRange range) {
        mayHoldWide_ = true;
        return editNarrow(range);
    }
    /// The same for cells that are all narrow. A line that only ever got such ones has no wide pairs to look
    /// for, and reading cells just behind the vector stores that wrote them would stall.
    PackedCell* editNarrow(ColumnRange range) {
        widenUsedRange(range);
        noteContentChange();
        return cells_.get() + range.start;
    }

    /// The same for a number of cells that shows only while they are written: `write` returns it.
    template <typename Write>
    std::int64_t editFrom(std::int64_t start, Write write) {
        const std::int64_t count = write(cells_.get() + start);
        if (count > 0) edit({start, start + count});
        return count;
    }

    /// The last cell answers for columns beyond the end.
    CharData charData(std::int64_t column) const;
    void setCharData(std::int64_t column, const CharData& data);

    int getWidth(std::int64_t column) const { return cells_[column].columns(); }
    /// A character, a colour or a style.
    bool hasContent(std::int64_t column) const;
    bool hasAnyContent() const;
    /// The same without plain spaces: programs write some to reserve rows.
    bool hasVisibleContent() const;
    /// The column after the last character.
    std::int64_t getTrimmedLength() const { return trimmedLength(count_); }
    /// The same, looking only at the first columns.
    std::int64_t trimmedLength(std::int64_t cols) const;

    void fill(PackedCell cell) { fill(cell, {0, count_}); }
    void fill(PackedCell cell, ColumnRange range);
    /// Like `fill`, but cuts the range to the line, and counts as a change even when nothing is left of it.
    void replaceCells(ColumnRange range, PackedCell fill);

    /// `count` cells of `fill` before the column, or none of the cells from there. What stands right of the
    /// margin stays; characters that would be cut in half are blanked.
    struct Shift {
        std::int64_t column = 0;
        std::int64_t count = 0;
        std::int64_t rightMargin = 0; ///< the last column that moves
    };
    void insertCells(Shift shift, PackedCell fill);
    void deleteCells(Shift shift, PackedCell fill);

    /// False only when there is none, nor has been since the line was blank.
    bool mayHoldWide() const { return mayHoldWide_; }
    /// Blanks the wide character that has its halves on both sides of the column's left edge.
    void clearWidePair(std::int64_t column) {
        if (mayHoldWide_ && column > 0 && column <= count_ && cells_[column - 1].isWide())
            blankWidePair(column);
    }

    /// Blanks the second half of a wide character whose first half was written over.
    void clearLoneTail(std::int64_t column) {
        if (column < count_ && cells_[column].isSpacerTail()) cells_[column] = cells_[column].withoutText();
    }

    void resize(std::int64_t cols, PackedCell fill);
    /// Another text, with empty cells after it up to the new width.
    void setCells(std::span<const PackedCell> text, std::int64_t cols);

    struct Copy {
        std::int64_t from = 0; ///< column of the source
        std::int64_t to = 0;   ///< column of this line
        std::int64_t count = 0;
    };
    /// Copies cells and moves the marks that stand on them, off the source.
    void copyFrom(BufferLine& source, Copy copy);
    /// Takes over the whole text with its marks, as a copy.
    void copyFrom(const BufferLine& source);
    /// Makes this line a picture of a live one. The arena is a snapshot copy of that line's.
    void copySnapshot(const BufferLine& source, const std::shared_ptr<CellArena>& arena);

    /// Moves the cells into another arena.
    void rebind(const std::shared_ptr<CellArena>& arena);

    /// Begins a new life as a blank line. Lines of a buffer are recycled by its ring.
    void recycle(const Blank& blank);

    struct TextOptions {
        bool trimRight = false;
        std::int64_t startCol = 0;
        std::optional<std::int64_t> endCol = {};
        bool skipNullCellsFollowingWide = false;
    };
    std::string translateToString(const TextOptions& options) const;
    std::string translateToString() const { return translateToString({}); }

    // The line as a whole

    WrapCause wrapCause() const { return wrap_; }
    bool isWrapped() const { return wrap_ != WrapCause::none; }
    /// Only a change of `isWrapped` counts as one.
    void setWrapCause(WrapCause cause) {
        if ((cause != WrapCause::none) != isWrapped()) noteContentChange();
        wrap_ = cause;
    }
    /// Keeps the cause of a line that is wrapped already.
    void setWrapped(bool wrapped) {
        if (wrapped != isWrapped()) setWrapCause(wrapped ? WrapCause::soft : WrapCause::none);
    }

    /// Whether the text may be read in another order than it is stored. Each text is looked at once.
    bool mayReadRightToLeft() const {
        const std::uint64_t seen = generation_ << 1;
        if ((rightToLeftMemo_ | 1) != (seen | 1)) rightToLeftMemo_ = seen | (holdsRightToLeft() ? 1 : 0);
        return (rightToLeftMemo_ & 1) != 0;
    }
    const BidiPresentationState& bidiState() const { return bidi_; }
    void setBidiState(const BidiPresentationState& state) {
        if (state != bidi_) noteContentChange();
        bidi_ = state;
    }
    RenderLineMode renderMode() const { return renderMode_; }
    void setRenderMode(RenderLineMode mode) {
        if (mode != renderMode_) noteDecorationChange();
        renderMode_ = mode;
    }

    bool hasImages() const { return !images_.empty(); }
    std::span<const std::shared_ptr<TerminalImage>> images() const { return images_; }
    /// For lines that no list holds at the moment.
    void moveImagesTo(BufferLine& other);

    // Shell integration

    /// At most one of each kind, by column.
    std::span<const SemanticMark> semanticMarks() const { return marks_; }
    /// Takes the place of an earlier mark of its kind.
    void addSemanticMark(const SemanticMark& mark);
    void clearSemanticMarks();

    /// The prompt that this line goes on with after a real line break.
    std::optional<std::uint64_t> semanticHardContinuationGroup() const { return continuationGroup_; }
    void setSemanticHardContinuationGroup(std::optional<std::uint64_t> group) {
        if (group != continuationGroup_) noteDecorationChange();
        continuationGroup_ = group;
    }
    /// Cells of prompts and input belong to nothing any more; output stays.
    void clearPromptAndInputSemantics();

    // For tests of what recycling relies on.
    ColumnRange usedRange() const { return {usedStart_, usedLength_}; }
    PackedCell tailBlankCell() const { return tailBlank_; }

  private:
    friend class CircularBufferLineList; // counts the lines with images, and says whose line this is

    struct FreeCells {
        void operator()(PackedCell* cells) const { std::free(cells); }
    };
    using Cells = std::unique_ptr<PackedCell[], FreeCells>;
    static Cells makeCells(std::int64_t count);

    static constexpr std::uint64_t decorationChange = std::uint64_t{1} << 40;
    void noteContentChange() { ++generation_; }
    void noteDecorationChange() { generation_ += decorationChange; }

    void widenUsedRange(ColumnRange range) {
        usedStart_ = std::min(usedStart_, range.start);
        usedLength_ = std::max(usedLength_, range.end);
    }
    void blankWidePair(std::int64_t column);
    bool holdsRightToLeft() const;
    void moveCells(std::int64_t from, std::int64_t to, std::int64_t count);
    void setMarks(std::vector<SemanticMark> marks);
    void shiftSemanticMarks(Shift shift);
    void moveMarksFrom(BufferLine& source, Copy copy);

    // What printing and scrolling touch comes first, in one cache line.
    Cells cells_;
    std::int64_t count_ = 0;
    std::int64_t usedStart_ = 0;
    std::int64_t usedLength_ = 0;
    PackedCell tailBlank_;
    std::uint64_t generation_ = 0;
    WrapCause wrap_ = WrapCause::none;
    RenderLineMode renderMode_ = RenderLineMode::single;
    bool mayHoldWide_ = false;
    BidiPresentationState bidi_;
    std::uint64_t recycleGeneration_ = 0;

    std::vector<std::shared_ptr<TerminalImage>> images_;
    std::vector<SemanticMark> marks_;
    std::optional<std::uint64_t> continuationGroup_;
    std::shared_ptr<CellArena> arena_;
    RenderIdentity identity_;
    mutable std::uint64_t rightToLeftMemo_ =
        ~std::uint64_t{0};    ///< a generation, and in the last bit its answer
    Buffer* owner_ = nullptr; ///< whose ring the line lives in; lines there die with the buffer
};

} // namespace cobaltine
