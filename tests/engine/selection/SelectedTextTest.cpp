/*
 * Checks what text a selection yields and whether it survives output. The tests feed escape
 * sequences to a small screen, select by cell positions and read the text back, as a running
 * selection and as a block. For survival, the output is fed inside keepWhileUnchanged, after which
 * the selection must either be inactive or still hold its text. Fixed cases cover the known kinds
 * of change, and a seeded random generator mixes them over many screens.
 */
#include "engine/selection/SelectionService.h"

#include "tests/engine/terminal/ScreenFixture.h"

#include <random>
#include <regex>

namespace cobaltine {

namespace {

constexpr Terminal::Size size{.cols = 10, .rows = 4};

struct TextCase {
    const char* name;
    std::string_view input;
    Position start, end; ///< pointed at, as a drag does
    std::string_view text;
    std::string_view blockText;
};

// The end is exclusive except in the last column: {1, 0} to {2, 1} over "abc" and "def" gives "bc"
// and "de", and as a block only column 1 of both rows, "b" and "e". A drag to column 9 of 10
// includes that cell. A wrapped row joins the next one without a line break, but a block breaks
// after each row. Written spaces at the end are kept in a running selection and dropped in a
// block. A wide character is taken whole if either of its halves is covered.
TEST(SelectedText, IsWhatACopyGives) {
    const TextCase cases[] = {
        {"empty cells after the text", "ab\r\ncd", {0, 0}, {8, 0}, "ab", "ab"},
        {"written spaces", "ab   ", {0, 0}, {8, 0}, "ab   ", "ab"},
        {"a gap", "a\x1b[3Cb", {0, 0}, {8, 0}, "a   b", "a   b"},
        {"a line break", "abc\r\ndef", {1, 0}, {2, 1}, "bc\nde", "b\ne"},
        {"a wrapped line", "abcdefghijklm", {1, 0}, {2, 1}, "bcdefghijkl", "b\nl"},
        {"to the last column", "abcdefghij", {1, 0}, {9, 0}, "bcdefghij", "bcdefghij"},
        {"to the last column of another row",
         "abcdefghijklmnopqrst",
         {8, 0},
         {9, 1},
         "ijklmnopqrst",
         "ij\nst"},
        {"an empty row between", "ab\r\n\r\ncd", {0, 0}, {2, 2}, "ab\n\ncd", "ab\n\ncd"},
        {"empty rows at the end", "ab", {0, 0}, {2, 2}, "ab", "ab\n\n"},
        {"from the second half of a wide character", "日本語", {1, 0}, {4, 0}, "日本", "日本"},
        {"through the first half of a wide character", "日本語", {2, 0}, {5, 0}, "本語", "本語"},
    };
    for (const TextCase& expected : cases) {
        Screen screen(size);
        screen.feed(expected.input);
        SelectionService selection(*screen);
        selection.startSelection(expected.start);
        selection.dragExtend(expected.end);
        EXPECT_EQ(selection.getSelectedText(), expected.text) << expected.name;
        selection.startBlockSelection(expected.start);
        selection.dragExtend(expected.end);
        EXPECT_EQ(selection.getSelectedText(), expected.blockText) << expected.name << ", as a block";
    }
}

TEST(SelectedText, EndsWithTheScreenThatBecameNarrower) {
    Screen screen(size);
    // The alternate screen is cut by the resize, not wrapped anew: of "abcdefghij" the first four
    // cells remain, and "klm" still follows as the wrapped rest, hence "abcdklm".
    screen.feed("\x1b[?1049h\x1b[Habcdefghijklm");
    screen->resize({.cols = 4, .rows = 4});
    SelectionService selection(*screen);
    selection.selectAll();
    EXPECT_EQ(selection.getSelectedText(), "abcdklm");
    selection.startBlockSelection({1, 0});
    selection.dragExtend({3, 1});
    EXPECT_EQ(selection.getSelectedText(), "bcd\nlm");
}

// A selection is tied to its cells with their colours, not to a place on the screen. It moves
// along when its row scrolls, even into the scrollback, but ends when the row leaves a region that
// starts below the top of the screen, since that row is lost. Writing the same text in the same
// colours over it does no harm.
TEST(SelectedText, ASelectionStaysWhileItsTextDoes) {
    struct Case {
        const char* name;
        std::string_view output;
        bool stays;
    };
    // The selection covers "cd" in the second of four rows.
    const Case cases[] = {
        {"output elsewhere", "\x1b[4Hxyz", true},
        {"output in the same row", "\x1b[2;6Hxyz", true},
        {"the same text again", "\x1b[2;3Hcd", true},
        {"other text", "\x1b[2;3Hcx", false},
        {"another colour", "\x1b[2;3H\x1b[31mcd", false},
        {"scrolling", "\x1b[4H\n\n\n\n\n\n", true},
        {"scrolling in a region", "\x1b[1;3r\x1b[3H\n", true},
        {"scrolling out of a region", "\x1b[2;3r\x1b[3H\n", false},
        {"the other screen", "\x1b[?1049h", false},
        {"a reset",
         "\x1b"
         "c",
         false},
    };
    for (const Case& expected : cases) {
        Screen screen(size);
        screen.feed("\r\nabcdef");
        SelectionService selection(*screen);
        selection.setSelection({2, 1}, {4, 1});
        // The output has to arrive inside the callback, so that the selection is judged across the
        // change.
        selection.keepWhileUnchanged([&] { screen.feed(expected.output); });
        EXPECT_EQ(selection.isActive(), expected.stays) << expected.name;
        if (expected.stays) EXPECT_EQ(selection.getSelectedText(), "cd") << expected.name;
    }
}

TEST(SelectedText, ASelectionInTheScrollbackEndsWhenItsRowsComeBackToTheScreen) {
    TerminalOptions options;
    options.scrollback = 10;
    Screen screen(size, options);
    screen.feed("old\r\n\n\n\n\n\n");
    SelectionService selection(*screen);
    selection.select(0);
    ASSERT_EQ(selection.getSelectedText(), "old");
    selection.keepWhileUnchanged([&] { screen.feed("\x1b[Hmore\x1b[4H"); });
    EXPECT_TRUE(selection.isActive());
    selection.keepWhileUnchanged([&] { // all in one piece of output, on a host that obeys at once
        // With ten rows the scrollback returns to the screen, where "new" overwrites "old" before
        // the screen shrinks again. Only the state after all three steps is compared, so the
        // selection must not pass for unchanged.
        screen->resize({.cols = 10, .rows = 10});
        screen.feed("\x1b[Hnew\x1b[10H");
        screen->resize(size);
    });
    EXPECT_FALSE(selection.isActive()) << selection.getSelectedText();
}

/// The text without what depends on cells outside it.
std::string essence(const std::string& text) {
    static const std::regex rowEnds(" +(?=\n|$)"), lastRows("\n+$");
    // Blanks go first: a last row of blanks would otherwise keep the line breaks before it from
    // being the end of the text.
    return std::regex_replace(std::regex_replace(text, rowEnds, ""), lastRows, "");
}

class RandomOutput {
  public:
    explicit RandomOutput(unsigned seed) : random_(seed) {}

    std::int64_t below(std::int64_t limit) {
        // The result runs from 0 to limit - 1, so the limit must be positive. The numbers come
        // straight from the generator, whose sequence the standard fixes, so a seed reported by a
        // failure can be run again.
        return static_cast<std::int64_t>(random_() % static_cast<unsigned>(limit));
    }
    std::string next() {
        std::string output;
        for (int i = 0; i < 4; ++i) output += nextPiece();
        return output;
    }

  private:
    std::string number(std::int64_t limit) { return std::to_string(below(limit)); }
    char oneOf(std::string_view characters) {
        return characters[static_cast<std::size_t>(below(static_cast<std::int64_t>(characters.size())))];
    }
    std::string nextPiece() {
        // The numbers 11 to 15 fall to the default, so about a third of the pieces are plain
        // letters.
        switch (below(16)) {
        case 0: return "\r\n";
        case 1: return "\x1b[" + number(5) + ";" + number(11) + "H";
        case 2: return "日本";
        case 3: return "\x1b[" + number(4) + oneOf("KJXPLM@ST");
        case 4: return "\x1b[" + number(3) + ";" + number(5) + "r";
        // Mode 69 has to be on first, because without it this final "s" saves the cursor instead
        // of setting the left and right margins.
        case 5: return "\x1b[?69h\x1b[" + number(4) + ";" + number(11) + "s";
        case 6: return "\x1b[?69l";
        case 7: return "\x1bM";
        case 8: return std::string("\x1b[?7") + oneOf("hl");
        case 10: return "\u0301";
        case 9: return std::string("\x1b[?1049") + oneOf("hl");
        default: return std::string(static_cast<std::size_t>(below(9)), oneOf("abcdefgh")) + " ";
        }
    }

    std::mt19937 random_;
};

TEST(SelectedText, IsTheSameAfterAnyOutputOrTheSelectionIsGone) {
    int kept = 0;
    for (unsigned seed = 0; seed < 2000; ++seed) {
        RandomOutput random(seed);
        TerminalOptions options;
        options.scrollback = 6;
        Screen screen(size, options);
        for (int i = 0; i < 10; ++i) screen.feed(random.next());
        SelectionService selection(*screen, {.exclusiveEnd = random.below(2) == 0});
        const auto anywhere = [&] {
            // Rows include the scrollback, so a selection may begin or end above the screen.
            return Position{random.below(size.cols), random.below(screen->buffer().lines().count())};
        };
        switch (random.below(4)) {
        case 0: selection.selectWordOrExpression(anywhere()); break;
        case 1: selection.select(anywhere().row); break;
        case 2: selection.startBlockSelection(anywhere()); break;
        default: selection.startSelection(anywhere()); break;
        }
        if (random.below(4) > 0) selection.dragExtend(anywhere());

        const std::string before = selection.getSelectedText();
        for (int i = 0; i < 4; ++i) {
            const std::string output = random.next();
            selection.keepWhileUnchanged([&] { screen.feed(output); });
            if (!selection.isActive()) break;
            ++kept;
            // Compared with the text from before the first output, so small changes cannot add up
            // unnoticed.
            ASSERT_EQ(essence(selection.getSelectedText()), essence(before))
                << "seed " << seed << ", after " << testing::PrintToString(output)
                << testing::PrintToString(screen.state()) << selection.debugDescription();
        }
    }
    EXPECT_GT(kept, 1000); // the outputs leave room to go wrong
}

} // namespace

} // namespace cobaltine
