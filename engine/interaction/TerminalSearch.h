#pragma once

#include "engine/interaction/TerminalHost.h"
#include "engine/selection/SearchService.h"

#include <cstdint>
#include <optional>

namespace cobaltine {

/// The view around a search.
class SearchHost : public TerminalHost {
  public:
    virtual SearchService& search() = 0;
    virtual void scrollTo(std::int64_t row) = 0;
    /// Whether something lies over these cells of a row that is in view.
    virtual bool isCovered(std::int64_t screenRow, ColumnRange columns) const = 0;
    virtual void requestFrame() = 0;
};

/// Finds text, selects it and brings it into view.
class TerminalSearch {
  public:
    explicit TerminalSearch(SearchHost& host) : host_(host) {}

    struct Step {
        SearchService::Direction direction = SearchService::Direction::next;
        bool scrollsToResult = true;
        std::optional<SearchHighlightOwner> highlights = {};
        bool mayStay = false; ///< what is selected may be the match
    };
    /// Goes on from the selection. The line with the match, or none, and then nothing is selected any more.
    std::optional<std::string> find(const SearchPattern& pattern, const Step& step);

    struct Count {
        SearchService::MatchCount matches;
        std::int64_t generation = 0; ///< of the text that was counted in
    };
    Count count(const SearchPattern& pattern, std::int64_t limit);
    std::int64_t generation();

    void clear(SearchService::Highlights highlights);
    /// Everybody's without an owner.
    void clearHighlights(std::optional<SearchHighlightOwner> owner = {});
    /// Empty when nothing is selected.
    std::string selectedText();

  private:
    void reveal(const SearchResult& match);

    SearchHost& host_;
};

} // namespace cobaltine
