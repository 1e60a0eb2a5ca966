#pragma once

#include "engine/selection/SearchLine.h"
#include "platform/Time.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>

namespace cobaltine {

/// Reads the lines of a terminal for one search after the other, and keeps the long ones as long as nothing
/// changes. The text of a short line comes as quickly from its cells as from anywhere else.
class SearchLineCache {
  public:
    explicit SearchLineCache(const Terminal& terminal) : terminal_(terminal) {}

    /// Begins a search. What an earlier one has left is kept when it is fresh.
    void prepare();
    void clear();

    /// The line that begins at a row.
    std::shared_ptr<const SearchLine> line(std::int64_t firstRow);

  private:
    static constexpr std::size_t longLine = 1 << 16;     ///< bytes
    static constexpr std::size_t maximumSize = 64 << 20; ///< what is beyond is read anew for each search

    const Terminal& terminal_;
    std::map<std::int64_t, std::shared_ptr<const SearchLine>> lines_; ///< by their first row
    std::size_t size_ = 0;
    std::int64_t rowCount_ = 0;
    std::optional<platform::Instant> lastUse_;
    std::shared_ptr<SearchLine> shortLine_; ///< its memory serves for one line after the other
};

} // namespace cobaltine
