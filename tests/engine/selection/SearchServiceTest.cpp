/*
 * Checks how searching a terminal screen and selecting what was found work together. The first
 * tests ask the search service alone for counts, for what it drops on a change and for the
 * highlight patterns it keeps per owner. The later ones go through Finder, which ties one screen
 * to a search and a selection: a find starts from the current selection and leaves its match
 * selected, ready for the next find. The last test compares that path with a plain string search
 * over random text.
 */
#include "engine/selection/FindAndSelect.h"
#include "tests/engine/terminal/ScreenFixture.h"

#include <algorithm>
#include <random>

namespace cobaltine {
namespace {

using enum SearchService::Direction;
using MatchCount = SearchService::MatchCount;

// Matches start at columns 0, 3, 6 and so on up to 42. The first number is the place of the match
// that starts at the given position: column 18 gives 18 / 3 + 1 = 7, while column 1 lies inside a
// match and gives 0. Column 30 would be number 11, beyond the limit of 10, so it gives 0 too. The
// flag says that there are more matches than the limit, hence false for 15 of 15.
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

    // The count of "b" was 0 before. It has to be taken anew afterwards, while the highlight
    // pattern of the find bar must survive.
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
    // An empty term takes away the pattern of its own owner only.
    search.findNext({""}, SearchHighlightOwner::findBar);
    EXPECT_EQ(search.highlightPatterns.size(), 1U);
    // Put back, so that the reset below has a pattern of the find bar to remove.
    search.findNext({"bar"}, SearchHighlightOwner::findBar);
    search.reset(SearchService::Highlights::keepHost);
    EXPECT_EQ(search.highlightPatterns.at(SearchHighlightOwner::host).term, "host");
    EXPECT_EQ(search.highlightPatterns.size(), 1U);
    search.reset(SearchService::Highlights::removeAll);
    EXPECT_TRUE(search.highlightPatterns.empty());
}

/// A user who looks for text.
struct Finder {
    // Declared first, because both services are built from it.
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
    // The selection covers columns 8 and 9, yet the "a" at column 9 is found: the find goes on
    // from within the selection, not from behind it.
    EXPECT_EQ(user.find({"a"}, next), "0,9-0,10");
    EXPECT_EQ(user.find({"a"}, next), "1,0-1,1");
    EXPECT_EQ(user.find({"missing"}, next), "nothing");
    user.selection.startSelection({2, 0});
    user.selection.dragExtend({-1, 0}); // the pointer left the window
    EXPECT_EQ(user.find({"ab"}, next), "0,0-0,2");
}

/// Rows of few letters, so that there are many matches, over few columns, so that many are wrapped.
std::string randomText(std::mt19937& random) {
    constexpr std::string_view pieces[] = {"a", "b", "B", "ж", "日", "e\u0301", "😀", " ", "\r\n"};
    std::uniform_int_distribution<std::size_t> piece(0, std::size(pieces) - 1);
    std::string text;
    for (int i = 0; i < 120; ++i) text += pieces[piece(random)];
    return text;
}

std::int64_t countOf(std::string_view term, std::string_view text) {
    std::int64_t count = 0;
    // Continues behind the whole match, so matches do not overlap. The term must not be empty, or
    // the same place would be found without end.
    for (std::size_t at = text.find(term); at != text.npos; at = text.find(term, at + term.size())) ++count;
    return count;
}

TEST(FindAndSelect, visitsEveryMatchOnceARoundAndSelectsItsText) {
    constexpr std::string_view terms[] = {"ab", "Bж", "日a", "e\u0301b", "a😀", "a b", "жж日"};
    std::mt19937 random(1);
    for (int round = 0; round < 300; ++round) {
        Finder user{Screen({.cols = 2 + round % 9, .rows = 5})};
        user.screen.feed(randomText(random));
        user.selection.selectAll();
        // Wrapped rows are joined in this text, so matches that run over an edge are counted as
        // well.
        const std::string text = user.selection.getSelectedText();
        for (const std::string_view term : terms) {
            SCOPED_TRACE(std::string(term) + testing::PrintToString(user.screen.state()));
            const SearchPattern pattern{std::string(term), {.caseSensitive = true}};
            const std::vector<SearchResult> all = user.search.engine().allMatches(pattern, 1000);
            ASSERT_EQ(std::ssize(all), countOf(term, text));
            for (const auto direction : {next, previous}) {
                user.selection.selectNone();
                std::vector<SearchResult> visited;
                for (std::size_t i = 0; i < all.size(); ++i) {
                    visited.push_back(*findAndSelect(user.search, user.selection, pattern, direction));
                    ASSERT_EQ(user.selection.getSelectedText(), term);
                }
                // One find more than there are matches has to come round to the first one visited.
                const auto again = findAndSelect(user.search, user.selection, pattern, direction);
                ASSERT_EQ(again, all.empty() ? std::nullopt : std::optional(visited.front()));
                if (direction == previous) std::ranges::reverse(visited);
                ASSERT_EQ(visited, all);
            }
        }
    }
}

} // namespace
} // namespace cobaltine
