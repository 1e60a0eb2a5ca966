/*
 * Prints text on small test screens and checks which cells it fills and where the cursor ends.
 * Most tests are tables of input, expected rows and cursor position, covering wrapping, UTF-8
 * decoding, joined characters, margins and insertion. The others read single cells to compare
 * whole alphabets with the width table, and to see that the storage for joined characters stays
 * bounded and survives heavy use.
 */
#include "engine/terminal/GraphemeJoining.h"
#include "platform/Text.h"
#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

TEST(Printing, wrapsAtTheEdge) {
    // A `~` or `+` stands before a row that text wrapped into. In the last case the second wide
    // character covers columns 1 and 2, which are the right half of one character and the left
    // half of the next, so both lose their other half and columns 0 and 3 turn blank.
    const ScreenCase cases[] = {
        {"a full line waits to wrap", "0123456789", "0123456789", {9, 0}},
        {"the next character wraps", "0123456789a", "0123456789|~a", {1, 1}},
        {"a wide character that doesn't fit leaves a gap", "012345678漢", "012345678|~漢", {2, 1}},
        {"which is no full line when the text ends earlier", "0\x1B[1;10H漢", "0|+漢", {2, 1}},
        {"the screen scrolls", "1\r\n2\r\n3\r\n0123456789a", "2|3|0123456789|~a", {1, 3}},
        {"half a wide character is blanked", "漢字\x1B[2Gx", " x字", {2, 0}},
        {"on both sides", "漢字\x1B[2G語", " 語", {3, 0}},
    };
    expectScreens(cases);
}

TEST(Printing, readsWhateverComesAsUtf8) {
    // A byte that can't be part of a UTF-8 character is read as Latin-1: 0xF2 calls for
    // continuation bytes, but `=` is none, so it shows as ò and the `=` is kept.
    const ScreenCase cases[] = {
        {"several lengths", "é€😀", "é€😀", {4, 0}},
        {"old encodings keep the text behind them", "\xF2=22", "ò=22", {4, 0}},
        {"a stray continuation byte", "a\xA9", "a©", {2, 0}},
        {"an overlong form", "\xC0\xAF", "À¯", {2, 0}},
        {"a surrogate", "\xED\xA0\x80.", "í.", {2, 0}},
        {"controls of one and of two bytes show nothing", "a\x7F\x85\xC2\x85z", "az", {2, 0}},
        {"line drawing", "\x1B(0lqk\x1B(B q", "┌─┐ q", {5, 0}},
    };
    expectScreens(cases);
}

/// These rows of characters are printed by vector code that doesn't look at the tables of properties.
TEST(Printing, givesEveryLetterOfAnAlphabetOneCell) {
    for (char32_t first = 0xC0; first < 0x480; first += 0x40) {
        if (first >= 0x300 && first < 0x380) continue; // has marks
        std::string letters;
        for (char32_t letter = first; letter < first + 0x40; ++letter) {
            ASSERT_EQ(columnsAlone(letter), 1) << std::hex << std::uint32_t{letter};
            platform::appendScalar(letters, letter);
        }
        // The x and 64 letters make 65 cells, which fill 13 rows of 5, 5 rows of 13 or one of 65.
        // Nothing scrolls away, and the loops below find text in each cell they read.
        for (const std::int64_t cols : {5, 13, 65}) { // all divide 65
            Screen screen({.cols = cols, .rows = 13});
            screen.feed("x" + letters);
            std::string shown;
            for (std::int64_t row = 0; row < 65 / cols; ++row)
                for (std::int64_t col = 0; col < cols; ++col) shown += *screen->getText({col, row});
            EXPECT_EQ(shown, "x" + letters) << cols << " columns";
        }
    }
}

TEST(Printing, joinsWhatBelongsToOneCharacter) {
    // The cursor tells the width. A heart alone takes one column and its emoji form two, so with
    // the full stop it ends at 3. At the edge the heart first fits into column 9, then grows and
    // has to move to the next row as a whole.
    const ScreenCase cases[] = {
        {"a mark joins its letter", "e\u0301.", "e\u0301.", {2, 0}},
        {"a mark alone shows nothing", "\u0301e", "e", {1, 0}},
        {"a mark joins after the cursor moved", "e\x1B[5G\x1B[2G\u0301", "e\u0301", {1, 0}},
        {"a family", "👨\u200D👩\u200D👧.", "👨\u200D👩\u200D👧.", {3, 0}},
        {"a skin tone", "👍🏽.", "👍🏽.", {3, 0}},
        {"a skin tone after a letter", "a🏽.", "a🏽.", {4, 0}},
        {"two flags", "🇺🇸🇩🇪.", "🇺🇸🇩🇪.", {5, 0}},
        {"a heart becomes an emoji", "\u2764\uFE0F.", "\u2764\uFE0F.", {3, 0}},
        {"a watch becomes text", "\u231A\uFE0E.", "\u231A\uFE0E.", {2, 0}},
        {"a letter has no emoji form", "a\uFE0F.", "a.", {2, 0}},
        {"a conjunct", "\u0915\u094D\u0937.", "\u0915\u094D\u0937.", {3, 0}},
        {"a spacing vowel sign", "\u0915\u093E.", "\u0915\u093E.", {3, 0}},
        {"Hangul spelled out", "\u1100\u1161.", "\u1100\u1161.", {3, 0}},
        {"no room for an emoji at the edge", "012345678\u2764\uFE0F", "012345678|~\u2764\uFE0F", {2, 1}},
    };
    expectScreens(cases);
}

TEST(Printing, obeysMarginsAndInsertion) {
    // Margins 3 to 6 are columns 2 to 5 here, so `abcd` fills them and `ef` goes on at column 2 of
    // the next row. With insertion and a right margin of 4, the x pushes d out, while e and f
    // beyond the margin stay.
    const ScreenCase cases[] = {
        {"text wraps at the margins", "\x1B[?69h\x1B[3;6s\x1B[1;3Habcdef", "  abcd|+  ef", {4, 1}},
        {"right of the margin the edge counts", "\x1B[?69h\x1B[3;6s\x1B[1;8Habcd", "       abc|+  d", {3, 1}},
        {"insertion moves text aside", "abc\x1B[4h\x1B[1;2Hxy", "axybc", {3, 0}},
        {"up to the margin", "abcdef\x1B[?69h\x1B[1;4s\x1B[4h\x1B[1;2Hx", "axbcef", {2, 0}},
        {"and not right of it", "abcdefgh\x1B[?69h\x1B[1;4s\x1B[4h\x1B[1;6Hx", "abcdexgh", {6, 0}},
        {"a wide character without room leaves the one at the edge",
         "\x1B[9G漢\x1B[10G字",
         "        漢|~字",
         {2, 1}},
        {"without wrap-around the last column is written over", "\x1B[?7l0123456789ab", "012345678b", {9, 0}},
        {"and a wide character finds no room there", "\x1B[?7l012345678漢", "012345678", {9, 0}},
    };
    expectScreens(cases);
}

TEST(Printing, boundsWhatOneCellHolds) {
    Screen screen;
    std::string marks = "e";
    for (int i = 0; i < 60'000; ++i) marks += "\u0301";
    screen.feed(marks).feed("x");
    EXPECT_EQ(screen->getCharData({0, 0})->graphemeScalarValues.size(), CellArena::maximumClusterLength);
    EXPECT_EQ(screen->getText({1, 0}), "x");
    // The cluster grew mark by mark, but its shorter forms must not pile up in the arena.
    EXPECT_LE(screen->buffer().cellArena()->graphemeCount(), 64);
}

TEST(Printing, goesOnJoiningWhenAllClustersWereUsedOnce) {
    Screen screen;
    const auto joined = [&](char32_t first, char32_t second) {
        std::string text;
        platform::appendScalar(text, first);
        platform::appendScalar(text, second);
        return text;
    };
    // This row isn't touched again, so its color shows whether old cells survive when the arena
    // runs out of numbers. The 70,000 pairs that follow all overwrite the same two columns of the
    // row below.
    screen.feed("\x1B[31mred\r\n");
    // More pairs of letter and mark than the arena has numbers for.
    for (char32_t letter = 0x4E00; letter < 0x4E00 + 700; ++letter)
        for (char32_t mark = 0x0300; mark < 0x0300 + 100; ++mark) screen.feed("\r" + joined(letter, mark));
    EXPECT_EQ(screen->getText({0, 1}), joined(0x4E00 + 699, 0x0300 + 99));
    screen.feed("x");
    EXPECT_EQ(screen->getCharData({2, 1})->attribute.fg, Attribute::Color::ansi256(1));
    EXPECT_EQ(screen->getCharData({0, 0})->attribute.fg, Attribute::Color::ansi256(1));
}
