#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

namespace {

constexpr Terminal::Size size{.cols = 6, .rows = 4};
constexpr std::string_view letters = "abcdef\r\nghijkl\r\nmnopqr\r\nstuvwx";

using CellColor = Attribute::Color;

CellColor background(Screen& screen, Position at) {
    const BufferLine& line = screen->buffer().lines()[screen->buffer().yBase() + at.row];
    return line.arena()->attribute(line[at.col]).bg;
}

} // namespace

TEST(Erase, clearsPartsOfTheScreen) {
    const ScreenCase cases[] = {
        {"to the end", "\033[2;3H\033[J", "abcdef|gh", {2, 1}},
        {"up to the cursor", "\033[2;3H\033[1J", "|   jkl|mnopqr|stuvwx", {2, 1}},
        {"everything", "\033[2;3H\033[2J", "", {2, 1}},
        {"a number that means nothing", "\033[2;3H\033[7J", "abcdef|ghijkl|mnopqr|stuvwx", {2, 1}},
        {"the line to its end", "\033[2;3H\033[K", "abcdef|gh|mnopqr|stuvwx", {2, 1}},
        {"the line up to the cursor", "\033[2;3H\033[1K", "abcdef|   jkl|mnopqr|stuvwx", {2, 1}},
        {"the line", "\033[2;3H\033[2K", "abcdef||mnopqr|stuvwx", {2, 1}},
        {"a few characters", "\033[2;3H\033[2X", "abcdef|gh  kl|mnopqr|stuvwx", {2, 1}},
        {"more than there are", "\033[2;3H\033[99X", "abcdef|gh|mnopqr|stuvwx", {2, 1}},
        {"nothing behind a full line", "\033[K.", "ghijkl|mnopqr|stuvwx|~.", {1, 3}},
        {"the last character where no text wraps", "\033[?7l\033[K.", "abcdef|ghijkl|mnopqr|stuvw.", {5, 3}},
    };
    expectScreens(cases, size, letters);
}

TEST(Erase, leavesNoHalfCharacters) {
    const ScreenCase cases[] = {
        {"up to the first half", "漢字\033[1G\033[1K", "  字", {0, 0}},
        {"from the second half", "漢字\033[2G\033[K", "", {1, 0}},
        {"between", "漢字ab\033[2G\033[2X", "    ab", {1, 0}},
    };
    expectScreens(cases, size);
}

TEST(Erase, cutsTextThatWentOn) {
    const ScreenCase cases[] = {
        {"a line that lost its end", "abcdefgh\033[1;3H\033[K", "ab|+gh", {2, 0}},
        {"a line that lost its beginning", "abcdefgh\033[2;2H\033[1K", "abcdef|~", {1, 1}},
        {"a line that lost all above it", "abcdefgh\033[1;6H\033[1J", "|gh", {5, 0}},
        {"the end from the start of a line", "abcdefgh\033[2H\033[J", "abcdef", {0, 1}},
        {"the end from inside a line", "abcdefgh\033[2;2H\033[J", "abcdef|~g", {1, 1}},
    };
    expectScreens(cases, size);
}

TEST(Erase, sparesProtectedCharacters) {
    const ScreenCase cases[] = {
        {"when a program asks for that", "\033[1\"qab\033[0\"qcd\033[?2J", "ab", {4, 0}},
        {"in one line", "a\033[1\"qb\033[\"qcd\033[2;1Hx\033[H\033[?K", " b|x", {0, 0}},
        {"also where a character became wide",
         "\033[1\"q\u2764\uFE0F\033[\"qx\033[?2K",
         "\u2764\uFE0F",
         {3, 0}},
        {"but not otherwise", "\033[1\"qab\033[0\"qcd\033[2J", "", {4, 0}},
        {"a kind of protection that nobody knows", "\033[1\"q\033[3\"qab\033[?2J", "ab", {2, 0}},
        {"the other way to protect holds always", "\033Vab\033Wcd\033[2J\033[H\033[9X", "ab", {0, 0}},
        {"what moved away is gone", "\033Vab\033Wcd\033[2;1Hxy\033[1;4H\033[J", "abc", {3, 0}},
    };
    expectScreens(cases, size);
}

TEST(Erase, dropsTheScrollbackOnly) {
    Screen screen(size);
    screen.feed(letters).feed("\r\nyz\033[3J");
    EXPECT_EQ(screen.text(), "ghijkl|mnopqr|stuvwx|yz");
    EXPECT_EQ(screen->buffer().lines().count(), 4);
    EXPECT_EQ(screen->buffer().yBase(), 0);
}

TEST(Erase, adjustsThePicture) {
    Screen screen(size);
    screen.feed("\033[2;3r\033[?6h\033[31;1m\033#8");
    EXPECT_EQ(screen.text(), "EEEEEE|EEEEEE|EEEEEE|EEEEEE");
    EXPECT_EQ(screen.state().cursor, (Position{0, 0})) << "the region is the whole screen again";
    const BufferLine& line = screen->buffer().lines()[0];
    EXPECT_EQ(line.charData(0).attribute, (Attribute{.fg = CellColor::ansi256(1)}));
}

// What comes into view is blue, but for another screen.
TEST(Erase, leavesTheBackgroundOfThePen) {
    const CellColor blue = CellColor::ansi256(4);
    const CellColor none;
    struct {
        const char* name;
        std::string_view input;
        Position at;
        CellColor background;
    } const cases[] = {
        {"erased line", "\033[K", {5, 0}, blue},
        {"erased screen", "\033[2J", {5, 3}, blue},
        {"inserted characters", "\033[@", {0, 0}, blue},
        {"deleted characters", "\033[P", {5, 0}, blue},
        {"inserted lines", "\033[L", {3, 0}, blue},
        {"deleted lines", "\033[M", {3, 3}, blue},
        {"inserted columns", "\033['}", {0, 2}, blue},
        {"a line feed", "\033[4H\n", {3, 3}, blue},
        {"an index", "\033[4H\033D", {3, 3}, blue},
        {"a reverse index", "\033M", {3, 0}, blue},
        {"scrolled up into the scrollback", "\033[S", {3, 3}, blue},
        {"scrolled up in a region", "\033[2;3r\033[S", {3, 2}, blue},
        {"scrolled up between margins", "\033[?69h\033[2;4s\033[S", {3, 3}, blue},
        {"scrolled down", "\033[T", {3, 0}, blue},
        {"scrolled down between margins", "\033[?69h\033[2;4s\033[T", {3, 0}, blue},
        {"a new alternate screen", "\033[?1049h", {3, 3}, none},
        {"the same once more", "\033[?1049h\033[J\033[?1049h", {3, 3}, none},
    };
    for (const auto& [name, input, at, color] : cases) {
        Screen screen(size);
        screen.feed(letters).feed("\033[H\033[1;31;44m").feed(input);
        EXPECT_EQ(background(screen, at), color) << name;
    }
}

TEST(Erase, reachesWhatANarrowScreenHides) {
    Screen screen({.cols = 10, .rows = 2});
    screen.feed("\033[?1049h0123456789\r\nabcdefghij");
    screen->resize({.cols = 5, .rows = 2});
    screen.feed("\033[H\033[K");
    screen->resize({.cols = 10, .rows = 2});
    EXPECT_EQ(screen.text(), "|abcdefghij") << "only what was not erased comes back";
}
