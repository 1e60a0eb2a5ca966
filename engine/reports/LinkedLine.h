#pragma once

#include "engine/reports/LinkLookup.h"
#include "platform/Regex.h"

namespace cobaltine {

/// A line of text over all the rows that it fills, with what looks like a link in it.
///
/// To search a long line takes a while. So it is kept, with what its rows looked like.
class LinkedLine {
  public:
    /// From `first` up to, not including, `end`.
    struct Rows {
        std::int64_t first = 0;
        std::int64_t end = 0;
        // The line goes on, but no link reaches from there to the row that was asked about.
        bool isCutAbove = false;
        bool isCutBelow = false;
    };
    static Rows rowsAround(std::int64_t row, const Buffer& buffer);

    LinkedLine(Rows rows, const Buffer& buffer);
    bool isUnchanged(Rows rows, const Buffer& buffer) const;

    /// At the first cell of a character. The rows are where the line stands now.
    std::optional<LinkMatch> linkAt(Position at, Rows rows) const;

  private:
    struct RowState {
        BufferLine::RenderIdentity line = 0;
        std::uint64_t generation = 0;
        bool operator==(const RowState&) const = default;
    };
    /// The cell that a unit of the text stands in.
    struct Cell {
        std::int32_t row = 0; ///< of the line
        std::int32_t column = 0;
        std::int32_t width = 1;
    };

    static RowState stateOf(const BufferLine& line) { return {line.renderIdentity(), line.generation()}; }
    void findLinks();

    std::int64_t columns_ = 0;
    std::vector<RowState> rows_;
    std::u16string text_;
    std::vector<Cell> cells_;          ///< one for each unit of the text
    std::vector<std::int64_t> pieces_; ///< where the text of a prompt, of input and of output begins
    std::vector<platform::TextRange> links_;
};

} // namespace cobaltine
