/*
 * Joins the wrapped rows of a terminal into one UTF-16 text and maps its units back to cells.
 * readLine feeds rows to a LineReader, which starts with a cheap form: while each cell needs one
 * unit and one column, rowStarts alone gives the columns. The first row that needs more makes it
 * describe all units in cells, which from then on runs parallel to text. unitAt goes from a
 * position to a unit and cellsOf from a piece of text to cells, both with rows counted from the
 * line's first.
 */
#include "engine/selection/SearchLine.h"

#include "engine/model/GraphemeBreaker.h"
#include "engine/terminal/Terminal.h"
#include "platform/LargePages.h"

#include <algorithm>

namespace cobaltine {

namespace {

constexpr std::size_t maximumLength = 32 << 20;

using Cells = std::span<const PackedCell>;

/// Appends one code unit for each cell, if that is all that any of them needs: nearly all text of most
/// languages.
bool appendPlainText(std::u16string& text, Cells cells) {
    constexpr std::uint64_t oneUnit = std::uint64_t{0xFFFF} << PackedCell::valueShift;
    // The bits of text and width that a plain cell leaves at zero.
    constexpr std::uint64_t anythingElse = (PackedCell::textMask | PackedCell::widthMask) & ~oneUnit;
    const std::size_t start = text.size();
    text.resize(start + cells.size());
    char16_t* to = text.data() + start;
    // Collects the bits of all cells and tests them once after the loop. If one cell wasn't plain,
    // the text is cut back to where it was and the row is read again the slow way.
    std::uint64_t seen = 0;
    for (const PackedCell cell : cells) {
        // An empty cell becomes a space, so that units and columns stay in step.
        const auto unit = static_cast<char16_t>(cell.raw >> PackedCell::valueShift);
        *to++ = unit == 0 ? u' ' : unit;
        seen |= cell.raw;
    }
    if ((seen & anythingElse) == 0) return true;
    text.resize(start);
    return false;
}

/// Takes the memory for a long line at once.
template <typename Units>
void reserve(Units& units, std::size_t length) {
    if (length <= units.capacity()) return;
    units.reserve(length);
    platform::preferLargePages(units.data(), units.capacity() * sizeof units[0]);
}

/// Adds rows to a line.
class LineReader {
  public:
    LineReader(const CellArena& arena, SearchLine& line) : arena_(arena), line_(line) {}

    void append(Cells cells) {
        line_.rowStarts.push_back(line_.length());
        const bool isPlainRow = appendPlainText(line_.text, cells);
        if (isPlainRow && line_.isPlain()) return;
        // Earlier rows have no entries yet, and cells needs one for each unit of text.
        if (line_.isPlain()) describePlainRows();
        if (isPlainRow)
            describePlainRow(line_.rowStarts.back(), line_.length());
        else
            appendAnyText(cells);
    }

  private:
    /// The rows so far have been plain, but the line is not.
    void describePlainRows() {
        reserve(line_.cells, line_.text.capacity());
        // The last entry of rowStarts belongs to the row being added, so it serves as an end here
        // and isn't described itself.
        for (std::size_t row = 0; row + 1 < line_.rowStarts.size(); ++row)
            describePlainRow(line_.rowStarts[row], line_.rowStarts[row + 1]);
    }
    void describePlainRow(std::int64_t start, std::int64_t end) {
        for (std::int64_t unit = start; unit < end; ++unit)
            line_.cells.push_back({static_cast<std::uint32_t>(unit - start), false, true});
    }

    void appendAnyText(Cells cells) {
        // A wide character takes two columns but is read once, from its first cell.
        for (std::size_t column = 0; column < cells.size(); column += cells[column].isWide() ? 2 : 1) {
            const PackedCell cell = cells[column];
            const auto place = static_cast<std::uint32_t>(column);
            if (cell.kind() != PackedCell::Kind::cluster) {
                append(arena_.leadingScalar(cell), {place, cell.isWide(), true});
                continue;
            }
            // A cluster's scalars share one column; the breaker tells which of them begin a
            // character.
            GraphemeBreaker breaker;
            for (const char32_t scalar : arena_.scalars(cell))
                append(scalar, {place, cell.isWide(), breaker.breaksBefore(scalar)});
        }
    }
    void append(char32_t scalar, SearchLine::Cell cell) {
        // Keeps the text valid UTF-16, without zeros or lone surrogates.
        if (scalar == 0 || !isUnicodeScalar(scalar)) scalar = U' ';
        line_.cells.push_back(cell);
        if (scalar < 0x10000) {
            line_.text += static_cast<char16_t>(scalar);
            return;
        }
        // A surrogate pair: U+1F600 gives 0xD83D and 0xDE00. The second unit gets the same column,
        // but begins no character.
        line_.text += static_cast<char16_t>(0xD7C0 + (scalar >> 10));
        line_.text += static_cast<char16_t>(0xDC00 + (scalar & 0x3FF));
        cell.beginsCharacter = false;
        line_.cells.push_back(cell);
    }

    const CellArena& arena_;
    SearchLine& line_;
};

/// The cells with the text of a row that the next one continues. A wide character that found no room in the
/// last column left it empty.
Cells fullRow(Cells cells, const BufferLine& next) {
    const bool leftColumn = !cells.empty() && !cells.back().hasCharacter() && !cells.back().isSpacerTail() &&
                            next.count() > 0 && next[0].isWide();
    return leftColumn ? cells.first(cells.size() - 1) : cells;
}

} // namespace

// Rows outside the buffer give false, so callers may ask about the row after the last one.
bool continuesLine(const Buffer& buffer, std::int64_t row) {
    return row > 0 && row < buffer.lines().count() && buffer.lines()[row].isWrapped();
}

std::int64_t firstRowOfLine(const Buffer& buffer, std::int64_t row) {
    while (continuesLine(buffer, row)) --row;
    return row;
}

void readLine(const Terminal& terminal, RowRange rows, SearchLine& line) {
    const Buffer& buffer = terminal.buffer();
    const auto cols = static_cast<std::size_t>(terminal.cols());
    line.clear();
    LineReader reader(*buffer.cellArena(), line);
    std::int64_t lastRow = rows.first;
    while (lastRow < rows.last && continuesLine(buffer, lastRow + 1)) ++lastRow;
    // One row more than the limit, since the last row is added whole before the loop stops.
    reserve(line.text,
            std::min(maximumLength + cols, static_cast<std::size_t>(lastRow - rows.first + 1) * cols));

    for (std::int64_t row = rows.first; row <= lastRow && line.text.size() < maximumLength; ++row) {
        const BufferLine& from = buffer.lines()[row];
        const Cells cells =
            from.cells().first(std::min(from.cells().size(), cols)); // the rest is out of sight
        // A row that goes on below keeps its blanks, which stand between its text and the next
        // row's; the last row loses what trails.
        if (continuesLine(buffer, row + 1))
            reader.append(fullRow(cells, buffer.lines()[row + 1]));
        else
            reader.append(cells.first(static_cast<std::size_t>(from.trimmedLength(std::ssize(cells)))));
    }
    if (line.text.size() <= maximumLength) return;
    line.text.resize(maximumLength);
    // Both are cut alike, or units would no longer have their cells.
    if (!line.isPlain()) line.cells.resize(maximumLength);
}

std::size_t SearchLine::memorySize() const {
    return sizeof *this + text.capacity() * sizeof text[0] + rowStarts.capacity() * sizeof rowStarts[0] +
           cells.capacity() * sizeof cells[0];
}

void SearchLine::clear() {
    text.clear();
    rowStarts.clear();
    cells.clear();
}

std::int64_t SearchLine::unitAt(Position position) const {
    if (position.row >= rowCount()) return length();
    const std::int64_t start = rowStarts[position.row];
    const std::int64_t end = position.row + 1 < rowCount() ? rowStarts[position.row + 1] : length();
    // A column behind the row's text means the end of that row.
    if (isPlain()) return std::min(start + position.col, end);
    // Columns rise within a row, so a binary search finds the first unit that isn't left of the
    // position. Column 5 in a wide character on 4 and 5 leads to the character after it.
    const auto first = std::partition_point(cells.begin() + start, cells.begin() + end,
                                            [&](Cell cell) { return cell.column < position.col; });
    return first - cells.begin();
}

// The piece must not be empty. Looking at its last unit, not the one behind, keeps a match that
// ends at the screen's edge in its own row.
SearchLine::Span SearchLine::cellsOf(platform::TextRange piece) const {
    const std::int64_t firstRow = rowOf(piece.start);
    const std::int64_t lastRow = rowOf(piece.end - 1);
    return {.start = {columnsOf(piece.start, firstRow).start, firstRow},
            .end = {columnsOf(piece.end - 1, lastRow).end, lastRow}};
}

std::int64_t SearchLine::rowOf(std::int64_t unit) const {
    // The last row that starts at or before the unit: with starts 0, 80 and 160, unit 80 is in row
    // 1.
    return std::ranges::upper_bound(rowStarts, unit) - rowStarts.begin() - 1;
}

ColumnRange SearchLine::columnsOf(std::int64_t unit, std::int64_t row) const {
    // In a plain row that starts at 80, unit 83 is column 3, with 4 as its end.
    if (isPlain()) return {unit - rowStarts[row], unit - rowStarts[row] + 1};
    const Cell cell = cells[unit];
    return {cell.column, cell.column + (cell.isWide ? 2 : 1)};
}

} // namespace cobaltine
