/*
 * Checks what a click on a character selects: a word, a run of blanks, an address, a path, or a
 * quoted or bracketed text. Tables mark the clicked character inside the text itself, and
 * expectSelections turns that mark into a cell position before it selects. Further tests cover
 * wrapped rows, wide characters, looking up a word without selecting it, and extending a selection
 * word by word.
 */
#include "engine/selection/SelectionService.h"

#include "tests/engine/terminal/ScreenFixture.h"

namespace cobaltine {

namespace {

/// The character that is clicked stands behind a "‸".
struct WordCase {
    const char* name;
    std::string_view text;
    std::string_view selected;
};

// Each text must contain the mark, since it is split there and the mark itself is never fed to the
// screen.
void expectSelections(std::span<const WordCase> cases, Terminal::Size size) {
    constexpr std::string_view mark = "‸";
    for (const WordCase& expected : cases) {
        Screen screen(size);
        SelectionService selection(*screen);
        const std::size_t clicked = expected.text.find(mark);
        screen.feed(expected.text.substr(0, clicked));
        // The cursor stands where the next character will go, which is the one to be clicked. This
        // holds even if the mark splits an escape sequence, as in the case of the unwritten gap:
        // the cursor has not moved yet, so the click lands on the first cell of the gap.
        Position at = screen->getCursorLocation();
        // After a character in the last column the cursor stays there until the next one wraps.
        // The clicked character will therefore start the following row.
        if (screen->buffer().pendingWrap()) at = {0, at.row + 1};
        screen.feed(expected.text.substr(clicked + mark.size()));
        selection.selectWordOrExpression(at);
        EXPECT_EQ(selection.getSelectedText(), expected.selected) << expected.name << ": " << expected.text;
    }
}

TEST(WordSelection, TakesWhatWasMeant) {
    const WordCase cases[] = {
        {"a word", "git com‸mit -m x", "commit"},
        {"joined words", "rm libfoo-1.‸2_beta.so!", "libfoo-1.2_beta.so"},
        {"a joint alone", "foo‸-bar", ""},
        {"letters of any script", "приве‸т, мир", "привет"},
        {"a letter with a mark on it", "cafe\u0301‸s!", "cafe\u0301s"},
        {"blanks", "a  ‸  b", "    "},
        {"a gap that was never written", "a\x1b[3‸Cb", "   "},
        {"a sign", "a ‸+ b", ""},

        {"a URL", "see https://exam‸ple.org/a?b=c#d, then", "https://example.org/a?b=c#d"},
        {"its scheme", "see ht‸tps://example.org.", "https://example.org"},
        {"its slashes", "see https:/‸/example.org.", "https://example.org"},
        {"brackets inside", "http://h/a_(b‸).", "http://h/a_(b)"},
        {"brackets around", "(http://h/‸a)", "http://h/a"},
        {"both kinds of brackets around", "[(http://h/‸a[1])].", "http://h/a[1]"},
        {"the bracket around it", "(http://h/a‸)", "(http://h/a)"},
        {"one of several in a run", "http://a/,http://b‸/", "http://a/,http://b/"},
        {"the address after a closed one", "http://a),http://‸b", "http://a),http://b"},
        {"no scheme", "see www.exa‸mple.org.", "www.example.org"},
        {"no scheme after a letter", "xwww.exa‸mple.org/", "xwww.example.org/"},
        {"a prefix alone", "ww‸w.", "www."},
        {"letters of any script in a URL", "http://пример.р‸ф/", "http://пример.рф/"},

        {"a path with line and column", "src/main.c‸:42:7: error", "src/main.c:42:7"},
        {"its line", "src/main.c:4‸2:7: error", "src/main.c:42:7"},
        {"a column that is none", "src/main‸.c:42:x", "src/main.c:42"},
        {"a path behind a host", "a:b‸/c", "b/c"},
        {"the host before a path", "‸a:b/c", "a"},
        {"a path at the end of a sentence", "See /etc/host‸s.", "/etc/hosts"},
        {"no path without a slash", "f‸oo.txt:12:5", "foo.txt"},
        {"only slashes", "a /‸/ b", ""},

        {"an opening quote", "echo ‸\"it's here\"", "\"it's here\""},
        {"a closing quote", "echo \"it's here‸\"", "\"it's here\""},
        {"an apostrophe", "echo \"it‸'s here\"", ""},
        {"past an escaped quote", R"(x ‸"a\"b" c)", R"("a\"b")"},
        {"past an escaped escape", R"(x ‸"a\\" b" c)", R"("a\\")"},

        {"an opening bracket", "f‸(a[(0)], {b)}) c", "(a[(0)], {b)})"},
        {"a closing bracket", "f(a[(0‸)]) c", "(0)"},
        {"a bracket without a partner", "f‸(a", ""},
    };
    expectSelections(cases, {.cols = 80, .rows = 4});
}

// Addresses, paths and quoted texts go on over the edge of ten columns, but a plain word ends
// there: of 15 letters only the 5 in the second row are taken. In the case of the wide character,
// column 9 stays empty because "日" needs two cells, and that empty cell must neither end the path
// nor show up in its text. The last two cases differ in whether the word fills column 9 or stops
// before it.
TEST(WordSelection, FollowsExpressionsOverWrappedRows) {
    const WordCase cases[] = {
        {"a URL", "see http://exa‸mple.org/ now", "http://example.org/"},
        {"a path, from its second row", "x /aaaa/bbbb/cc‸cc y", "/aaaa/bbbb/cccc"},
        {"a quoted text", "say ‸\"a b c d e f\"", "\"a b c d e f\""},
        {"past the edge where a wide character found no room", "/aaaaaaaa日/‸b", "/aaaaaaaa日/b"},
        {"a word, only in its row", "aaaaaaaaaaaa‸aaa", "aaaaa"},
        {"a word that ends at the edge", "aaaaaa bb‸b", "bbb"},
        {"the word before the last column", "aaaaa bbb‸b", "bbbb"},
        {"a word that leaves out the last column", "aaaaa b‸bb+", "bbb"},
    };
    expectSelections(cases, {.cols = 10, .rows = 4});
}

TEST(WordSelection, TakesAWideCharacterByEitherHalf) {
    Screen screen({.cols = 10, .rows = 4});
    screen.feed("日本語 a");
    SelectionService selection(*screen);
    for (std::int64_t column = 0; column < 6; ++column) {
        selection.selectWordOrExpression({column, 0});
        EXPECT_EQ(selection.getSelectedText(), "日本語") << "column " << column;
        // The start is the first half of the first character, even when a second half was clicked.
        EXPECT_EQ(selection.start(), Position{}) << "column " << column;
    }
}

TEST(WordSelection, LooksUpAWordWithoutSelectingIt) {
    Screen screen({.cols = 10, .rows = 4});
    screen.feed("a 日本-語, b");
    const SelectionService selection(*screen);
    // Columns 2 and 3 are the two halves of "日", and 8 is the second half of "語". Column 6 is the
    // "-", which finds the whole word here, although clicking a joint selects nothing.
    for (const std::int64_t column : {2, 3, 6, 8}) {
        const auto word = selection.wordText({column, 0});
        ASSERT_TRUE(word) << "column " << column;
        EXPECT_EQ(word->text, "日本-語") << "column " << column;
        EXPECT_EQ(word->start, (Position{2, 0})) << "column " << column;
    }
    // In turn a blank, the comma, a column past the edge and a row past the last one.
    for (const Position nowhere : {Position{1, 0}, Position{9, 0}, Position{10, 0}, Position{0, 4}})
        EXPECT_FALSE(selection.wordText(nowhere)) << nowhere.debugDescription();
    EXPECT_FALSE(selection.isActive());
}

TEST(WordSelection, GrowsByWords) {
    Screen screen({.cols = 20, .rows = 4});
    screen.feed("one two three four\r\nfive six");
    SelectionService selection(*screen);
    // "three" covers columns 8 to 12. It stays selected as a whole in whichever direction the
    // selection then grows.
    selection.selectWordOrExpression({10, 0});
    ASSERT_EQ(selection.getSelectedText(), "three");
    selection.dragExtend({15, 0});
    EXPECT_EQ(selection.getSelectedText(), "three four");
    // Column 5 is inside "two", which is taken from its start, while "four" from the drag before
    // is given up.
    selection.dragExtend({5, 0});
    EXPECT_EQ(selection.getSelectedText(), "two three");
    selection.dragExtend({1, 1});
    EXPECT_EQ(selection.getSelectedText(), "three four\nfive");
    // A shift click also extends by words, and here it takes the end back from the second row to
    // "four".
    selection.shiftExtend({16, 0});
    EXPECT_EQ(selection.getSelectedText(), "three four");
}

} // namespace

} // namespace cobaltine
