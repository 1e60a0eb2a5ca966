#pragma once

#include "engine/model/BufferLine.h"
#include "engine/selection/SearchPattern.h"
#include "platform/Time.h"

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

namespace cobaltine {

class SearchService;

/// Finds all matches in a view, for each frame, while the terminal's lock is held.
///
/// So it searches only when it could find something else, and a search that takes too long is tried again
/// after a pause that grows.
class VisibleMatches {
  public:
    struct Window {
        std::int64_t firstRow = 0;
        std::int64_t cols = 0;
        std::int64_t rowCount = 0;
        /// Text goes on beyond an edge, so matches depend on rows out of view.
        bool isCutThroughText = false;

        bool operator==(const Window&) const = default;
    };
    using Rows = std::vector<std::vector<ColumnRange>>;

    /// Without a search there are no matches. Returns rows that need another highlight; none when all stays.
    std::optional<Rows> update(SearchService* search, const Window& window, bool textChanged);
    /// How long to wait until the next try, told once.
    std::optional<platform::Duration> takeRetryDelay() { return std::exchange(retryDelay_, std::nullopt); }

  private:
    static constexpr platform::Duration shortestPause = std::chrono::milliseconds(500);
    static constexpr platform::Duration longestPause = std::chrono::seconds(3);

    struct Key {
        Window window;
        SearchPattern pattern;
        std::int64_t hiddenRowsGeneration = 0;

        bool operator==(const Key&) const = default;
    };
    void forgetLateSearch();

    std::optional<Key> shown_; ///< what the last matches were found for
    std::optional<SearchPattern> latePattern_;
    platform::Instant retryTime_;
    platform::Duration pause_ = shortestPause;
    std::optional<platform::Duration> retryDelay_;
};

} // namespace cobaltine
