#pragma once

#include "engine/selection/SearchEngine.h"

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

namespace cobaltine {

/// Who wants matches highlighted: the embedding application, or the view's own find bar.
enum class SearchHighlightOwner : std::uint8_t { host, findBar };

/// The search of one terminal view. Whoever calls or reads anything here holds the terminal's lock.
class SearchService {
  public:
    explicit SearchService(const Terminal& terminal);
    SearchService(const SearchService&) = delete;
    SearchService& operator=(const SearchService&) = delete;

    SearchEngine& engine() { return engine_; }

    /// With an owner, its highlights follow the pattern. An empty term forgets the search.
    enum class Direction : std::uint8_t { next, previous };
    std::optional<SearchResult> find(const SearchPattern& pattern, Direction direction,
                                     std::optional<SearchHighlightOwner> highlights = {});
    std::optional<SearchResult> findNext(const SearchPattern& pattern,
                                         std::optional<SearchHighlightOwner> highlights = {}) {
        return find(pattern, Direction::next, highlights);
    }
    std::optional<SearchResult> findPrevious(const SearchPattern& pattern,
                                             std::optional<SearchHighlightOwner> highlights = {}) {
        return find(pattern, Direction::previous, highlights);
    }

    /// The next search may find what is selected, also when it looks for the same again.
    void beginAnew() { lastPattern_.reset(); }

    struct MatchCount {
        std::int64_t index =
            0; ///< of the match at the current position, from 1; 0 when none is counted there
        std::int64_t total = 0;
        bool limited = false; ///< there are more

        bool operator==(const MatchCount&) const = default;
    };
    MatchCount countMatches(const SearchPattern& pattern, std::int64_t limit,
                            std::optional<Position> current);

    /// The text of the terminal is going to change.
    void invalidate();
    enum class Highlights : std::uint8_t { keepHost, removeAll };
    void reset(Highlights highlights);

    std::optional<SearchSelection> lastSelection; ///< where the next search goes on
    std::map<SearchHighlightOwner, SearchPattern> highlightPatterns;

    const std::optional<SearchResult>& lastResult() const { return lastResult_; }
    /// Grows whenever earlier matches mean nothing any more.
    std::int64_t generation() const { return generation_; }

  private:
    struct CountedMatches {
        SearchPattern pattern;
        std::int64_t limit = 0;
        std::vector<SearchResult> results; ///< one more than the limit if there are more
    };
    const std::vector<SearchResult>& count(const SearchPattern& pattern, std::int64_t limit);

    const Terminal& terminal_;
    SearchLineCache lines_;
    SearchEngine engine_;
    std::optional<SearchPattern> lastPattern_;
    std::optional<SearchResult> lastResult_;
    std::optional<CountedMatches> countedMatches_;
    std::int64_t generation_ = 0;
};

} // namespace cobaltine
