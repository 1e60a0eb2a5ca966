#include "engine/terminal/CursorMotion.h"
#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

// Every case ends with the cursor on the spot; most print nothing.

TEST(CursorMotion, staysOnTheScreen) {
    const ScreenCase cases[] = {
        {"up", "\033[4;5H\033[2A", "", {4, 1}},
        {"0 counts as 1", "\033[4;5H\033[0A", "", {4, 2}},
        {"up too far", "\033[4;5H\033[99A", "", {4, 0}},
        {"down too far", "\033[99B", "", {0, 3}},
        {"right", "\033[3C", "", {3, 0}},
        {"right too far, whatever stands before the letter", "\033[?99C", "", {9, 0}},
        {"left too far", "\033[5G\033[99D", "", {0, 0}},
        {"lines down", "\033[5G\033[2E", "", {0, 2}},
        {"lines up", "\033[4;5H\033[2F", "", {0, 1}},
        {"home", "\033[4;5H\033[H", "", {0, 0}},
        {"zeros are home, too", "\033[4;5H\033[0;0H", "", {0, 0}},
        {"beyond the corner", "\033[99;99H", "", {9, 3}},
        {"row and column alone", "\033[3d\033[4G", "", {3, 2}},
        {"the same by other names", "\033[2;3f\033[7`", "", {6, 1}},
        {"relative", "\033[2;3H\033[2a\033[1e", "", {4, 2}},
    };
    expectScreens(cases);
}

TEST(CursorMotion, endsTheWaitToWrap) {
    const ScreenCase cases[] = {
        {"to the right", "\033[Cx", "012345678x", {9, 0}},
        {"backspace", "\bx", "01234567x9", {9, 0}},
        {"line feed", "\nx", "0123456789|         x", {9, 1}},
        {"index", "\033Dx", "0123456789|         x", {9, 1}},
        {"reverse index", "\033Mx", "         x|0123456789", {9, 0}},
        {"inserted line", "\033[Lx", "         x|0123456789", {9, 0}},
        {"deleted line", "\033[Mx", "         x", {9, 0}},
        {"what moves nothing lets it wait",
         "\033[1m\0337\033[?25h\033[6nx",
         "0123456789|~x",
         {1, 1},
         "\033[1;10R"},
    };
    expectScreens(cases, {.cols = 10, .rows = 4}, "0123456789");
}

TEST(CursorMotion, respectsTheScrollRegionFromInside) {
    const ScreenCase cases[] = {
        {"up from inside", "\033[3H\033[9A", "", {0, 1}},
        {"up from below", "\033[4H\033[9A", "", {0, 1}},
        {"up from above", "\033[1H\033[9A", "", {0, 0}},
        {"down from inside", "\033[2H\033[9B", "", {0, 2}},
        {"down from above", "\033[1H\033[9B", "", {0, 2}},
        {"down from below", "\033[4H\033[9B", "", {0, 3}},
        {"absolute rows know no region", "\033[4d", "", {0, 3}},
        {"but in origin mode they do", "\033[?6h\033[9d", "", {0, 2}},
        {"origin mode moves home", "\033[?6h\033[H", "", {0, 1}},
        {"and holds the cursor", "\033[?6h\033[9;9H", "", {8, 2}},
        {"though one sequence leaves the region", "\033[?6h\033[9;9f", "", {8, 3}},
        {"switching origin mode moves nothing", "\033[4;4H\033[?6h", "", {3, 3}},
    };
    expectScreens(cases, {.cols = 10, .rows = 4}, "\033[2;3r");
}

TEST(CursorMotion, respectsMarginsFromInside) {
    const ScreenCase cases[] = {
        {"right from inside", "\033[4G\033[9C", "", {5, 0}},
        {"right from beyond", "\033[8G\033[9C", "", {9, 0}},
        {"left from inside", "\033[4G\033[9D", "", {2, 0}},
        {"left from beyond", "\033[2G\033[9D", "", {0, 0}},
        {"the next line begins at the margin", "\033[8G\033[E", "", {2, 1}},
        {"columns count from the edge", "\033[2G", "", {1, 0}},
        {"in origin mode from the margin, up to the other one", "\033[?6h\033[9G", "", {5, 0}},
        {"carriage return from inside", "\033[5G\r", "", {2, 0}},
        {"carriage return from outside", "\033[2G\r", "", {0, 0}},
        {"backspace stops at the margin", "\033[4G\b\b\b", "", {2, 0}},
        {"tabs end at the margin", "\033[3G\t", "", {5, 0}},
        {"backspace outside of it", "\033[2G\b", "", {0, 0}},
        {"no margins left", "\033[?69l\033[4G\033[9C", "", {9, 0}},
        {"nor on the other screen", "\033[?47h\033[?69l\033[?47l\033[E", "", {0, 1}},
        {"nor behind a cursor that was saved without",
         "\033[?69l\0337\033[?69h\033[3;6s\0338\033[E",
         "",
         {0, 1}},
        {"impossible margins change nothing", "\033[7;4s\033[4G\033[9C", "", {5, 0}},
        {"a margin without an end", "\033[4s\033[2G\033[E", "", {3, 1}},
    };
    expectScreens(cases, {.cols = 10, .rows = 4}, "\033[?69h\033[3;6s");
}

TEST(CursorMotion, stopsAtTabs) {
    const ScreenCase cases[] = {
        {"every eight columns", "a\tb", "a       b", {9, 0}},
        {"several", "\033[2I", "", {16, 0}},
        {"beyond the last one", "\033[9I", "", {19, 0}},
        {"back", "\033[19G\033[2Z", "", {8, 0}},
        {"back too far", "\033[19G\033[99Z", "", {0, 0}},
        {"a stop of one's own", "\033[4G\033H\r\t", "", {3, 0}},
        {"one stop cleared", "\033[9G\033[g\r\t", "", {16, 0}},
        {"all stops cleared", "\033[3g\r\t", "", {19, 0}},
        {"a number that means nothing", "\033[9G\033[2g\r\t", "", {8, 0}},
        {"a tab does not wrap", "01234567890123456789\tx", "01234567890123456789|~x", {1, 1}},
        {"unless that was asked for",
         "\033[?41h01234567890123456789\tx",
         "01234567890123456789|~        x",
         {9, 1}},
    };
    expectScreens(cases, {.cols = 20, .rows = 2});
}

TEST(CursorMotion, wrapsBackward) {
    const ScreenCase cases[] = {
        {"the wait to wrap is a step", "\033[?45h0123456789\033[Dx", "012345678x", {9, 0}},
        {"into a full line", "\033[?45h0123456789a\b\b", "0123456789|~a", {9, 0}},
        {"several lines at once",
         "\033[?45h0123456789012345678901\033[13D",
         "0123456789|~0123456789|~01",
         {9, 0}},
        {"not over a line break", "\033[?45ha\r\nb\033[9D", "a|b", {0, 1}},
        {"unless that was asked for", "\033[?1045ha\r\nb\033[2D", "a|b", {9, 0}},
        {"and then from the top to the bottom", "\033[?1045h\b", "", {9, 3}},
        {"or round the scroll region", "\033[?1045h\033[2;3r\033[2H\b", "", {9, 2}},
        {"not without wrapping forward", "\033[?45h0123456789a\033[?7l\b\b", "0123456789|~a", {0, 1}},
    };
    expectScreens(cases);

    Screen screen;
    screen.feed("\033[?1045h");
    reverseWrapBackward(*screen, 1'000'000'000'000'000'007);
    EXPECT_EQ(screen.state().cursor, (Position{3, 3})) << "without taking each step";
}

TEST(CursorMotion, returnsToASavedPlace) {
    const ScreenCase cases[] = {
        {"as VT100 programs do", "\033[2;3H\0337\033[H\0338", "", {2, 1}},
        {"as others do", "\033[2;3H\033[s\033[H\033[u", "", {2, 1}},
        {"by a mode", "\033[2;3H\033[?1048h\033[H\033[?1048l", "", {2, 1}},
        {"with margins asked for, nothing is saved", "\033[2;3H\033[5;6s\033[H\0338", "", {0, 0}},
        {"waiting to wrap, as before", "0123456789\0337\033[H\0338a", "0123456789|~a", {1, 1}},
        {"with origin mode", "\033[2;3r\033[?6h\0337\033[?6l\0338\033[H", "", {0, 1}},
        {"with the character set", "\033(0\0337\033(B\0338q", "─", {1, 0}},
        {"each screen saves its own", "\033[2;3H\0337\033[?47h\033[3;4H\0337\033[?47l\0338", "", {2, 1}},
    };
    expectScreens(cases);

    Screen screen;
    screen.feed("\033[2;9H\0337\033[H");
    screen->resize({.cols = 5, .rows = 1});
    EXPECT_EQ(screen.feed("\0338").state().cursor, (Position{4, 0})) << "on a smaller screen";
}
