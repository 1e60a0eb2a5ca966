#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

TEST(BasicControls, moveTheCursorLine) {
    const ScreenCase cases[] = {
        {"a line feed keeps the column", "ab\nc", "ab|  c", {3, 1}},
        {"and returns in new-line mode", "\x1B[20hab\nc", "ab|c", {1, 1}},
        {"a line feed ends the wrapped text", "0123456789ab\x1B[H\n", "0123456789|ab", {0, 1}},
        {"backspace stops at the edge", "a\b\b\bb", "b", {1, 0}},
        {"backspace goes on above when asked to", "\x1B[?45h0123456789a\b\b", "0123456789|~a", {9, 0}},
        {"a tab stops at the edge", "a\t\tb", "a        b", {9, 0}},
        {"a tab does nothing to a full line", "0123456789\tb", "0123456789|~b", {1, 1}},
        {"a carriage return goes to the margin", "\x1B[?69h\x1B[3;7s\x1B[1;5Ha\rb", "  b a", {3, 0}},
        {"or to the edge from left of it", "\x1B[?69h\x1B[3;7s\x1B[1;2H\rb", "b", {1, 0}},
    };
    expectScreens(cases);
}

TEST(BasicControls, scrollOnlyTheRegion) {
    const std::string_view lines = "1\r\n2\r\n3\r\n4\x1B[2;3r";
    const auto after = [&](std::string_view input) {
        Screen screen;
        return screen.feed(lines).feed(input).text();
    };
    EXPECT_EQ(after("\x1B[3;1H\n"), "1|3||4");
    EXPECT_EQ(after("\x1B[4;1H\n"), "1|2|3|4") << "below the region nothing scrolls";
    EXPECT_EQ(after("\x1B[2;1H\x1BM"), "1||2|4");
    EXPECT_EQ(after("\x1B[3;1H0123456789a"), "1|0123456789|~a|4");
    EXPECT_EQ(after("\x1B[4;1H0123456789a"), "1|2|3|a123456789") << "text below the region stays in its row";
    EXPECT_EQ(after("\x1B[?69h\x1B[1;5s\x1B[3;8H\n"), "1|2|3|4") << "nor does it outside the margins";
    EXPECT_EQ(after("\x1B[r\x1B[?69h\x1B[2;5s\x1B[1;1HaB\x1B[4;2H\n"), "a|2|3|4");
}

TEST(BasicControls, keepTheViewOnItsTextWhileTheScrollbackIsFull) {
    TerminalOptions options;
    options.scrollback = 3;
    Screen screen({.cols = 4, .rows = 2}, options);
    screen.feed("1\r\n2\r\n3\r\n4\r\n5");
    EXPECT_EQ(screen.row(-3) + screen.row(-1), "13");
    screen->userScrolling = true;
    screen->buffer().setYDisp(2);
    screen.feed("\r\n6");
    EXPECT_EQ(screen->getText({0, 0}), "3");
    EXPECT_EQ(screen->buffer().linesTop(), 1);
    screen.feed("\r\n7\r\n8\r\n9");
    EXPECT_EQ(screen->getTopVisibleRow(), 0) << "its text is gone";

    screen->clearScrollback();
    EXPECT_EQ(screen.text(), "8|9");
    EXPECT_EQ(screen->buffer().lines().count(), 2);
}
