#pragma once

#include "engine/model/BufferOwner.h"
#include "engine/model/CharSets.h"
#include "engine/model/CircularBufferLineList.h"
#include "engine/model/Position.h"
#include "engine/model/SemanticPrompts.h"
#include "engine/model/TabStops.h"
#include "engine/reports/MousePointerShape.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace cobaltine {

/// One screen of a terminal: its lines with the scrollback above them, and everything that is kept for each
/// screen apart, such as the cursor, the margins and the tab stops.
///
/// Rows are counted in three ways. A *screen row* counts from the top of the live screen, a *ring row* from
/// the oldest line kept (screen row + `yBase`). Both change when a full ring scrolls; a *lasting row* (ring
/// row + `linesTop`) does not. Clearing or cutting the scrollback changes all three.
class Buffer {
  public:
    struct Size {
        std::int64_t cols = 0;
        std::int64_t rows = 0;
        bool operator==(const Size&) const = default;
    };
    struct Options {
        /// Lines kept above the screen. Without a number, as on the alternate screen, there are none, and
        /// text is not laid out anew when the width changes.
        std::optional<std::int64_t> scrollback = {};
        BidiPresentationState bidiState = {};
        std::shared_ptr<CellArena> arena = {}; ///< the terminal's; a buffer alone makes its own
    };

    /// Has no lines before `fillViewportRows`.
    Buffer(Size size, Options options);
    explicit Buffer(Size size) : Buffer(size, Options{}) {}
    Buffer(const Buffer&) = delete;
    Buffer& operator=(const Buffer&) = delete;

    void setOwner(BufferOwner* owner) { owner_ = owner; }

    // Lines

    CircularBufferLineList& lines() { return lines_; }
    const CircularBufferLineList& lines() const { return lines_; }
    [[gnu::always_inline]] BufferLine& cursorLine() { return lines_[yBase_ + y_]; }
    /// The cursor line no longer fills the screen to its edge, as the line below it remembers.
    void loosenWrapBelowCursor();

    const std::shared_ptr<CellArena>& cellArena() const { return arena_; }
    /// Moves every line into another arena.
    void rebindCells(std::shared_ptr<CellArena> arena);

    std::unique_ptr<BufferLine> makeBlankLine(const BufferLine::Blank& blank) const;
    /// Gives an empty buffer its screen.
    void fillViewportRows();

    /// The cell at a row of the view, as far as the user has scrolled, or at a ring row; empty beyond the
    /// line.
    CharData getChar(Position at) const { return getCharAtBufferRelative({at.col, at.row + yDisp_}); }
    CharData getCharAtBufferRelative(Position at) const;

    /// The ring row of a line, sought outwards from where it may be.
    std::optional<std::int64_t> findRow(BufferLine::RenderIdentity line, std::int64_t near) const;

    std::int64_t linesWithImagesCount() const { return lines_.linesWithImagesCount(); }
    bool hasAnyImages() const { return linesWithImagesCount() > 0; }

    // Size

    std::int64_t cols() const { return cols_; }
    std::int64_t rows() const { return rows_; }
    /// The cursor stays on its text, and wrapped text is laid out anew. Margins and scroll region are reset.
    void resize(Size size);
    /// Between two resizes, no line of the scrollback gets another text.
    std::uint64_t resizeCount() const { return resizeCount_; }

    std::optional<std::int64_t> scrollback() const { return scrollback_; }
    bool hasScrollback() const { return scrollback_.has_value(); }
    void changeHistorySize(std::optional<std::int64_t> scrollback);
    void clearScrollback();

    void clearLines();
    /// As new, without lines. What a program set up as tab stops and modes stays.
    void clear();
    /// Forgets the saved cursor and the left and right margins.
    void softReset();

    // Where the screen and the view stand in the ring

    std::int64_t yBase() const { return yBase_; }
    void setYBase(std::int64_t row) { yBase_ = row; }
    /// The first row of the view; `yBase` unless the user has scrolled back.
    std::int64_t yDisp() const { return yDisp_; }
    void setYDisp(std::int64_t row) { yDisp_ = row; }
    /// How many lines have left the ring at its top by scrolling.
    std::int64_t linesTop() const { return linesTop_; }
    void setLinesTop(std::int64_t lines) { linesTop_ = lines; }
    bool isCursorInViewPort() const { return yBase_ + y_ < yDisp_ + rows_; }

    // Cursor

    std::int64_t x() const { return x_; }
    std::int64_t y() const { return y_; }
    /// Moving the cursor ends a pending wrap, so whoever restores one sets it last. Negative values change
    /// nothing.
    void setX(std::int64_t column) {
        if (column < 0) return;
        x_ = column;
        pending_ = Pending::nothing;
    }
    void setY(std::int64_t row) {
        if (row < 0) return;
        y_ = row;
        pending_ = Pending::nothing;
    }
    /// The last column has been printed on; the next character goes to the next line first.
    bool pendingWrap() const { return pending_ == Pending::wrap; }
    void setPendingWrap(bool pending) { pending_ = pending ? Pending::wrap : Pending::nothing; }

    // Shells and menus answer a new width by drawing anew what they wrote, and count the rows of before.
    // Until they do, all text is wrapped alike. Then each row that they go back to becomes one line again,
    // which begins where the row did, and text without room there is cut.

    /// The cursor has returned to the beginning of its row. Whether the program draws there or only goes on
    /// to the next line, shows in what follows.
    void noteReturn() {
        if (known_.starts.empty()) return;
        if (isOnKnownRow())
            pending_ = Pending::drawingAnew;
        else
            known_.starts.clear();
    }
    bool pendingDrawingAnew() const { return pending_ == Pending::drawingAnew; }
    /// False, and nothing done, when the width has not changed since the cursor's line did.
    bool moveUpToDrawAnew(std::int64_t rows);
    /// Line editors first go down to the end of what they wrote. False when there is no more of it.
    bool moveDownToDrawAnew();
    /// Whether anything is to be done before the next character.
    bool isPrintingPending() const { return pending_ != Pending::nothing; }

    struct SavedCursor {
        std::int64_t x = 0;
        std::int64_t y = 0;
        Attribute attribute = {};
        const CharSet* charset = nullptr;
        bool originMode = false;
        bool marginMode = false;
        bool characterProtection = false;
        bool pendingWrap = false;
    };
    SavedCursor savedCursor;

    // Scroll region and margins, all inclusive

    std::int64_t scrollTop() const { return scrollTop_; }
    void setScrollTop(std::int64_t row) { scrollTop_ = row; }
    std::int64_t scrollBottom() const { return scrollBottom_; }
    void setScrollBottom(std::int64_t row) { scrollBottom_ = row; }
    std::int64_t marginLeft() const { return marginLeft_; }
    void setMarginLeft(std::int64_t column) { marginLeft_ = column; }
    std::int64_t marginRight() const { return marginRight_; }
    void setMarginRight(std::int64_t column) { marginRight_ = column; }

    BidiPresentationState defaultBidiState; ///< of new lines

    // Tab stops

    TabStops tabStops;
    std::int64_t nextTabStop(bool withinMargins) const {
        return tabStops.next(x_, withinMargins ? marginRight_ : cols_ - 1);
    }
    std::int64_t previousTabStop() const { return tabStops.previous(x_); }

    SemanticPrompts semantics;
    std::vector<std::optional<MousePointerShape>> mousePointerShapes; ///< a stack; the last one is in force
    std::optional<MousePointerShape> pointerShape() const {
        return mousePointerShapes.empty() ? std::nullopt : mousePointerShapes.back();
    }

    // Modes of the terminal, here because printing reads them all the time

    bool insertMode = false;
    bool characterProtection = false; ///< new cells are protected from selective erase
    bool marginMode = false;          ///< the left and right margins are in force
    bool wraparound = false;

  private:
    std::int64_t getCorrectBufferLength(std::int64_t rows) const;

    // Resizing

    void changeWidth(std::int64_t newCols, std::int64_t historyLimit);
    void settleScreen(std::int64_t newRows);
    void trimToLength(std::int64_t length);
    void discardOldest(std::int64_t count);
    void discardNewest(std::int64_t count);
    void removeLines(std::int64_t first, std::int64_t end);
    void insertLine(std::int64_t row);
    void tellRowsMoved(std::span<const RowMove> moves);

    /// Which rows a program knows on the screen while it has not answered a change of the width.
    struct KnownRows {
        std::vector<Position> starts; ///< where they begin now, from the last row of the cursor's text up
        std::size_t cursor = 0;       ///< on which of them it is
        BufferLine::RenderIdentity line = 0;
        std::uint64_t generation = 0; ///< of that line, the cursor's
    };
    std::int64_t knownRowEnd() const;
    bool isOnKnownRow() const;
    void learnRows();
    void rememberCursorLine();
    void makeKnownRowOneLine(std::int64_t screenRow);
    void followKnownRows(std::span<const RowMove> moves);

    // What printing reads and writes comes first.
    std::int64_t x_ = 0;
    std::int64_t y_ = 0;
    std::int64_t yBase_ = 0;
    std::int64_t cols_ = 0;
    std::int64_t marginLeft_ = 0;
    std::int64_t marginRight_ = 0;
    std::int64_t scrollBottom_ = 0;
    enum class Pending : std::uint8_t { nothing, wrap, drawingAnew } pending_ = Pending::nothing;

    std::int64_t rows_ = 0;
    std::int64_t scrollTop_ = 0;
    std::int64_t yDisp_ = 0;
    std::int64_t linesTop_ = 0;
    std::uint64_t resizeCount_ = 0;
    std::optional<std::int64_t> scrollback_;
    std::shared_ptr<CellArena> arena_;
    BufferOwner* owner_ = nullptr;
    CircularBufferLineList lines_;
    KnownRows known_;
};

} // namespace cobaltine
