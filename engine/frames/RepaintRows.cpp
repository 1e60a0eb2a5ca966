#include "engine/frames/RepaintRows.h"

#include <utility>

namespace cobaltine {

std::optional<RowRange> RepaintRows::take(const TerminalSnapshot& snapshot) {
    std::optional<RowRange> changed;
    revisions_.resize(static_cast<std::size_t>(snapshot.rowCount));
    for (std::size_t i = 0; i < revisions_.size(); ++i) {
        const std::uint64_t revision = i < snapshot.rows.size() ? snapshot.rows[i]->revision : 0;
        if (std::exchange(revisions_[i], revision) == revision) continue;
        const auto row = static_cast<std::int64_t>(i);
        changed = RowRange{changed ? changed->first : row, row};
    }
    if (std::exchange(appearance_, snapshot.appearanceRevision) == snapshot.appearanceRevision)
        return changed;
    return RowRange{0, snapshot.rowCount - 1};
}

} // namespace cobaltine
