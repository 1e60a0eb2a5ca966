#pragma once

#include "engine/model/BufferLine.h"

#include <cstdint>
#include <memory>
#include <string_view>

namespace cobaltine {

/// Makes lines for hosts that run a terminal of their own, and writes their cells.
///
/// Styles and characters with marks are kept in tables that only grow. When they are full, text loses its
/// colours and its marks: a host that sees `isNearCapacity` starts over with a new store and new lines. A
/// store and its lines belong to one thread.
class TerminalRowStore {
  public:
    /// A blank line of at least one cell.
    std::unique_ptr<BufferLine> makeLine(std::int64_t columns) const;

    struct Cell {
        std::string_view text = {}; ///< one character with its marks, in UTF-8; none for a blank
        int width = 1;              ///< 2 for a wide character, and 0 for the cell behind it
        Attribute attribute = {};
        bool isProtected = false;
    };
    /// False, and nothing done, for a line of another store, a column outside the line or an ill-formed text.
    bool setCell(BufferLine& line, std::int64_t column, const Cell& cell);

    struct LineState {
        bool isWrapped = false; ///< goes on with the text of the line above
        RenderLineMode renderMode = RenderLineMode::single;
        BidiPresentationState bidiState = {};
    };
    void setLineState(BufferLine& line, const LineState& state);
    /// Blanks all cells of a line of this store.
    void clear(BufferLine& line);

    bool owns(const BufferLine& line) const { return line.arena() == arena_; }
    const std::shared_ptr<CellArena>& arena() const { return arena_; }

    std::int64_t remainingStyleCapacity() const;
    std::int64_t remainingGraphemeCapacity() const;
    /// Nine tenths of either table are in use.
    bool isNearCapacity() const;

  private:
    const std::shared_ptr<CellArena> arena_ = std::make_shared<CellArena>();
};

} // namespace cobaltine
