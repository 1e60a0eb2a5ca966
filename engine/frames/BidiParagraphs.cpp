/*
 * Puts the cells of wrapped lines into the order in which bidirectional text is shown.
 * `findBidiParagraph` finds the rows that belong together, and `copy` takes their cells out of the
 * source and returns a number for them. `read` makes that paragraph the current one and settles
 * its direction, after which `layout` can be asked for each of its rows. Text, direction and
 * joining letters are judged over the whole paragraph, while the order is worked out line by line.
 */
#include "engine/frames/BidiParagraphs.h"

#include "engine/frames/ArabicShaping.h"
#include "engine/frames/BidiMirroring.h"
#include "platform/Characters.h"

#include <algorithm>

namespace cobaltine {

namespace {

/// Characters of double width leave room for half of the columns.
std::int64_t shownColumns(const BufferLine& line, std::int64_t cols) {
    // Every mode but the single one halves the count: 80 columns show 40.
    return line.renderMode() == RenderLineMode::single ? cols : cols / 2;
}

/// Cells in the order in which they are shown, with the way from one order to the other.
class LayoutBuilder {
  public:
    LayoutBuilder(std::int64_t cols, BidiDirection direction) : cols_(cols) {
        layout_.baseDirection = direction;
        layout_.visualCells.reserve(static_cast<std::size_t>(cols));
        layout_.logicalToVisualCol.resize(static_cast<std::size_t>(cols));
        layout_.visualToLogicalCol.resize(static_cast<std::size_t>(cols));
    }

    // Puts a cell at the next free place from the left. A cell of width 2 from column 3 that lands
    // at 6 maps 3 to 6 and 4 to 7, and both 6 and 7 back to 3, so that either half leads to the
    // character's first column.
    void add(std::int64_t column, std::int64_t width, std::u32string display = {}) {
        layout_.visualCells.push_back({.logicalCol = column, .width = width, .display = std::move(display)});
        for (std::int64_t i = 0; i < width; ++i) {
            // A wide cell in the last column has its second half outside the line; the maps have
            // no entry for that.
            if (column + i < cols_)
                layout_.logicalToVisualCol[static_cast<std::size_t>(column + i)] = visualColumn_ + i;
            if (visualColumn_ + i < cols_)
                layout_.visualToLogicalCol[static_cast<std::size_t>(visualColumn_ + i)] = column;
        }
        visualColumn_ += width;
    }
    /// The columns behind the text, as text of the direction would leave them.
    void addUnused(std::int64_t usedCols) {
        const bool isReversed = layout_.baseDirection == BidiDirection::rightToLeft;
        // From right to left the columns count down from the far edge: with 80 columns and 10
        // used, place 0 shows column 79 and place 69 shows column 10.
        for (std::int64_t i = usedCols; i < cols_; ++i) add(isReversed ? cols_ - 1 - (i - usedCols) : i, 1);
    }

    std::shared_ptr<const BidiRowLayout> finish() {
        // Moves the layout out, so the builder is spent after this.
        return std::make_shared<const BidiRowLayout>(std::move(layout_));
    }

  private:
    std::int64_t cols_;
    std::int64_t visualColumn_ = 0;
    BidiRowLayout layout_;
};

} // namespace

BidiParagraphRows findBidiParagraph(const SnapshotSource& source, std::int64_t row) {
    BidiParagraphRows found{.rows = {row, row}};
    RowRange& rows = found.rows;
    // Sets the mark and tests it at once. The search stops one row past the limit, so a huge
    // paragraph costs no more than that; the rows found are then only a part of it.
    const auto isTooLong = [&] { return found.isTooLong = rows.count() > source.maximumBidiParagraphRows; };
    while (source.lines.isContinued(rows.first)) {
        --rows.first;
        if (isTooLong()) return found;
    }
    // Asks about the row after the last one, because the mark stands on the row that continues,
    // not on the one it continues.
    while (source.lines.isContinued(rows.last + 1)) {
        ++rows.last;
        if (isTooLong()) return found;
    }
    return found;
}

void BidiParagraphs::clear() {
    paragraphs_.clear();
    lines_.clear();
    cells_.clear();
}

// The result is the number to give to `read`; it holds until `clear`. The first row's state counts
// for the whole paragraph.
std::size_t BidiParagraphs::copy(const SnapshotSource& source, RowRange rows) {
    Paragraph paragraph{
        .rows = rows, .firstLine = lines_.size(), .state = source.lines[rows.first].bidiState()};
    for (std::int64_t row = rows.first; row <= rows.last; ++row) {
        const BufferLine& line = source.lines[row];
        const std::int64_t cols = shownColumns(line, source.cols);
        // Blanks at the end are left out here; `addUnused` puts their columns back into the
        // layout.
        const auto used = line.cells().first(static_cast<std::size_t>(line.trimmedLength(cols)));
        // Positions instead of pointers, since `cells_` may move as it grows.
        lines_.push_back({.firstCell = cells_.size(), .endCell = cells_.size() + used.size(), .cols = cols});
        cells_.insert(cells_.end(), used.begin(), used.end());
        // One such line is enough for the whole paragraph to need ordering.
        paragraph.holdsRightToLeft = paragraph.holdsRightToLeft || line.mayReadRightToLeft();
    }
    paragraphs_.push_back(paragraph);
    return paragraphs_.size() - 1;
}

// Replaces the paragraph read before. The arena is kept by address, so it has to outlive the calls
// to `layout`.
void BidiParagraphs::read(std::size_t paragraph, const CellArena& arena) {
    current_ = paragraphs_[paragraph];
    arena_ = &arena;
    characters_.clear();
    scalars_.clear();
    const std::size_t end = current_.firstLine + static_cast<std::size_t>(current_.rows.count());
    for (std::size_t number = current_.firstLine; number < end; ++number) {
        Line& line = lines_[number];
        line.firstCharacter = characters_.size();
        for (std::size_t i = line.firstCell; i < line.endCell;) {
            const PackedCell cell = cells_[i];
            const std::int64_t width = cell.isWide() ? 2 : 1;
            const char32_t scalar = arena.leadingScalar(cell);
            characters_.push_back(
                {.cell = cell, .column = static_cast<std::int64_t>(i - line.firstCell), .width = width});
            // Exactly one scalar for each character, a space where there is none or an invalid
            // one. `characters_` and `scalars_` thus share their positions, on which all later
            // steps rely.
            scalars_ += scalar == 0 || !isUnicodeScalar(scalar) ? U' ' : scalar;
            // Skips the second cell of a wide character.
            i += static_cast<std::size_t>(width);
        }
        line.endCharacter = characters_.size();
    }
    // The program has ordered this text itself; `layout` uses neither `direction_` nor `order_`
    // for it.
    if (current_.state.supportMode == BidiSupportMode::explicitOrder) return;
    direction_ = findDirection();
    order_.setParagraph(scalars_, direction_ == BidiDirection::rightToLeft
                                      ? platform::ReadingDirection::rightToLeft
                                      : platform::ReadingDirection::leftToRight);
}

/// That of the first letter, if the terminal asks for it and there is one.
BidiDirection BidiParagraphs::findDirection() const {
    if (!current_.state.autodetectDirection) return current_.state.fallbackDirection;
    for (std::size_t i = 0; i < characters_.size(); ++i) {
        const std::u32string_view cluster = arena_->clusterScalars(characters_[i].cell);
        // An empty cluster means that the cell's single scalar is all there is.
        for (const char32_t scalar : cluster.empty() ? std::u32string_view(scalars_).substr(i, 1) : cluster)
            if (const auto direction = platform::strongDirection(scalar))
                return *direction == platform::ReadingDirection::rightToLeft ? BidiDirection::rightToLeft
                                                                             : BidiDirection::leftToRight;
    }
    return current_.state.fallbackDirection;
}

// Null means that the row is drawn in its logical order. The row must belong to the paragraph last
// given to `read`.
std::shared_ptr<const BidiRowLayout> BidiParagraphs::layout(std::int64_t row) {
    const Line& line = lines_[current_.firstLine + static_cast<std::size_t>(row - current_.rows.first)];
    if (current_.state.supportMode == BidiSupportMode::explicitOrder) return reversedLayout(line);
    // Both conditions are needed: even a paragraph without such letters is moved to the right edge
    // when its direction is right to left.
    if (!current_.holdsRightToLeft && direction_ == BidiDirection::leftToRight) return nullptr;

    LayoutBuilder builder(line.cols, direction_);
    const std::int64_t usedCols = usedColumns(line);
    // Cells are added from the left, so the unused columns come first here and push the text to
    // the right edge; the other direction has them last.
    if (direction_ == BidiDirection::rightToLeft) builder.addUnused(usedCols);
    const std::vector<std::optional<std::u32string>> shaped = shapedText(line);
    for (const auto& [index, isRightToLeft] :
         order_.line(line.firstCharacter, line.endCharacter - line.firstCharacter)) {
        // The order counts from the start of the line, the characters from the start of the
        // paragraph.
        const std::size_t at = line.firstCharacter + index;
        std::optional<std::u32string> display;
        if (!shaped.empty()) display = shaped[index];
        // A joined form takes precedence over a mirrored one. Where there is neither, the display
        // text stays empty.
        if (!display && isRightToLeft) display = mirroredText(text(at), current_.state.boxMirroring);
        builder.add(characters_[at].column, characters_[at].width, std::move(display).value_or(U""));
    }
    if (direction_ == BidiDirection::leftToRight) builder.addUnused(usedCols);
    return builder.finish();
}

/// The program has put the text in order for a window that it fills from the right.
std::shared_ptr<const BidiRowLayout> BidiParagraphs::reversedLayout(const Line& line) const {
    if (current_.state.fallbackDirection == BidiDirection::leftToRight) return nullptr;
    LayoutBuilder builder(line.cols, BidiDirection::rightToLeft);
    builder.addUnused(usedColumns(line));
    // The step down is part of the test, so the unsigned position can't run below zero, even for
    // an empty line.
    for (std::size_t at = line.endCharacter; at-- > line.firstCharacter;)
        builder.add(characters_[at].column, characters_[at].width,
                    mirroredText(text(at), current_.state.boxMirroring).value_or(U""));
    return builder.finish();
}

std::int64_t BidiParagraphs::usedColumns(const Line& line) const {
    if (line.firstCharacter == line.endCharacter) return 0;
    const Character& last = characters_[line.endCharacter - 1];
    // A wide character in the last of 80 columns would give 79 + 2 = 81, hence the limit.
    return std::min(last.column + last.width, line.cols);
}

std::u32string BidiParagraphs::text(std::size_t character) const {
    const std::u32string_view cluster = arena_->clusterScalars(characters_[character].cell);
    return cluster.empty() ? std::u32string(1, scalars_[character]) : std::u32string(cluster);
}

/// Letters in the forms that join them to their neighbours, which may stand on other lines; nothing for a
/// line without such letters.
std::vector<std::optional<std::u32string>> BidiParagraphs::shapedText(const Line& line) const {
    const auto isArabic = [](char32_t scalar) { return scalar >= 0x620 && scalar < 0x700; };
    const auto onLine =
        std::u32string_view(scalars_).substr(line.firstCharacter, line.endCharacter - line.firstCharacter);
    if (std::ranges::none_of(onLine, isArabic)) return {};

    // Up to the next character on each side that is more than a mark.
    std::size_t start = line.firstCharacter;
    // Steps back before it tests, so the character that ends the search is included: for a line
    // from 10 with a mark at 9 and a letter at 8, `start` becomes 8.
    while (start > 0 && platform::isMarkOrFormat(scalars_[--start])) {
    }
    std::size_t end = line.endCharacter;
    // Steps on after the test, so `end` is one past the character that ended the search.
    while (end < scalars_.size() && platform::isMarkOrFormat(scalars_[end++])) {
    }

    std::vector<TerminalBidi::Cell> cells;
    cells.reserve(end - start);
    for (std::size_t at = start; at < end; ++at) cells.push_back({.text = text(at)});
    std::vector<std::optional<std::u32string>> shaped = shapeArabicCells(cells);
    // Drops what was added in front, so that 0 is again the line's first character. What was added
    // behind may stay, since `layout` asks for no position beyond the line.
    shaped.erase(shaped.begin(), shaped.begin() + static_cast<std::ptrdiff_t>(line.firstCharacter - start));
    return shaped;
}

} // namespace cobaltine
