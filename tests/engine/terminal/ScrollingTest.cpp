#include "tests/engine/terminal/ScreenFixture.h"

#include "engine/selection/SelectionService.h"

using namespace cobaltine;

namespace {

constexpr Terminal::Size size{.cols = 6, .rows = 4};
constexpr std::string_view letters = "abcdef\r\nghijkl\r\nmnopqr\r\nstuvwx\033[H";

} // namespace

TEST(Scrolling, movesTheScreen) {
    const ScreenCase cases[] = {
        {"up", "\033[S", "ghijkl|mnopqr|stuvwx", {0, 0}},
        {"0 counts as 1", "\033[0S", "ghijkl|mnopqr|stuvwx", {0, 0}},
        {"down", "\033[2T", "||abcdef|ghijkl", {0, 0}},
        {"down too far", "\033[99T", "", {0, 0}},
        {"by a line feed", "\033[4;3H\n", "ghijkl|mnopqr|stuvwx", {2, 3}},
        {"by an index", "\033[4;3H\033D", "ghijkl|mnopqr|stuvwx", {2, 3}},
        {"by a next line", "\033[4;3H\033E", "ghijkl|mnopqr|stuvwx", {0, 3}},
        {"by a reverse index", "\033[1;3H\033M", "|abcdef|ghijkl|mnopqr", {2, 0}},
        {"a question about graphics is no scroll",
         "\033[?1;1;0S\033[?P",
         "abcdef|ghijkl|mnopqr|stuvwx",
         {0, 0}},
    };
    expectScreens(cases, size, letters);
}

TEST(Scrolling, keepsToTheRegion) {
    const ScreenCase cases[] = {
        {"up", "\033[S", "abcdef|mnopqr||stuvwx", {0, 0}},
        {"up by more than it holds", "\033[9S", "abcdef|||stuvwx", {0, 0}},
        {"down", "\033[T", "abcdef||ghijkl|stuvwx", {0, 0}},
        {"by a line feed", "\033[3H\n", "abcdef|mnopqr||stuvwx", {0, 2}},
        {"by a reverse index", "\033[2H\033M", "abcdef||ghijkl|stuvwx", {0, 1}},
        {"a line feed below it moves the cursor",
         "\033[3;2H\033[?6l\033[4H\n",
         "abcdef|ghijkl|mnopqr|stuvwx",
         {0, 3}},
        {"a reverse index above it, too", "\033M", "abcdef|ghijkl|mnopqr|stuvwx", {0, 0}},
        {"one line is no region", "\033[2;2r\033[4H\n", "abcdef|ghijkl|mnopqr|stuvwx", {0, 3}},
        {"the whole screen again", "\033[r\033[4H\n", "ghijkl|mnopqr|stuvwx", {0, 3}},
    };
    expectScreens(cases, size, std::string(letters) + "\033[2;3r");
}

TEST(Scrolling, keepsToTheMargins) {
    const ScreenCase cases[] = {
        {"up", "\033[S", "ahijef|gnopkl|mtuvqr|s   wx", {0, 0}},
        {"down", "\033[2T", "a   ef|g   kl|mbcdqr|shijwx", {0, 0}},
        {"by a line feed", "\033[4;3H\n", "ahijef|gnopkl|mtuvqr|s   wx", {2, 3}},
        {"not by one outside", "\033[4;1H\n\033[4;6H\033D", "abcdef|ghijkl|mnopqr|stuvwx", {5, 3}},
        {"by a reverse index", "\033[1;3H\033M", "a   ef|gbcdkl|mhijqr|snopwx", {2, 0}},
        {"not by one outside", "\033[1;1H\033M\033[1;6H\033M", "abcdef|ghijkl|mnopqr|stuvwx", {5, 0}},
        {"wide characters at the edges are cut", "\033[H漢\033[S", " hijef|gnopkl|mtuvqr|s   wx", {2, 0}},
    };
    expectScreens(cases, size, std::string(letters) + "\033[?69h\033[2;4s");
}

TEST(Scrolling, keepsWhatLeavesAtTheTop) {
    Screen screen(size, {.scrollback = 2});
    screen.feed(letters).feed("\033[1;3r\033[S");
    EXPECT_EQ(screen.text(), "ghijkl|mnopqr||stuvwx") << "the last line is outside the region";
    EXPECT_EQ(screen.row(-1), "abcdef");
    screen.feed("\033[2S");
    EXPECT_EQ(screen.row(-1), "mnopqr");
    EXPECT_EQ(screen.row(-2), "ghijkl");
    EXPECT_EQ(screen->buffer().linesTop(), 1) << "one line is lost";
    EXPECT_EQ(screen.text(), "|||stuvwx");
}

TEST(Scrolling, leavesTheViewWhereTheUserReads) {
    Screen screen(size, {.scrollback = 3});
    screen.feed(letters).feed("\033[4H\n1\n");
    screen->userScrolling = true;
    screen->buffer().setYDisp(1);
    const auto firstRow = [&] { return screen->getCharacter({0, 0}).value_or(""); };
    EXPECT_EQ(firstRow(), "g");
    screen.feed("\n\n");
    EXPECT_EQ(firstRow(), "g") << "the text moved up in the buffer, and the view with it";
    screen.feed("\n\n\n");
    EXPECT_EQ(screen->buffer().yDisp(), 0) << "it is gone";
    screen->userScrolling = false;
    screen.feed("\n");
    EXPECT_EQ(screen->buffer().yDisp(), 3);

    for (const char* clearing : {"\033[3J", "\033c"}) {
        screen->userScrolling = true;
        screen->buffer().setYDisp(1);
        screen.feed(clearing).feed("\033[4H\n\n");
        EXPECT_EQ(screen->buffer().yDisp(), 2) << "nothing is left to read but what comes";
    }
}

TEST(Scrolling, endsTheScrollbackWhenTheHostWants) {
    Screen screen(size, {.scrollback = 10});
    screen.feed(letters).feed("\033[4H\n\n\n\033[?1049h");
    screen->changeScrollback(1);
    EXPECT_EQ(screen->normalBuffer().yBase(), 1);
    screen->clearScrollback();
    screen.feed("\033[?1049l");
    EXPECT_EQ(screen->buffer().lines().count(), 4);
    EXPECT_EQ(screen.text(), "stuvwx");
}

TEST(Scrolling, takesSelectionsAlong) {
    const struct {
        const char* name;
        std::string_view input;
        bool isLost = false; ///< with its text
    } cases[] = {
        {"line feeds", "\033[4H\n\n"},
        {"line feeds that fill the scrollback", "\033[4H\n\n\n\n\n\n"},
        {"until it is lost", "\033[4H\n\n\n\n\n\n\n", true},
        {"line feeds above it", "\033[1;2r\033[2H\n"},
        {"more of them than the scrollback holds", "\033[1;2r\033[2H\n\n\n\n\n\n\n"},
        {"line feeds in a region", "\033[2;4r\033[4H\n"},
        {"a reverse index", "\033M"},
        {"scrolling up", "\033[2S"},
        {"scrolling up in a region", "\033[2;4r\033[S"},
        {"scrolling down", "\033[T"},
        {"scrolling down too far", "\033[2T", true},
        {"an inserted line", "\033[2H\033[L"},
        {"a deleted line", "\033[2H\033[M"},
        {"its own line deleted", "\033[3H\033[M", true},
        {"no more scrollback", "\033[4H\n\033[3J"},
        {"columns that move", "\033[?69h\033[2;4s\033[S", true},
        {"a full reset", "\033c", true},
    };
    for (const auto& [name, input, isLost] : cases) {
        Screen screen(size, {.scrollback = 4});
        screen.feed(letters);
        SelectionService selection(*screen);
        selection.select(2);
        screen.feed(input);
        EXPECT_EQ(selection.isActive(), !isLost) << name;
        if (!isLost) {
            EXPECT_EQ(screen.row(selection.start().row - screen->buffer().yBase()), "mnopqr") << name;
        }
    }
}
