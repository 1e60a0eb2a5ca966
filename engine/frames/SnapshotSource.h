#pragma once

#include "engine/model/CircularBufferLineList.h"
#include "engine/model/Color.h"
#include "engine/terminal/CursorStyle.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace cobaltine {

/// The lines that a snapshot shows, with those around them: the ring of a buffer, or what a host keeps.
class SnapshotLines {
  public:
    /// A host may have no line for a row.
    struct HostLine {
        const BufferLine* line = nullptr;
        std::vector<std::shared_ptr<TerminalImage>> images;
    };

    explicit SnapshotLines(const CircularBufferLineList& ring) : ring_(&ring), end_(ring.count()) {}
    /// From the row `first` on. A row without a line looks like `blank`, and no text goes through it.
    SnapshotLines(std::int64_t first, std::span<const HostLine> lines, const BufferLine& blank)
        : hosts_(lines), blank_(&blank), first_(first), end_(first + std::ssize(lines)) {}

    const BufferLine& operator[](std::int64_t row) const {
        if (ring_) return (*ring_)[row];
        const BufferLine* const line = hostLine(row).line;
        return line ? *line : *blank_;
    }
    std::span<const std::shared_ptr<TerminalImage>> images(std::int64_t row) const {
        return ring_ ? (*ring_)[row].images() : hostLine(row).images;
    }
    /// Whether a row is put in order together with the one above it, as one text. A row whose program sets
    /// the order itself stands alone.
    bool isContinued(std::int64_t row) const {
        return row > first_ && row < end_ && (*this)[row].isWrapped() &&
               (ring_ || (hostLine(row).line && hostLine(row - 1).line)) && !setsOwnOrder(row) &&
               !setsOwnOrder(row - 1);
    }

  private:
    bool setsOwnOrder(std::int64_t row) const {
        return (*this)[row].bidiState().supportMode == BidiSupportMode::explicitOrder;
    }
    const HostLine& hostLine(std::int64_t row) const {
        return hosts_[static_cast<std::size_t>(row - first_)];
    }

    const CircularBufferLineList* ring_ = nullptr;
    std::span<const HostLine> hosts_;
    const BufferLine* blank_ = nullptr;
    std::int64_t first_ = 0;
    std::int64_t end_ = 0;
};

/// A screen to take a snapshot of, whoever keeps it. Rows are counted as its lines are.
struct SnapshotSource {
    struct Cursor {
        std::int64_t row = 0;
        std::int64_t column = 0; ///< may be the one after the last
        bool hidden = false;
        bool isWrapPending = false; ///< the next character begins a row
    };

    SnapshotLines lines;
    const CellArena& arena; ///< what the cells of all lines are packed against
    const std::vector<Color>& palette;
    std::int64_t firstRow = 0; ///< at the top of the view
    std::int64_t yBase = 0;    ///< at the top of the live screen
    std::int64_t cols = 0;
    std::int64_t rowCount = 0;   ///< of the screen
    std::int64_t linesCount = 0; ///< the row after the last one
    bool isAltBuffer = false;
    CursorStyle cursorStyle = CursorStyle::blinkBlock;
    std::optional<Cursor> cursor; ///< none where there is no line
    std::int64_t maximumBidiParagraphRows = 0;
};

} // namespace cobaltine
