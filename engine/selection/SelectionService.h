#pragma once

#include "engine/model/CircularBufferLineList.h"
#include "engine/model/Position.h"
#include "engine/selection/SelectedContentSnapshot.h"
#include "engine/terminal/SelectionRegistry.h"

#include <cstdint>
#include <optional>
#include <string>

namespace cobaltine {

class Terminal;

/// What a press on a cell selects. The numbers are part of the interface for hosts.
enum class HostSelectionMode : std::uint32_t { character = 0, word = 1, row = 2, extend = 3 };

/// The text that the user has selected on a terminal.
///
/// A selection runs between two cell edges, in the order in which the user chose them. Positions are columns
/// and rows of the terminal's current buffer, counted from the oldest line kept. Whoever calls anything here
/// holds the terminal's lock; only making and destroying a selection takes it where the thread has not. The
/// terminal outlives the selection.
class SelectionService final : public RegisteredSelection {
  public:
    /// The steps in which a selection is extended.
    enum class SelectionMode : std::uint8_t { character, word, row };

    struct Options {
        /// Endpoints may stand behind the last column. Otherwise the pointer cannot get there, so a selection
        /// that it drags to the last column includes that cell.
        bool exclusiveEnd = false;
    };

    SelectionService(Terminal& terminal, Options options);
    explicit SelectionService(Terminal& terminal) : SelectionService(terminal, Options{}) {}
    ~SelectionService();
    SelectionService(const SelectionService&) = delete;
    SelectionService& operator=(const SelectionService&) = delete;

    Terminal& terminal() const { return terminal_; }

    // What is selected. An inactive selection keeps its endpoints, but means nothing.

    bool isActive() const override { return active_; }
    Position start() const { return start_; }
    Position end() const { return end_; }
    bool hasSelectionRange() const { return start_ != end_; }
    bool isMultiLine() const { return start_.row != end_.row; }
    /// A rectangle instead of running text.
    bool isBlock() const { return isBlock_; }
    /// The later endpoint is a cell edge also on the last column, as it is after a word or a match, which
    /// know where they end.
    bool isEndExact() const { return exclusiveEnd_ || isEndExact_; }
    SelectionMode selectionMode() const { return mode_; }
    /// Grows with every change of what is selected.
    std::uint64_t revision() const { return revision_; }

    /// From the row of one endpoint to that of the other.
    RowRange selectedRows() const;
    bool liesInBuffer() const;
    /// The selected columns of a row whose line has so many cells.
    std::optional<ColumnRange> selectedColumns(std::int64_t row, std::int64_t lineLength) const;

    // Selecting anew

    void startSelection(Position at);
    /// Begins at the start of the last selection.
    void startSelection() { startSelection(start_); }
    /// Begins elsewhere, and will be extended in the same steps as before.
    void setSoftStart(Position at);
    void startBlockSelection(Position at);
    /// Both are brought into the buffer.
    void setSelection(Position start, Position end);
    /// From a cell up to an exact end, which may be the edge behind the last column. For a match.
    void selectExactly(Position start, Position end);
    void selectAll();
    /// Rows are selected with all the rows that their text is wrapped over.
    void select(std::int64_t row) { selectRows(row, row); }
    void selectRows(std::int64_t from, std::int64_t to);
    /// The URL, path, quoted text, word, gap or bracketed text at a position, in this order.
    void selectWordOrExpression(Position at);
    /// Does nothing to an inactive selection.
    void selectNone();

    // Extending

    /// To where the user clicked with Shift.
    void shiftExtend(Position to);
    void dragExtend(Position to);
    /// Between the pivot and a position; nothing without a pivot.
    void pivotExtend(Position to);
    std::optional<Position> pivot;

    // Its text

    /// What the endpoints enclose, also when the selection is inactive.
    std::string getSelectedText() const;
    struct Word {
        std::string text;
        Position start;
    };
    /// The word around a position, to look it up; the selection stays as it is.
    std::optional<Word> wordText(Position at) const;

    /// Runs what may change the terminal, and gives the selection up unless its text stayed as it was.
    template <typename Body>
    void keepWhileUnchanged(Body&& body) {
        std::optional<SelectedContentSnapshot> before;
        if (active_ && liesInBuffer()) before.emplace(*this);
        body();
        if (before && active_ && !before->isUnchanged(*this)) selectNone();
    }

    /// Shows the selection again. The terminal's host hears of it in any case.
    void activate();
    /// Switching off forgets the pivot, also when the selection was inactive.
    void setActive(bool active);

    /// One step of a selection that a host drives. The position must lie in the buffer.
    void applyHostSelection(Position at, bool isPress, HostSelectionMode mode);

    // What the terminal tells

    void adjustForRegionScroll(std::int64_t top, std::int64_t bottom, std::int64_t delta) override;
    void invalidateForColumnRestrictedScroll(const CellArea& area) override;
    void rowsMoved(const Buffer& buffer, std::span<const RowMove> moves) override;

    std::string debugDescription() const;

  private:
    struct Span {
        Position start;
        Position end;
    };
    enum class End : std::uint8_t { pointed, exact };
    enum class Direction : std::uint8_t { backward, forward };

    std::int64_t lastEdge() const;
    Position clampPosition(Position position) const;
    void setRange(Span range, End end);
    void setBlock(bool isBlock);
    void resetExtension(SelectionMode mode);
    void setRowSpan(std::int64_t from, std::int64_t to);
    RowRange logicalLineBounds(std::int64_t row) const;
    void extendTo(Position from, Position to);
    End pointedEnd() const;
    Position snapToWord(Position to, Position from) const;
    std::optional<Span> findExpression(Position at) const;
    Span findWord(Position at) const;
    /// Where the word or the gap at a position ends.
    Position wordBoundary(Position from, Direction direction) const;
    Span cellSpan(Position at) const;
    void takeInWideCells();
    std::string blockSelectedText() const;
    template <typename RowAfter>
    void follow(RowAfter rowAfter);
    void tellHost();

    Terminal& terminal_;
    const bool exclusiveEnd_;

    bool active_ = false;
    Position start_;
    Position end_;
    bool isEndExact_ = false;
    bool isBlock_ = false;
    std::uint64_t revision_ = 0;

    SelectionMode mode_ = SelectionMode::character;
    std::optional<Span> wordAnchor_;        ///< what the double click took
    std::optional<std::int64_t> rowAnchor_; ///< the row that was selected first
};

} // namespace cobaltine
