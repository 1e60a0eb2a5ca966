#include "engine/selection/FindAndSelect.h"
#include "tests/engine/terminal/ScreenFixture.h"

namespace cobaltine {
namespace {

using enum SearchService::Direction;
using MatchCount = SearchService::MatchCount;

TEST(SearchService, countsMatchesUpToALimit) {
    Screen screen({.cols = 80, .rows = 4});
    for (int i = 0; i < 15; ++i) screen.feed("ab ");
    SearchService search(*screen);
    EXPECT_EQ(search.countMatches({"ab"}, 10, Position{18, 0}), (MatchCount{7, 10, true}));
    EXPECT_EQ(search.countMatches({"ab"}, 15, Position{42, 0}), (MatchCount{15, 15, false}));
    EXPECT_EQ(search.countMatches({"ab"}, 10, Position{30, 0}), (MatchCount{0, 10, true}));
    EXPECT_EQ(search.countMatches({"ab"}, 10, Position{1, 0}), (MatchCount{0, 10, true}));
    EXPECT_EQ(search.countMatches({"ab"}, 0, {}), MatchCount());
    EXPECT_EQ(search.countMatches({""}, 10, {}), MatchCount());
}

TEST(SearchService, followsTheTextWhenToldOfAChange) {
    Screen screen({.cols = 80, .rows = 10});
    screen.feed(std::string(40'010, 'a')); // long enough to be remembered
    SearchService search(*screen);
    search.findNext({"aaa"}, SearchHighlightOwner::findBar);
    search.countMatches({"b"}, 10, {});
    const std::int64_t generation = search.generation();

    search.invalidate();
    screen.feed("b");
    EXPECT_GT(search.generation(), generation);
    EXPECT_FALSE(search.lastResult());
    EXPECT_EQ(search.countMatches({"b"}, 10, {}).total, 1);
    EXPECT_TRUE(search.highlightPatterns.contains(SearchHighlightOwner::findBar));
}

TEST(SearchService, keepsTheHighlightsOfEachOwnerApart) {
    Screen screen;
    SearchService search(*screen);
    search.findNext({"host"}, SearchHighlightOwner::host);
    search.findNext({"bar"}, SearchHighlightOwner::findBar);
    search.findNext({""}, SearchHighlightOwner::findBar);
    EXPECT_EQ(search.highlightPatterns.size(), 1U);
    search.findNext({"bar"}, SearchHighlightOwner::findBar);
    search.reset(SearchService::Highlights::keepHost);
    EXPECT_EQ(search.highlightPatterns.at(SearchHighlightOwner::host).term, "host");
    EXPECT_EQ(search.highlightPatterns.size(), 1U);
    search.reset(SearchService::Highlights::removeAll);
    EXPECT_TRUE(search.highlightPatterns.empty());
}

/// A user who looks for text.
struct Finder {
    Screen screen;
    SearchService search{*screen};
    SelectionService selection{*screen};

    /// The selected cells after it, as "row,column-row,column".
    std::string find(const SearchPattern& pattern, SearchService::Direction direction) {
        findAndSelect(search, selection, pattern, direction);
        const auto selected = searchSelection(selection);
        if (!selected) return "nothing";
        const auto text = [](Position position) {
            return std::to_string(position.row) + "," + std::to_string(position.col);
        };
        return text(selected->start) + "-" + text(selected->end);
    }
};

TEST(FindAndSelect, selectsAMatchAtTheRightEdgeOfTheLastRow) {
    Finder user;
    user.screen.feed("ab\r\n\r\n\r\n12345678ab");
    EXPECT_EQ(user.find({"ab"}, previous), "3,8-3,10");
    EXPECT_EQ(user.selection.selectedColumns(3, 10), (ColumnRange{8, 10}));
    EXPECT_EQ(user.find({"ab"}, next), "0,0-0,2");
    EXPECT_EQ(user.find({"ab"}, next), "3,8-3,10");
}

TEST(FindAndSelect, goesOnFromWhatTheUserSelects) {
    Finder user;
    user.screen.feed("ab ab ab a\r\nab");
    EXPECT_EQ(user.find({"ab"}, next), "0,0-0,2");
    user.selection.startSelection({4, 0});
    user.selection.dragExtend({5, 0});
    EXPECT_EQ(user.find({"ab"}, next), "0,6-0,8");
    user.selection.startSelection({8, 0});
    user.selection.dragExtend({9, 0}); // with the cell in the last column
    EXPECT_EQ(user.find({"a"}, next), "0,9-0,10");
    EXPECT_EQ(user.find({"a"}, next), "1,0-1,1");
    EXPECT_EQ(user.find({"missing"}, next), "nothing");
}

} // namespace
} // namespace cobaltine
