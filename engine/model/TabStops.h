#pragma once

#include <cstdint>
#include <vector>

namespace cobaltine {

/// The columns at which a tab stops.
class TabStops {
  public:
    static constexpr std::int64_t width = 8;

    explicit TabStops(std::int64_t cols) { reset(cols); }

    /// A stop every `width` columns, and no other.
    void reset(std::int64_t cols);
    /// Keeps the stops that are there; new columns get theirs counted on from the last one before them.
    void resize(std::int64_t cols);

    /// Columns beyond the screen don't matter.
    void set(std::int64_t column) { update(column, true); }
    void clear(std::int64_t column) { update(column, false); }
    void clearAll() { stops_.assign(stops_.size(), false); }

    bool isSet(std::int64_t column) const { return stops_[static_cast<std::size_t>(column)]; }
    /// The first stop after the column, or `limit` when none comes before it.
    std::int64_t next(std::int64_t column, std::int64_t limit) const;
    /// The last stop before the column, or 0.
    std::int64_t previous(std::int64_t column) const;

  private:
    void update(std::int64_t column, bool stop);

    std::vector<bool> stops_; ///< one for each column
};

} // namespace cobaltine
