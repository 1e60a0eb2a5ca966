/*
 * Checks searching in a terminal's buffer: listing all matches, stepping through them in both
 * directions, and marking those in a window of rows. Each test feeds a screen, puts a
 * SearchService on it and compares places written as short strings. Matches are measured in cells
 * and may run over wrapped rows, but not from one line to the next. Further tests hold the search
 * to its time limits and to the rows and columns that still exist.
 */
#include "engine/selection/SearchService.h"
#include "tests/engine/terminal/ScreenFixture.h"

#include <ctime>

namespace cobaltine {
namespace {

using namespace std::chrono_literals;

constexpr SearchOptions exactCase{.caseSensitive = true};
constexpr SearchOptions wholeWord{.wholeWord = true};
constexpr SearchOptions regex{.regex = true};

// Writes "0,3+5" for a match of five cells that starts in row 0 at column 3.
std::string place(const SearchResult& result) {
    return std::to_string(result.row) + "," + std::to_string(result.col) + "+" + std::to_string(result.size);
}

std::string places(const std::vector<SearchResult>& results) {
    std::string text;
    for (const SearchResult& result : results) text += (text.empty() ? "" : " ") + place(result);
    return text;
}

struct MatchCase {
    const char* name;
    std::string_view input; ///< for a screen of 10 columns
    SearchPattern pattern;
    std::string_view places; ///< row,column+cells
};

// Sizes count cells, not characters: "本語b" is 2 + 2 + 1 = 5. "ß" folds to two letters but fills
// one cell, so "STRASSE" covers six. In "12345678a日b" the "日" doesn't fit into column 9 and moves
// to the next row; the gap it leaves counts once the match goes on past it, 1 + 1 + 2 = 4, but not
// when the match ends before it. In "xa a a b" the candidate at column 1 fails because of the "x",
// and the search must resume inside it to find the one at 3.
const MatchCase matchCases[] = {
    {"both cases", "Ab aB", {"ab"}, "0,0+2 0,3+2"},
    {"one case", "Ab ab", {"ab", exactCase}, "0,3+2"},
    {"without overlap", "aaaaa", {"aa"}, "0,0+2 0,2+2"},
    {"Russian in both cases", "Ошибка", {"ОШИБКА"}, "0,0+6"},
    {"a letter that grows when folded", "Straße!", {"STRASSE"}, "0,0+6"},
    {"no half of such a letter", "sß", {"ss"}, "0,1+1"},
    {"a beginning that comes twice", "ababac aab", {"abac"}, "0,2+4"},
    {"an accent spelt in two scalars", "caf\u0065\u0301", {"é"}, "0,3+1"},
    {"no letter without its accent", "caf\u0065\u0301 e", {"e"}, "0,5+1"},
    {"wide characters", "a日本語b", {"本語b"}, "0,3+5"},
    {"an emoji", "x😀y", {"😀"}, "0,1+2"},
    {"over the edge", "12345678abcd", {"abc"}, "0,8+3"},
    {"up to the edge", "1234567abc", {"abc"}, "0,7+3"},
    {"over the gap before a wide character", "12345678a日b", {"a日"}, "0,8+4"},
    {"up to that gap", "12345678a日b", {"8a"}, "0,7+2"},
    {"not from line to line", "ab\r\ncd", {"bc"}, ""},
    {"empty cells are blanks", "a\x1B[3Cb", {"a   b"}, "0,0+5"},
    {"cells with a background only", "a\x1B[41m\x1B[K\x1B[m\x1B[4Gb", {"a  b"}, "0,0+4"},
    {"no blanks behind the text", "ab\r\ncd ", {" "}, "1,2+1"},

    {"whole words", "ab abx xab", {"ab", wholeWord}, "0,0+2"},
    {"an underscore joins, a hyphen parts", "a_b a-b", {"b", wholeWord}, "0,6+1"},
    {"Russian letters make words", "дом домик", {"дом", wholeWord}, "0,0+3"},
    {"a second candidate inside the first", "xa a a b", {"a a", wholeWord}, "0,3+3"},

    {"an expression", "ab12 c3", {"[a-z]\\d+", regex}, "0,1+3 0,5+2"},
    {"an expression in both cases", "AB ab", {"ab", regex}, "0,0+2 0,3+2"},
    {"an expression finds no emptiness", "baab", {"a*", regex}, "0,1+2"},
    {"an expression over the edge", "abcdefgh1234", {"\\d+", regex}, "0,8+4"},
    {"a malformed expression", "((", {"(", regex}, ""},
};

TEST(SearchEngine, findsAllMatches) {
    for (const MatchCase& expected : matchCases) {
        Screen screen;
        screen.feed(expected.input);
        SearchService search(*screen);
        EXPECT_EQ(places(search.engine().allMatches(expected.pattern, 100)), expected.places)
            << expected.name << testing::PrintToString(screen.state());
    }
}

/// Finds again and again, and tells where.
std::string findRepeatedly(SearchService& search, const SearchPattern& pattern,
                           SearchService::Direction direction, int count) {
    // The service remembers its last match, so the same call made again moves on to the next one.
    // A call that finds nothing adds nothing.
    std::vector<SearchResult> found;
    for (int i = 0; i < count; ++i)
        if (const auto result = search.find(pattern, direction)) found.push_back(*result);
    return places(found);
}

TEST(SearchEngine, goesRoundInBothDirections) {
    Screen screen;
    screen.feed("xab abx ab\r\n\r\nab");
    SearchService search(*screen);
    using enum SearchService::Direction;
    EXPECT_EQ(findRepeatedly(search, {"ab"}, next, 5), "0,1+2 0,4+2 0,8+2 2,0+2 0,1+2");
    // Starts from the match at 0,1 where the calls above ended, so the first step back already
    // goes round to the last row.
    EXPECT_EQ(findRepeatedly(search, {"ab"}, previous, 4), "2,0+2 0,8+2 0,4+2 0,1+2");
}

TEST(SearchEngine, findsTheOnlyMatchAgainAndAgain) {
    for (const std::string_view prompt : {"> only", "12345678 only"}) { // the second one is wrapped
        Screen screen({.cols = 10, .rows = 2});
        screen.feed("1\r\n2\r\n").feed(prompt);
        SearchService search(*screen);
        // The search starts at the very match it has to find again, and so must come all the way
        // round to it, in either direction.
        for (const auto direction : {SearchService::Direction::previous, SearchService::Direction::next})
            for (int i = 0; i < 3; ++i) EXPECT_TRUE(search.find({"only"}, direction)) << prompt;
    }
}

TEST(SearchEngine, keepsTheMatchWhileItsTermGrows) {
    Screen screen;
    screen.feed("ab abc abcd"); // the last one crosses the edge
    SearchService search(*screen);
    // A longer term is tried at the current match first: "ab" stays at column 0. "abc" doesn't fit
    // there and moves on to column 3.
    EXPECT_EQ(place(*search.findNext({"a"})), "0,0+1");
    EXPECT_EQ(place(*search.findNext({"ab"})), "0,0+2");
    EXPECT_EQ(place(*search.findNext({"abc"})), "0,3+3");
    // Nothing before column 3 matches, so this goes round to column 7, with the "d" in the next
    // row.
    EXPECT_EQ(place(*search.findPrevious({"abcd"})), "0,7+4");
    EXPECT_FALSE(search.findNext({"abcde"}));
}

TEST(SearchEngine, searchesALineWhoseBeginningHasLeftTheScrollback) {
    TerminalOptions options;
    options.scrollback = 2;
    Screen screen({.cols = 10, .rows = 2}, options);
    // The dots fill ten rows and the needle an eleventh. Two rows of scrollback and two of screen
    // remain, so the needle is in row 3 and the line's first seven rows are gone.
    screen.feed(std::string(100, '.') + "needle");
    SearchService search(*screen);
    EXPECT_EQ(place(*search.findNext({"needle"})), "3,0+6");
    EXPECT_EQ(place(*search.findPrevious({"needle"})), "3,0+6");
    EXPECT_EQ(places(search.engine().allMatches({"needle"}, 9)), "3,0+6");
}

TEST(SearchEngine, seesNoTextRightOfTheScreen) {
    Screen screen;
    screen.feed("\x1B[?1049h12345hid\r\nden");
    screen->resize({.cols = 5, .rows = 4}); // the alternate screen keeps the cells that are cut off
    SearchService search(*screen);
    // The "5" is in the last column that is left; "hid" lies in columns 5 to 7, behind the new
    // edge.
    EXPECT_EQ(places(search.engine().allMatches({"5"}, 9)), "0,4+1");
    EXPECT_EQ(places(search.engine().allMatches({"hid"}, 9)), "");
}

TEST(SearchEngine, givesUpAnExpressionThatTakesTooLong) {
    Screen screen({.cols = 80, .rows = 4});
    screen.feed(std::string(40, 'a') + "!\r\nb");
    // The expression can split the forty letters in exponentially many ways before the "!" defeats
    // it.
    SearchService search(*screen);
    search.engine().findTimeLimit = 50ms; // without it, this would take years
    // The "b" in the next row would match, but running out of time ends the whole search instead
    // of skipping a line.
    EXPECT_FALSE(search.findNext({"(a+)+$|b", regex}));
    EXPECT_FALSE(search.engine().visibleMatches({"(a+)+$|b", regex}, 0, 4));
}

TEST(SearchEngine, isNotSlowedDownByWhatNearlyMatches) {
    Screen screen({.cols = 1000, .rows = 300});
    // Fills all 300 rows as one wrapped line of 300,000 cells.
    screen.feed(std::string(300'000, '='));
    SearchService search(*screen);
    const std::clock_t start = std::clock(); // of this program's own work
    // Comparing afresh at each cell would take about 50,000 steps at each of some 250,000 places.
    // The "x" comes last for the forward search and first for the backward one, so that either
    // fails only at the end of its comparison.
    const std::string dashes(50'000, '=');
    EXPECT_FALSE(search.findNext({dashes + "x"}));
    EXPECT_FALSE(search.findPrevious({"x" + dashes}));
    EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

/// The rows of a window, "#" where a match is highlighted.
std::string highlighted(Screen& screen, const SearchPattern& pattern, RowRange rows) {
    SearchService search(*screen);
    // Generous, so that a slow machine doesn't turn a result into "none".
    search.engine().visibleMatchTimeLimit = 10s;
    // Both ends of the rows are included, hence the + 1.
    const auto matches = search.engine().visibleMatches(pattern, rows.first, rows.last - rows.first + 1);
    // No result at all, as after a timeout, is told apart from an empty list of rows, which gives
    // "".
    if (!matches) return "none";
    std::string text;
    for (const auto& row : *matches) {
        std::string cells(static_cast<std::size_t>(screen->cols()), '.');
        for (const ColumnRange& range : row)
            for (std::int64_t column = range.start; column < range.end; ++column) cells[column] = '#';
        text += (text.empty() ? "" : "|") + cells;
    }
    return text;
}

TEST(SearchEngine, highlightsWhatIsInTheWindow) {
    Screen screen({.cols = 5, .rows = 4});
    // The rows read "abcab", "cabca", "bc" and "日b"; the first three are one line.
    screen.feed("abcabcabcabc\r\n日b");
    // The second "bc" is split: its "b" ends row 0 and its "c" begins row 1.
    EXPECT_EQ(highlighted(screen, {"bc"}, {0, 3}), ".##.#|#.##.|##...|.....");
    EXPECT_EQ(highlighted(screen, {"ca"}, {1, 2}), "##.##|.....");
    // This match begins in row 0, above the window, at column 3 - 1 = 2, and only its last three
    // cells show.
    EXPECT_EQ(highlighted(screen, {"cabcab"}, {1, 1}), "###..");
    // Rows past the end of the buffer are left out, not returned empty.
    EXPECT_EQ(highlighted(screen, {"日"}, {3, 99}), "##...");
    EXPECT_EQ(highlighted(screen, {".+", regex}, {0, 3}), "#####|#####|##...|###..");
    EXPECT_EQ(highlighted(screen, {""}, {0, 3}), "");
    EXPECT_EQ(highlighted(screen, {"a"}, {4, 5}), "");
}

TEST(SearchEngine, highlightsLongLinesNearTheWindow) {
    Screen screen({.cols = 10, .rows = 4});
    screen.feed(std::string(2000, 'a')); // rows 0 to 199
    EXPECT_EQ(highlighted(screen, {std::string(640, 'a')}, {100, 100}), "##########");
    EXPECT_EQ(highlighted(screen, {std::string(641 + 640, 'a')}, {100, 100}), "##########");
    // Only a limited stretch of text around the window is searched. A match of 641 + 640 = 1281
    // letters still fits in, one of 1300 doesn't, although the line has 2000 letters and a match
    // from its beginning would cover row 100.
    EXPECT_EQ(highlighted(screen, {std::string(1300, 'a')}, {100, 100}), "..........");
}

} // namespace
} // namespace cobaltine
