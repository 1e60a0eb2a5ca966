#pragma once

#include "engine/frames/BidiRowLayout.h"
#include "engine/frames/SnapshotRenderContext.h"
#include "engine/frames/SnapshotStyle.h"
#include "engine/graphics/KittyGraphicsRenderSnapshot.h"
#include "engine/graphics/TerminalImage.h"
#include "engine/model/BufferLine.h"
#include "engine/model/Color.h"
#include "engine/terminal/CursorStyle.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace cobaltine {

/// Where the caret stands. Absolute rows count from the oldest line kept, screen rows from the top of the
/// view.
struct SnapshotCursor {
    std::int64_t absoluteRow = 0;
    std::int64_t screenRow = 0;
    std::int64_t logicalCol = 0;
    std::int64_t visualCol = 0;
    std::int64_t columnWidth = 1;
    RenderLineMode renderMode = RenderLineMode::single;
    bool hidden = false;
    bool isWrapPending = false; ///< the next character begins a new row

    bool operator==(const SnapshotCursor&) const = default;
};

/// What one terminal shows, as a copy of its own that painters read without the terminal's lock.
///
/// A `SnapshotUpdate` brings it up to date in place, frame after frame, and only where lines changed. It
/// stays as it is while the render-state lock of its owner is held.
class TerminalSnapshot {
  public:
    /// A row of the view. Its cells belong to the snapshot.
    struct Row {
        /// A blank line as long as the source.
        Row(const BufferLine& source, const std::shared_ptr<CellArena>& arena)
            : line(source.count(), arena, BufferLine::Blank{}) {}

        /// The characters to draw for a column, never empty; a blank is a space. The last cell answers for
        /// columns beyond the end.
        std::u32string text(std::int64_t column) const;

        BufferLine line;
        std::optional<BufferLine::RenderIdentity> sourceIdentity; ///< of the line copied last
        std::uint64_t sourceGeneration = 0;
        std::uint64_t bidiParagraphRevision = 0;         ///< 0 without right-to-left text
        std::shared_ptr<const BidiRowLayout> bidiLayout; ///< none for a row that is shown as it is stored
        std::vector<TerminalImage> images;
        bool hasBlinkingText = false;
        /// Grows whenever anything that is drawn from the row may have changed. No two contents of a row of
        /// the view ever have the same one.
        std::uint64_t revision = 0;
    };

    /// From the top of the view; may be fewer than its height.
    std::vector<std::unique_ptr<Row>> rows;
    /// None for a row that isn't in view. Counted from the oldest line kept.
    const Row* row(std::int64_t absoluteRow) const {
        const std::int64_t index = absoluteRow - firstRow;
        return index >= 0 && index < static_cast<std::int64_t>(rows.size())
                   ? rows[static_cast<std::size_t>(index)].get()
                   : nullptr;
    }

    std::int64_t firstRow = 0; ///< the row at the top of the view, counted from the oldest line kept
    std::int64_t yBase = 0;    ///< the row at the top of the live screen
    std::int64_t cols = 0;
    std::int64_t rowCount = 0; ///< of the screen
    std::int64_t linesCount = 0;
    bool isAltBuffer = false;

    std::optional<SnapshotCursor> cursor; ///< none where there is no line
    CursorStyle cursorStyle = CursorStyle::blinkBlock;

    KittyGraphicsRenderSnapshot kitty;
    std::vector<Color> ansiColors;
    SnapshotStyle style;
    std::vector<std::vector<ColumnRange>> searchMatchRows; ///< for each row of the view, or empty
    /// None before the first update.
    std::optional<SnapshotRenderContext> renderContext;
    /// Grows whenever the whole view has to be painted anew.
    std::uint64_t appearanceRevision = 0;
};

} // namespace cobaltine
