#pragma once

#include "engine/selection/SearchLineCache.h"
#include "engine/selection/SearchMatcher.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace cobaltine {

/// A place where a pattern was found, in rows of the active buffer.
struct SearchResult {
    std::string term; ///< for a regular expression the text that it matched
    std::int64_t col = 0;
    std::int64_t row = 0;
    std::int64_t size = 0; ///< cells in reading order, across the edge of the screen

    bool operator==(const SearchResult&) const = default;
};

/// What a search goes on from. The end is the column after the last cell, in that cell's row.
struct SearchSelection {
    Position start;
    Position end;

    bool operator==(const SearchSelection&) const = default;
};

SearchSelection cellsOf(const SearchResult& result, std::int64_t cols);

/// Finds patterns in the screen and the scrollback of a terminal, also where they run over the edge of the
/// screen. The caller holds the terminal's lock.
class SearchEngine {
  public:
    SearchEngine(const Terminal& terminal, SearchLineCache& lines) : terminal_(terminal), lines_(lines) {}

    /// Both go on from the selection and around the end of the text: with the term of the last search past
    /// the selection, with another term from where the selection begins, since that may match there again.
    /// Without a selection they begin at the top or at the bottom.
    std::optional<SearchResult> findNext(const SearchPattern& pattern,
                                         const std::optional<std::string>& cachedTerm,
                                         const std::optional<SearchSelection>& selection);
    std::optional<SearchResult> findPrevious(const SearchPattern& pattern,
                                             const std::optional<std::string>& cachedTerm,
                                             const std::optional<SearchSelection>& selection);

    /// In reading order, at most so many.
    std::vector<SearchResult> allMatches(const SearchPattern& pattern, std::size_t limit);

    /// For each of the rows the columns that matches cover, in order and apart from each other. None when it
    /// takes too long for a frame.
    using RowMatches = std::vector<std::vector<ColumnRange>>;
    std::optional<RowMatches> visibleMatches(const SearchPattern& pattern, std::int64_t startRow,
                                             std::int64_t rowCount);

    platform::Duration findTimeLimit = std::chrono::seconds(1); ///< for regular expressions
    platform::Duration visibleMatchTimeLimit = std::chrono::milliseconds(4);

  private:
    class Search;

    Search beginSearch(const SearchPattern& pattern);
    SearchMatcher& matcher(const SearchPattern& pattern);
    Position clamped(Position position) const;

    const Terminal& terminal_;
    SearchLineCache& lines_;
    std::optional<SearchMatcher> matcher_; ///< for the last pattern
};

} // namespace cobaltine
