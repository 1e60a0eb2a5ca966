#pragma once

#include "engine/model/BufferLine.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace cobaltine {

class SelectionService;

/// What stands under a selection, to tell later whether output has changed it.
class SelectedContentSnapshot {
  public:
    explicit SelectedContentSnapshot(const SelectionService& selection);

    /// Whether the selection, wherever its rows are now, covers the same text.
    bool isUnchanged(const SelectionService& selection) const;

  private:
    /// Another one as soon as the line's text is.
    struct LineVersion {
        BufferLine::RenderIdentity line = 0;
        std::uint64_t contentGeneration = 0;
        bool operator==(const LineVersion&) const = default;
    };
    static LineVersion versionOf(const BufferLine& line);

    /// How a row looked, in case that a program writes the same text again.
    struct Row {
        std::size_t index = 0; ///< among the selected rows
        ColumnRange columns;
        bool isWrapped = false;
        BidiPresentationState bidi;
    };

    const Buffer* buffer_;
    std::vector<LineVersion> lines_; ///< of every selected row
    std::vector<Row> rows_;          ///< those on the screen, and those of the scrollback selected in part
    std::vector<PackedCell> cells_;  ///< of these rows, one after the other
};

} // namespace cobaltine
