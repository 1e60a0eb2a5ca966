/*
 * Remembers what the last finished search was made for and searches again only when that or the
 * text differs. A search without an answer starts a pause, during which updates for the same
 * pattern return empty rows.
 */
#include "engine/frames/VisibleMatches.h"

#include "engine/selection/SearchService.h"

#include <algorithm>
#include <utility>

namespace cobaltine {

namespace {

/// The user's own search comes before that of the host.
const SearchPattern* highlightedPattern(const SearchService& search) {
    for (const SearchHighlightOwner owner : {SearchHighlightOwner::findBar, SearchHighlightOwner::host})
        if (const auto found = search.highlightPatterns.find(owner); found != search.highlightPatterns.end())
            return &found->second;
    return nullptr;
}

} // namespace

auto VisibleMatches::update(SearchService* search, const Window& window, bool textChanged)
    -> std::optional<Rows> {
    const SearchPattern* pattern = search ? highlightedPattern(*search) : nullptr;
    if (!pattern) {
        forgetLateSearch();
        // Empty rows wipe the old highlight once; `shown_` is then empty, so later calls report no
        // change.
        return std::exchange(shown_, std::nullopt) ? std::optional(Rows()) : std::nullopt;
    }
    if (latePattern_ && *latePattern_ != *pattern) forgetLateSearch();

    // The generation counts only where matches depend on hidden rows; elsewhere 0 keeps it from
    // forcing a search.
    Key key{.window = window,
            .pattern = *pattern,
            .hiddenRowsGeneration = window.isCutThroughText ? search->generation() : 0};
    if (shown_ == key && !textChanged) return std::nullopt;
    // Cleared before the early returns below, so that an unfinished search isn't taken for a
    // current one.
    shown_.reset();
    const platform::Instant now = platform::Clock::now();
    if (latePattern_ && now < retryTime_) return Rows();

    std::optional<Rows> matches = search->engine().visibleMatches(*pattern, window.firstRow, window.rowCount);
    if (!matches) {
        latePattern_ = *pattern;
        retryTime_ = now + pause_;
        retryDelay_ = pause_;
        // Successive pauses are 500 ms, 1 s, 2 s and then 3 s.
        pause_ = std::min(2 * pause_, longestPause);
        return Rows();
    }
    forgetLateSearch();
    shown_ = std::move(key);
    return matches;
}

void VisibleMatches::forgetLateSearch() {
    latePattern_.reset();
    pause_ = shortestPause;
}

} // namespace cobaltine
