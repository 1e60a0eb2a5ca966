#include "engine/model/BufferLine.h"

#include "engine/model/Buffer.h"
#include "engine/model/CellStores.h"
#include "engine/model/Identity.h"
#include "platform/Characters.h"
#include "platform/Check.h"
#include "platform/Log.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace cobaltine {

namespace {

PackedCell packed(CellArena& arena, const CharData& data) {
    const auto cell = arena.pack(data);
    CHECK(cell);
    return *cell;
}

} // namespace

BufferLine::Cells BufferLine::makeCells(std::int64_t count) {
    if (count == 0) return nullptr;
    auto* memory = std::malloc(static_cast<std::size_t>(count) * sizeof(PackedCell));
    if (!memory) throw std::bad_alloc();
    return Cells(static_cast<PackedCell*>(memory));
}

BufferLine::BufferLine(std::int64_t cols, std::shared_ptr<CellArena> arena, const Blank& blank)
    : cells_(makeCells(cols)),
      count_(cols),
      usedStart_(cols),
      tailBlank_(blank.fill),
      wrap_(blank.wrap),
      bidi_(blank.bidi),
      arena_(std::move(arena)),
      identity_(nextIdentity()) {
    std::uninitialized_fill_n(cells_.get(), cols, blank.fill);
}

BufferLine::BufferLine(std::int64_t cols, const CharData& fill)
    : BufferLine(cols, std::make_shared<CellArena>(), Blank{}) {
    const PackedCell cell = packed(*arena_, fill);
    std::fill_n(cells_.get(), cols, cell);
    mayHoldWide_ = cell.isWide();
    if (cell == arena_->blankCell(fill.attribute))
        tailBlank_ = cell;
    else
        widenUsedRange({0, cols});
}

BufferLine::BufferLine(const BufferLine& other)
    : cells_(makeCells(other.count_)),
      count_(other.count_),
      usedStart_(other.usedStart_),
      usedLength_(other.usedLength_),
      tailBlank_(other.tailBlank_),
      wrap_(other.wrap_),
      renderMode_(other.renderMode_),
      mayHoldWide_(other.mayHoldWide_),
      bidi_(other.bidi_),
      images_(other.images_),
      marks_(other.marks_),
      continuationGroup_(other.continuationGroup_),
      arena_(other.arena_),
      identity_(nextIdentity()) {
    std::uninitialized_copy_n(other.cells_.get(), count_, cells_.get());
}

void BufferLine::recycle(const Blank& blank) {
    const ColumnRange stale = blank.fill == tailBlank_
                                  ? ColumnRange{usedStart_, std::max(usedStart_, usedLength_)}
                                  : ColumnRange{0, count_};
    CellStores::current.fill(cells_.get() + stale.start, static_cast<std::size_t>(stale.end - stale.start),
                             blank.fill);
    tailBlank_ = blank.fill;
    usedStart_ = count_;
    usedLength_ = 0;
    mayHoldWide_ = false;
    wrap_ = blank.wrap;
    bidi_ = blank.bidi;
    renderMode_ = RenderLineMode::single;
    images_.clear();
    marks_.clear();
    continuationGroup_.reset();
    ++recycleGeneration_;
    noteContentChange();
}

CharData BufferLine::charData(std::int64_t column) const {
    return arena_->unpack(cells_[std::min(column, count_ - 1)]);
}

void BufferLine::setCharData(std::int64_t column, const CharData& data) {
    if (column >= count_) {
        platform::printLine("BufferLine: You passed an index out of range, adjusting to prevent crash, but "
                            "you should debug");
        column = count_ - 1;
    }
    *edit({column, column + 1}) = packed(*arena_, data);
}

bool BufferLine::hasContent(std::int64_t column) const {
    const PackedCell cell = cells_[column];
    return cell.kind() != PackedCell::Kind::scalar || cell.value() != 0 || cell.attribute() != 0;
}

bool BufferLine::hasAnyContent() const {
    for (std::int64_t column = 0; column < count_; ++column)
        if (hasContent(column)) return true;
    return false;
}

bool BufferLine::hasVisibleContent() const {
    for (std::int64_t column = 0; column < count_; ++column) {
        const PackedCell cell = cells_[column];
        const bool isPlainSpace =
            cell.kind() == PackedCell::Kind::scalar && cell.value() == ' ' && cell.attribute() == 0;
        if (!isPlainSpace && hasContent(column)) return true;
    }
    return false;
}

std::int64_t BufferLine::trimmedLength(std::int64_t cols) const {
    cols = std::min(cols, count_);
    // A tail blank never holds a character.
    for (std::int64_t column = std::min(cols, usedLength_) - 1; column >= usedStart_; --column)
        if (cells_[column].hasCharacter()) return std::min(cols, column + cells_[column].columns());
    return 0;
}

void BufferLine::fill(PackedCell cell, ColumnRange range) {
    std::fill_n(cell.isWide() ? edit(range) : editNarrow(range), range.end - range.start, cell);
}

void BufferLine::replaceCells(ColumnRange range, PackedCell fill) {
    range.end = std::min(range.end, count_);
    if (range.start < range.end)
        this->fill(fill, range);
    else
        noteContentChange();
}

void BufferLine::moveCells(std::int64_t from, std::int64_t to, std::int64_t count) {
    std::memmove(cells_.get() + to, cells_.get() + from,
                 static_cast<std::size_t>(count) * sizeof(PackedCell));
}

void BufferLine::insertCells(Shift shift, PackedCell fill) {
    const std::int64_t end = std::min(shift.rightMargin + 1, count_);
    if (shift.column >= end) return;
    const std::int64_t count = std::min(shift.count, end - shift.column);

    clearWidePair(shift.column);
    clearWidePair(end);
    clearWidePair(end - count);
    PackedCell* cells = edit({shift.column, end});
    moveCells(shift.column, shift.column + count, end - shift.column - count);
    std::fill_n(cells, count, fill);
    shiftSemanticMarks({shift.column, count, end - 1});
}

void BufferLine::deleteCells(Shift shift, PackedCell fill) {
    const std::int64_t end = std::min(shift.rightMargin + 1, count_);
    if (shift.column >= end) return;
    const std::int64_t count = std::min(shift.count, end - shift.column);

    clearWidePair(shift.column);
    clearWidePair(shift.column + count);
    clearWidePair(end);
    edit({shift.column, end});
    moveCells(shift.column + count, shift.column, end - shift.column - count);
    std::fill_n(cells_.get() + end - count, count, fill);
    shiftSemanticMarks({shift.column, -count, end - 1});
}

void BufferLine::blankWidePair(std::int64_t column) {
    const bool hasTail = column < count_ && cells_[column].isSpacerTail();
    PackedCell* lead = edit({column - 1, hasTail ? column + 1 : column});
    lead[0] = lead[0].withoutText();
    if (hasTail) lead[1] = lead[1].withoutText();
}

void BufferLine::resize(std::int64_t cols, PackedCell fill) {
    if (cols == count_) return;
    clearWidePair(cols);
    const std::int64_t kept = std::min(cols, count_);
    const bool keepsTail = cols < count_ || fill == tailBlank_;
    const bool isContentChange = cols > count_ ? fill.raw != 0
                                               : std::any_of(cells_.get() + cols, cells_.get() + count_,
                                                             [](PackedCell cell) { return cell.raw != 0; });
    Cells resized = makeCells(cols);
    std::uninitialized_copy_n(cells_.get(), kept, resized.get());
    std::uninitialized_fill_n(resized.get() + kept, cols - kept, fill);
    cells_ = std::move(resized);
    count_ = cols;

    usedStart_ = keepsTail ? std::min(usedStart_, cols) : 0;
    usedLength_ = keepsTail ? std::min(usedLength_, cols) : cols;
    if (usedStart_ >= usedLength_) {
        usedStart_ = cols;
        usedLength_ = 0;
    }
    isContentChange ? noteContentChange() : noteDecorationChange();

    std::vector<SemanticMark> marks = marks_;
    for (SemanticMark& mark : marks) mark.column = std::clamp<std::int64_t>(mark.column, 0, cols - 1);
    setMarks(std::move(marks));
}

void BufferLine::setCells(std::span<const PackedCell> text, std::int64_t cols) {
    if (cols != count_) cells_ = makeCells(cols);
    count_ = cols;
    const auto length = std::ssize(text);
    std::uninitialized_copy(text.begin(), text.end(), cells_.get());
    std::uninitialized_fill_n(cells_.get() + length, cols - length, PackedCell{});
    tailBlank_ = {};
    usedStart_ = length == 0 ? cols : 0;
    usedLength_ = length;
    mayHoldWide_ = true;
    noteContentChange();
}

void BufferLine::copyFrom(BufferLine& source, Copy copy) {
    if (copy.from < 0 || copy.to < 0) return;
    copy.count =
        std::max<std::int64_t>(0, std::min({copy.count, source.count_ - copy.from, count_ - copy.to}));
    if (copy.count == 0) return noteContentChange();
    const bool isWholeLine = copy.from == 0 && copy.to == 0 && copy.count == count_;

    PackedCell* to = edit({copy.to, copy.to + copy.count});
    const PackedCell* from = source.cells_.get() + copy.from;
    if (arena_ == source.arena_)
        std::memmove(to, from, static_cast<std::size_t>(copy.count) * sizeof(PackedCell));
    else
        std::transform(from, from + copy.count, to,
                       [&](PackedCell cell) { return arena_->adopt(cell, *source.arena_); });

    moveMarksFrom(source, copy);
    if (isWholeLine && &source != this) {
        setSemanticHardContinuationGroup(source.continuationGroup_);
        source.setSemanticHardContinuationGroup({});
    }
}

void BufferLine::moveMarksFrom(BufferLine& source, Copy copy) {
    if (marks_.empty() && source.marks_.empty()) return;
    const ColumnRange from{copy.from, copy.from + copy.count};
    const ColumnRange to{copy.to, copy.to + copy.count};

    // The mark where the active prompt began wins over another of its kind, and takes that beginning along.
    const auto start = owner_ && !source.marks_.empty() ? owner_->semantics.startMark() : std::nullopt;

    std::vector<SemanticMark> moved;
    std::vector<SemanticMark> left;
    for (const SemanticMark& mark : source.marks_)
        (from.contains(mark.column) ? moved : left).push_back(mark);
    if (&source != this) source.setMarks(left);

    std::vector<SemanticMark> marks = &source == this ? left : marks_;
    std::erase_if(marks, [&](const SemanticMark& mark) { return to.contains(mark.column); });
    if (moved.empty()) return setMarks(std::move(marks));

    const auto isStart = [&](const BufferLine& line, const SemanticMark& mark) {
        return start && start->line == line.identity_ && start->mark.kind == mark.kind &&
               start->mark.column == mark.column;
    };
    bool takesStart = false;
    for (const SemanticMark& mark : moved) {
        const auto same = std::ranges::find(marks, mark.kind, &SemanticMark::kind);
        if (same != marks.end()) {
            if (!isStart(source, mark) || isStart(*this, *same)) continue;
            marks.erase(same);
        }
        takesStart |= isStart(source, mark);
        marks.push_back({mark.kind, copy.to + mark.column - copy.from, mark.group});
    }
    setMarks(std::move(marks));
    if (takesStart && &source != this) owner_->semantics.moveStart(*this);
}

void BufferLine::copyFrom(const BufferLine& source) {
    if (&source == this) return;
    if (count_ != source.count_) {
        cells_ = makeCells(source.count_);
        count_ = source.count_;
    }
    const bool sharesArena = arena_ == source.arena_;
    const auto taken = [&](PackedCell cell) {
        return sharesArena ? cell : arena_->adopt(cell, *source.arena_);
    };
    std::transform(source.cells_.get(), source.cells_.get() + count_, cells_.get(), taken);
    tailBlank_ = taken(source.tailBlank_);
    usedStart_ = source.usedStart_;
    usedLength_ = source.usedLength_;
    mayHoldWide_ = source.mayHoldWide_;
    setWrapCause(source.wrap_);
    setMarks(source.marks_);
    setSemanticHardContinuationGroup(source.continuationGroup_);
    setBidiState(source.bidi_);
    noteContentChange();
}

void BufferLine::copySnapshot(const BufferLine& source, const std::shared_ptr<CellArena>& arena) {
    if (&source == this) return;
    CHECK(arena->isSnapshotCopy(*source.arena_));
    if (count_ != source.count_) {
        cells_ = makeCells(source.count_);
        count_ = source.count_;
    }
    std::uninitialized_copy_n(source.cells_.get(), count_, cells_.get());
    arena_ = arena;
    tailBlank_ = source.tailBlank_;
    usedStart_ = source.usedStart_;
    usedLength_ = source.usedLength_;
    mayHoldWide_ = source.mayHoldWide_;
    setWrapCause(source.wrap_);
    setBidiState(source.bidi_);
    setRenderMode(source.renderMode_);
    clearSemanticMarks();
    setSemanticHardContinuationGroup({});
    images_.clear();
    noteContentChange();
}

bool BufferLine::holdsRightToLeft() const {
    using Kind = PackedCell::Kind;
    constexpr std::uint32_t firstCharacter = 0x590;
    const std::span<const PackedCell> used =
        cells().subspan(static_cast<std::size_t>(std::min(usedStart_, count_)),
                        static_cast<std::size_t>(std::max<std::int64_t>(0, usedLength_ - usedStart_)));
    // Most text lies below, and is passed over in steps of several cells.
    std::uint32_t suspects = 0;
    for (const PackedCell cell : used) {
        const auto text = static_cast<std::uint32_t>(cell.raw & PackedCell::textMask);
        const std::uint32_t kind = text & 3;
        suspects |= static_cast<std::uint32_t>(kind == static_cast<std::uint32_t>(Kind::cluster)) |
                    (static_cast<std::uint32_t>(kind == static_cast<std::uint32_t>(Kind::scalar)) &
                     static_cast<std::uint32_t>(text >= firstCharacter << PackedCell::valueShift));
    }
    if (suspects == 0) return false;
    return std::ranges::any_of(used, [&](PackedCell cell) {
        if (cell.kind() != Kind::cluster) return platform::mayReadRightToLeft(arena_->leadingScalar(cell));
        return std::ranges::any_of(arena_->clusterScalars(cell), platform::mayReadRightToLeft);
    });
}

void BufferLine::moveImagesTo(BufferLine& other) {
    if (images_.empty() || &other == this) return;
    other.images_.insert(other.images_.end(), images_.begin(), images_.end());
    images_.clear();
    noteDecorationChange();
    other.noteDecorationChange();
}

void BufferLine::rebind(const std::shared_ptr<CellArena>& arena) {
    if (arena == arena_) return;
    for (PackedCell& cell : std::span(cells_.get(), static_cast<std::size_t>(count_)))
        cell = arena->adopt(cell, *arena_);
    tailBlank_ = arena->adopt(tailBlank_, *arena_);
    arena_ = arena;
    noteDecorationChange();
}

std::string BufferLine::translateToString(const TextOptions& options) const {
    std::int64_t end = std::min(options.endCol.value_or(count_), count_);
    if (options.trimRight) end = std::min(end, getTrimmedLength());
    const auto isHiddenTail = [&](std::int64_t column) {
        return options.skipNullCellsFollowingWide && column > 0 && cells_[column - 1].isWide() &&
               arena_->leadingScalar(cells_[column]) == 0;
    };
    std::string text;
    text.reserve(static_cast<std::size_t>(std::max<std::int64_t>(end - options.startCol, 0)));
    for (std::int64_t column = options.startCol; column < end; ++column) {
        if (isHiddenTail(column)) continue;
        const PackedCell cell = cells_[column];
        if (cell.kind() == PackedCell::Kind::scalar && cell.value() < 0x80) {
            text += static_cast<char>(cell.value()); // without a string for each cell: half the time
        } else {
            text += arena_->text(cell);
        }
    }
    return text;
}

void BufferLine::setMarks(std::vector<SemanticMark> marks) {
    std::ranges::stable_sort(marks, {}, &SemanticMark::column);
    if (marks == marks_) return;
    marks_ = std::move(marks);
    noteDecorationChange();
}

void BufferLine::addSemanticMark(const SemanticMark& mark) {
    std::vector<SemanticMark> marks = marks_;
    std::erase_if(marks, [&](const SemanticMark& other) { return other.kind == mark.kind; });
    marks.push_back(mark);
    setMarks(std::move(marks));
}

void BufferLine::clearSemanticMarks() {
    setMarks({});
}

void BufferLine::shiftSemanticMarks(Shift shift) {
    if (marks_.empty()) return;
    std::vector<SemanticMark> marks = marks_;
    for (SemanticMark& mark : marks)
        if (shift.column <= mark.column && mark.column <= shift.rightMargin)
            mark.column = std::clamp(mark.column + shift.count, shift.column, shift.rightMargin);
    setMarks(std::move(marks));
}

void BufferLine::clearPromptAndInputSemantics() {
    for (std::int64_t column = usedStart_; column < usedLength_; ++column) {
        const SemanticContent content = cells_[column].content();
        if (content == SemanticContent::none || content == SemanticContent::output) continue;
        cells_[column].raw &= ~(std::uint64_t{7} << PackedCell::contentShift);
        noteContentChange();
    }
}

} // namespace cobaltine
