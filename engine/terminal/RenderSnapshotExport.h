#pragma once

#include "engine/frames/TerminalRenderSnapshot.h"
#include "engine/model/BufferLine.h"

#include <optional>
#include <vector>

namespace cobaltine {

class Terminal;

/// Makes render snapshots, and remembers the last one: rows that stayed are not decoded again, and a change
/// of anything that all rows depend on brings them all anew.
class RenderSnapshotExport {
  public:
    TerminalRenderSnapshot build(Terminal& terminal, RenderSnapshotScope scope);

  private:
    struct Metadata {
        std::int64_t cols = 0;
        std::int64_t rows = 0;
        bool alternate = false;
        std::int64_t yDisp = 0;
        std::int64_t linesTop = 0;
        Color foreground;
        Color background;
        std::optional<Color> cursorColor;
        std::vector<Color> palette;
        bool reverse = false;
        std::vector<RenderLineMode> modes; ///< one for each row
        bool operator==(const Metadata&) const = default;
    };
    struct CachedRow {
        BufferLine::RenderIdentity identity = 0;
        std::uint64_t generation = 0;
        std::vector<RenderSnapshotCell> cells;
    };

    RenderSnapshotRow row(Terminal& terminal, std::int64_t y);
    const std::vector<RenderSnapshotCell>& cells(const BufferLine& line, CachedRow& cache, std::int64_t cols);
    void noteCursor(Terminal& terminal, const RenderSnapshotCursor& cursor);

    std::optional<Metadata> metadata_;
    std::optional<RenderSnapshotCursor> cursor_;
    std::vector<CachedRow> cache_; ///< one for each row of the screen
};

} // namespace cobaltine
