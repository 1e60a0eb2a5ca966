/*
 * Runs the searches of one terminal view and keeps what links one call to the next: the last
 * pattern, result and selection, and the matches counted last. find() hands the earlier term and
 * selection to the engine and then replaces them. Cached lines, counts and positions hold only for
 * unchanged text, so invalidate() has to come with each change; reset() forgets the pattern as
 * well.
 */
#include "engine/selection/SearchService.h"

#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

SearchService::SearchService(const Terminal& terminal)
    : terminal_(terminal), lines_(terminal), engine_(terminal, lines_) {}

std::optional<SearchResult> SearchService::find(const SearchPattern& pattern, Direction direction,
                                                std::optional<SearchHighlightOwner> highlights) {
    const bool isEmpty = pattern.term.empty();
    if (highlights && isEmpty) highlightPatterns.erase(*highlights);
    if (highlights && !isEmpty) highlightPatterns[*highlights] = pattern;

    // Taken before lastPattern_ is replaced below, so the engine can compare the new term with the
    // one before. After beginAnew() there is none.
    const auto cachedTerm = lastPattern_ ? std::optional(lastPattern_->term) : std::nullopt;
    lastResult_ = direction == Direction::next ? engine_.findNext(pattern, cachedTerm, lastSelection)
                                               : engine_.findPrevious(pattern, cachedTerm, lastSelection);
    lastPattern_ = isEmpty ? std::nullopt : std::optional(pattern);
    lastSelection = lastResult_ ? std::optional(cellsOf(*lastResult_, terminal_.cols())) : std::nullopt;
    return lastResult_;
}

SearchService::MatchCount SearchService::countMatches(const SearchPattern& pattern, std::int64_t limit,
                                                      std::optional<Position> current) {
    if (pattern.term.empty() || limit < 1) return {};
    const std::vector<SearchResult>& results = count(pattern, limit);
    // The engine was asked for one match more than the limit. With a limit of 1000 and 1001
    // results, the total is 1000 and limited is true; a current match in the last place gets index
    // 0.
    MatchCount counted{.total = std::min(std::ssize(results), limit), .limited = std::ssize(results) > limit};
    const auto end = results.begin() + counted.total;
    const auto found = std::find_if(results.begin(), end, [&](const SearchResult& result) {
        return current == Position{result.col, result.row};
    });
    if (found != end) counted.index = found - results.begin() + 1;
    return counted;
}

// The current position is not part of the key, so stepping through the matches changes the index
// without another search. The reference holds until the next count or invalidate().
const std::vector<SearchResult>& SearchService::count(const SearchPattern& pattern, std::int64_t limit) {
    if (!countedMatches_ || countedMatches_->pattern != pattern || countedMatches_->limit != limit)
        countedMatches_ = {pattern, limit, engine_.allMatches(pattern, static_cast<std::size_t>(limit) + 1)};
    return countedMatches_->results;
}

// The last pattern and the highlight patterns stay, as they do not depend on positions in the
// text.
void SearchService::invalidate() {
    lines_.clear();
    ++generation_;
    countedMatches_.reset();
    lastResult_.reset();
    lastSelection.reset();
}

void SearchService::reset(Highlights highlights) {
    invalidate();
    lastPattern_.reset();
    if (highlights == Highlights::removeAll)
        highlightPatterns.clear();
    else
        highlightPatterns.erase(SearchHighlightOwner::findBar);
}

} // namespace cobaltine
