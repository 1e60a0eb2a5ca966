#pragma once

#include "engine/model/BufferLine.h"
#include "engine/model/CircularBufferLineList.h"
#include "engine/model/Position.h"
#include "platform/Regex.h"

#include <cstdint>
#include <string>
#include <vector>

namespace cobaltine {

class Terminal;

/// The text of a line as its program wrote it, without the breaks at the edge of the screen: a row of the
/// buffer and the rows that continue it. Places in the text are counted in UTF-16 code units, rows from the
/// line's first one.
struct SearchLine {
    /// Where a code unit stands.
    struct Cell {
        std::uint32_t column : 30;
        std::uint32_t isWide : 1;
        std::uint32_t beginsCharacter : 1; ///< at this very code unit
    };

    std::u16string text;
    std::vector<std::int64_t> rowStarts; ///< where the text of each row begins
    /// One for each code unit. Empty for plain text, which has one character of one code unit in each column.
    std::vector<Cell> cells;

    std::int64_t length() const { return static_cast<std::int64_t>(text.size()); }
    std::int64_t rowCount() const { return static_cast<std::int64_t>(rowStarts.size()); }
    bool isPlain() const { return cells.empty(); }
    std::u16string_view textOf(platform::TextRange piece) const {
        return std::u16string_view(text).substr(piece.start, piece.length());
    }
    std::size_t memorySize() const;
    /// Without text, but with the room for it.
    void clear();

    /// The end of the character that begins here, and the beginning of the one that ends here.
    std::int64_t characterEnd(std::int64_t start) const {
        std::int64_t end = start + 1;
        while (end < std::ssize(cells) && !cells[end].beginsCharacter) ++end;
        return end;
    }
    std::int64_t characterStart(std::int64_t end) const {
        std::int64_t start = end - 1;
        while (!isPlain() && !cells[start].beginsCharacter) --start;
        return start;
    }

    /// The first code unit at or after a column, or where the row ends.
    std::int64_t unitAt(Position position) const;

    /// The cells that a piece of the text covers, from the first one's left edge to the last one's right
    /// edge, in the last one's row. The piece must not be empty.
    struct Span {
        Position start;
        Position end;
    };
    Span cellsOf(platform::TextRange piece) const;

  private:
    std::int64_t rowOf(std::int64_t unit) const;
    ColumnRange columnsOf(std::int64_t unit, std::int64_t row) const;
};

/// Whether a row goes on with the text of the row above. The oldest row never does: what it continued is
/// gone.
bool continuesLine(const Buffer& buffer, std::int64_t row);
/// The first row of the line that a row belongs to.
std::int64_t firstRowOfLine(const Buffer& buffer, std::int64_t row);

/// Reads the line that begins at the first row, followed at most to the last one. A text beyond 32 Mi code
/// units is cut.
void readLine(const Terminal& terminal, RowRange rows, SearchLine& line);

} // namespace cobaltine
