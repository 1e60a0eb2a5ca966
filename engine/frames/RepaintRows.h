#pragma once

#include "engine/frames/TerminalSnapshot.h"
#include "engine/model/CircularBufferLineList.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace cobaltine {

/// Remembers what a view was told to paint, so that it hears of every change once, however often the snapshot
/// was brought up to date in between.
class RepaintRows {
  public:
    /// Rows of the view, from the first to the last one that looks different now; none when none does.
    std::optional<RowRange> take(const TerminalSnapshot& snapshot);

  private:
    std::uint64_t appearance_ = 0;
    std::vector<std::uint64_t> revisions_; ///< of each row of the screen, 0 where there was none
};

} // namespace cobaltine
