#pragma once

#include "engine/model/BufferLine.h"

#include <cstdint>
#include <vector>

namespace cobaltine {

class SelectionService;

/// What stands under a selection, to tell after output whether that has changed it.
///
/// Output reaches only the screen, so nothing is kept of the scrollback, however much of it is selected. Only
/// a resize can bring lines back from there.
class SelectedContentSnapshot {
  public:
    explicit SelectedContentSnapshot(const SelectionService& selection);

    /// Whether the selection, wherever its rows are now, covers the same text.
    bool isUnchanged(const SelectionService& selection) const;

  private:
    struct Row {
        BufferLine::RenderIdentity line = 0;
        std::uint64_t contentGeneration = 0;
        // A program may write the same text again.
        ColumnRange columns;
        bool isWrapped = false;
        BidiPresentationState bidi;
        std::vector<PackedCell> cells;
    };
    static Row look(const SelectionService& selection, std::int64_t row);
    static bool showsTheSame(const Row& before, const Row& now);

    const Buffer* buffer_;
    std::uint64_t resizeCount_;
    std::int64_t scrollbackRows_; ///< selected rows above the screen
    std::vector<Row> screenRows_;
};

} // namespace cobaltine
