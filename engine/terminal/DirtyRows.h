#pragma once

#include "engine/model/CircularBufferLineList.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <optional>

namespace cobaltine {

/// A range of rows that only grows until somebody clears it.
class DirtyRows {
  public:
    void add(std::int64_t row) {
        if (start_ <= row && row <= end_) [[likely]]
            return;
        start_ = std::min(start_, row);
        end_ = std::max(end_, row);
    }
    void clear() { *this = {}; }

    std::optional<RowRange> range() const {
        if (end_ == -1 && start_ == none) return std::nullopt;
        return RowRange{start_, end_};
    }

  private:
    static constexpr std::int64_t none = std::numeric_limits<std::int64_t>::max();

    std::int64_t start_ = none;
    std::int64_t end_ = -1;
};

} // namespace cobaltine
