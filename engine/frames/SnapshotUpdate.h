#pragma once

#include "engine/frames/FrameViewState.h"
#include "engine/frames/SnapshotOrder.h"
#include "engine/frames/SnapshotSource.h"
#include "engine/frames/TerminalSnapshot.h"
#include "engine/frames/VisibleMatches.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace cobaltine {

class Buffer;
class SearchService;
class Terminal;

/// Brings the copy that painters read up to date with a live terminal, or with the screen of a host.
///
/// What needs the terminal is copied under its lock, and only where lines changed; everything else waits
/// until the lock is free again. Both steps run under the render-state lock of the snapshot's owner.
class SnapshotUpdate {
  public:
    const std::shared_ptr<const TerminalSnapshot>& snapshot() const { return readableSnapshot_; }

    /// False, and nothing done, while the program holds its screen back.
    bool copy(Terminal& terminal, const FrameViewState& viewState, const SnapshotSelectionState& selection,
              SearchService& search);
    /// The same for any screen, without the pictures and matches that only a terminal has.
    void copy(const SnapshotSource& source, SnapshotStyle style, BidiHostPolicy policy);
    void replaceKittyImages(KittyGraphicsRenderSnapshot images);
    /// Follows each copy.
    void finish(const FrameViewState& viewState);
    /// How long to wait until matches are looked for again, told once.
    std::optional<platform::Duration> takeSearchRetryDelay() { return matches_.takeRetryDelay(); }

    /// How a row is read as it stands in the terminal now. Takes the terminal's lock to copy its text.
    std::shared_ptr<const BidiRowLayout> rowLayout(Terminal& terminal, std::int64_t row);

  private:
    using Row = TerminalSnapshot::Row;

    void copyArena(const CellArena& source);
    void copyStyle(SnapshotStyle style, const std::vector<Color>& palette);
    void copyGeometry(const SnapshotSource& source);
    void matchRowCount(const SnapshotSource& source);
    SnapshotRowChange copyRow(Row& row, const SnapshotLines& lines, std::int64_t from);
    void copyCursor(const SnapshotSource& source);
    void copyKittyImages(Terminal& terminal);
    void findMatches(const Buffer& buffer, SearchService* search);

    void placeCursor();
    void buildContext(const FrameViewState& viewState);
    void reviseRows();

    const std::shared_ptr<TerminalSnapshot> snapshot_ = std::make_shared<TerminalSnapshot>();
    const std::shared_ptr<const TerminalSnapshot> readableSnapshot_ = snapshot_;
    std::vector<SnapshotRowChange> changes_; ///< for each row of the view
    bool appearanceChanged_ = true;
    bool textBlinkChanged_ = false;
    bool widthChanged_ = false;         ///< lines may keep text behind the last column
    std::int64_t firstRowOfImages_ = 0; ///< the top of the view when they were copied
    std::uint64_t lastRevision_ = 0;

    VisibleMatches matches_;
    SnapshotOrder order_;
    std::shared_ptr<CellArena> arena_; ///< what the rows' cells are packed against
    /// Rows that are out of view, to be used again. They keep their cells, but no images.
    std::vector<std::unique_ptr<Row>> rowPool_;
};

} // namespace cobaltine
