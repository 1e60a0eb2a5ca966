/*
 * Checks the text an input method is still composing, which TerminalPicture paints over the screen
 * without the terminal receiving it. Most tests compare pixels: one PaintedTerminal shows a screen
 * and gets the composed text through paintComposedText(), a second one has a matching text really
 * printed, and difference() must find no pixel that differs. A window is painted before the
 * composed text is laid on it, since that text goes on top of the finished picture. Another test
 * asks composedTextStart() for the place instead of comparing pictures.
 */
#include "tests/engine/glyphs/PaintedTerminal.h"

#include <gtest/gtest.h>

namespace cobaltine {

namespace {

using platform::Bitmap;

ComposedText plainText(std::u32string_view text) {
    return {.pieces = {{.text = std::u32string(text)}}};
}

struct ComposedCase {
    const char* what;
    const char* screen; ///< and where the cursor stands
    std::u32string_view text;
    const char* printed; ///< brings the screen to what has to be seen
};

// The printed text differs from the composed one where printing would do something else. On the
// last row \x1b[4;7H leaves two cells for three wide characters, so the text is expected one row
// higher, from row 3 on, while the screen beneath stays where it is. Behind a full last row it
// lands at the start of that same row. A bold inverse cell with colour 41 passes on the bright
// colour 101 but not the bold font. Control characters vanish, and what followed them stays as
// plain text.
const ComposedCase composed[] = {
    {"a word", "abc", U"日本", "日本"},
    {"over other text", "abcdef\x1b[1;2H", U"xyz", "xyz"},
    {"over half of a wide character", "a日本\x1b[1;2H", U"x", "x"},
    {"at the second half", "日本\x1b[1;2H", U"x", "x"},
    {"in a row that wraps", "\x1b[1;7H", U"日本", "日本"},
    {"no room for a wide character", "\x1b[1;8H", U"日本", "日本"},
    {"behind a full row", "12345678", U"한글", "한글"},
    {"over rows with text", "\x1b[2;1Hjjjjjjjj\x1b[3;1HÅÅÅÅ\x1b[1;5H", U"gÅgÅgÅ", "gÅgÅgÅ"},
    {"a letter that reaches out", "\x1b[2;3H", U"Å\u0301\u0302\u0303\u0323\u0324\u0325",
     "Å\u0301\u0302\u0303\u0323\u0324\u0325"},
    {"on a coloured cell", "\x1b[44mabc\x1b[m\x1b[1;2H", U"xy", "\x1b[44mxy"},
    {"on an inverse cell", "\x1b[7;31mabc\x1b[m\x1b[1;2H", U"x", "\x1b[7;31mx"},
    {"on a bold inverse cell", "\x1b[1;7;41mabc\x1b[m\x1b[1;2H", U"x", "\x1b[7;101mx"},
    {"an emoji", "", U"👩‍🚀!", "👩‍🚀!"},
    {"on the last row", "\x1b[4;7H", U"日本語", "\x1b[3;7H日本語"},
    {"behind the last cell", "\x1b[4;1H12345678", U"日", "\x1b[4;1H日"},
    {"letters of double width", "\x1b#6ab", U"日", "日"},
    {"from right to left", "abc ", U"שלום", "שלום"},
    {"in an empty row", "", U"אבג", "אבג"},
    {"behind text from right to left", "אבג ", U"דה", "דה"},
    {"Latin letters there", "אבג ab", U"c", "c"},
    {"over text from right to left", "אבגדה\x1b[1;2H", U"xy", "xy"},
    {"joined to the letter before it", "بب", U"ب", "ب"},
    {"from right to left over the edge", "אבגדהוז", U"חטיכ", "חטיכ"},
    {"behind a full row from right to left", "אבגדהוזח", U"ab", "ab"},
    {"below the first row of a text", "אבגדהוזח12", U"34", "34"},
    {"and on the last row", "\x1b[4;5H", U"אבגדהו", "\x1b[3;5Hאבגדהו"},
    {"where the program sets the order", "\x1b[8l\x1b[2 kab", U"cd", "cd"},
    {"a control character", "", U"a\x1b[2Jb\r\n\u009b2J", "a[2Jb2J"},
};

TEST(ComposedText, LooksAsIfItWerePrinted) {
    for (const ComposedCase& test : composed) {
        for (const double scale : pictureScales) {
            PaintedTerminal window({.cols = 8, .rows = 4}, scale);
            // Only this window has a caret; the expected one has none, so the pictures match only
            // if the caret does not show with the composed text.
            window.caret.emplace();
            window.feed(test.screen);
            window.paint();
            window.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
                window.picture.paintComposedText(snapshot, plainText(test.text));
            });

            PaintedTerminal expected({.cols = 8, .rows = 4}, scale);
            // Feeds the screen without painting it, so that shown() paints the final state in one
            // go.
            expected.feed(test.screen);
            EXPECT_EQ(difference(PaintedTerminal::composed(window.picture), expected.shown(test.printed)), "")
                << test.what << ", scale " << scale;
        }
    }
}

TEST(ComposedText, ShowsItsEndWhenItIsHigherThanTheView) {
    PaintedTerminal window({.cols = 4, .rows = 2}, 1);
    window.caret.emplace();
    window.paint();
    window.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
        // Fourteen letters fill rows of 4 as 1111, 2222, 3333 and 44. The view has two rows, so
        // the last two remain.
        window.picture.paintComposedText(snapshot, plainText(U"11112222333344"));
    });
    PaintedTerminal expected({.cols = 4, .rows = 2}, 1);
    EXPECT_EQ(difference(PaintedTerminal::composed(window.picture), expected.shown("333344")), "");
}

TEST(ComposedText, FollowsTheCursorAndLeavesTheViewWithIt) {
    PaintedTerminal window({.cols = 4, .rows = 2}, 1);
    // Prints the text, composes one wide character at the cursor and returns the column and row
    // where it starts.
    const auto start = [&](std::string_view text) {
        window.feed(text);
        window.paint();
        window.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
            window.picture.paintComposedText(snapshot, plainText(U"日"));
        });
        const platform::PixelRect rect = window.picture.composedTextStart();
        return std::pair(rect.x / window.cellWidth(), rect.y / window.cellHeight());
    };
    EXPECT_EQ(start("a"), std::pair(1, 0));
    EXPECT_EQ(start("\r\nab"), std::pair(2, 1));
    // After "abc" one cell of the last row is left, too few for a wide character. It would wrap
    // below the view, so it starts at column 0 of the last row.
    EXPECT_EQ(start("c"), std::pair(0, 1)); // from the last cell on it moves up
    window.feed("\r\n\r\n");
    // The two line feeds pushed rows into the history; showing its top puts the cursor below the
    // view.
    window.withTerminal([](Terminal& terminal) { terminal.buffer().setYDisp(0); });
    start("");
    EXPECT_TRUE(window.picture.composedTextStart().isEmpty());
}

TEST(ComposedText, TakesTheFormatsOfTheInputMethod) {
    PaintedTerminal window({.cols = 4, .rows = 1}, 1);
    window.paint();
    const auto white = Attribute::Color::trueColor(255, 255, 255);
    const auto red = Attribute::Color::trueColor(255, 0, 0);
    // A foreground without a background is not used: b is expected in the colours of the screen,
    // and only c, which has both, gets its own.
    const ComposedText text{.pieces = {{.text = U"a", .underline = UnderlineStyle::single},
                                       {.text = U"b", .foreground = red}, // without a background
                                       {.text = U"c", .background = white, .foreground = red}}};
    window.owner.withSnapshot(
        [&](const TerminalSnapshot& snapshot) { window.picture.paintComposedText(snapshot, text); });
    PaintedTerminal expected({.cols = 4, .rows = 1}, 1);
    const Bitmap printed = expected.shown("\x1b[4ma\x1b[mb\x1b[48;2;255;255;255;38;2;255;0;0mc");
    EXPECT_EQ(difference(PaintedTerminal::composed(window.picture), printed), "");
}

} // namespace

} // namespace cobaltine
