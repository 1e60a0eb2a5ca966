#pragma once

#include "engine/frames/BidiParagraphs.h"
#include "engine/frames/TerminalSnapshot.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace cobaltine {

/// What an update did to a row of the view.
struct SnapshotRowChange {
    bool isCopied = false;  ///< it has other cells
    bool isChanged = false; ///< in any way
};

/// Keeps the rows of a snapshot in the order in which people read them.
///
/// Text that is wrapped over several rows is looked at once for all of them, and laid out only where its
/// order isn't known: lines that only moved take it along.
class SnapshotOrder {
  public:
    /// Before the rows get other lines.
    void remember(const TerminalSnapshot& snapshot);
    /// After that, while the lines may be read. Adds rows that are read in another order now.
    void copy(const SnapshotSource& source, BidiHostPolicy policy, TerminalSnapshot& snapshot,
              std::span<SnapshotRowChange> changes);
    /// Without the lines. The arena knows all cells that were copied.
    void layOut(const CellArena& arena, TerminalSnapshot& snapshot);

    /// The same for one row, in view or not. False when it is shown as it is stored.
    bool copyRow(const SnapshotSource& source, std::int64_t row);
    std::shared_ptr<const BidiRowLayout> rowLayout(const CellArena& arena, std::int64_t row);

  private:
    using Row = TerminalSnapshot::Row;

    bool followParagraph(Row& row, std::uint64_t revision, SnapshotRowChange& change) const;

    /// Copies of the paragraphs that wait to be laid out, and the rows that wait for them.
    BidiParagraphs paragraphs_;
    struct WaitingRow {
        std::size_t index = 0;
        std::size_t paragraph = 0;
    };
    std::vector<WaitingRow> waitingRows_;

    struct KnownLayout {
        BufferLine::RenderIdentity line = 0;
        std::uint64_t paragraphRevision = 0;
        std::shared_ptr<const BidiRowLayout> layout;
    };
    std::vector<KnownLayout> knownLayouts_; ///< of the rows that were in view before
};

} // namespace cobaltine
