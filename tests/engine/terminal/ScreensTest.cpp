#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

TEST(Screens, knowWhetherAProgramHasAllOfThem) {
    const struct {
        const char* what;
        const char* output;
        bool hasFullScreenProgram;
    } cases[] = {
        {"an editor", "\033[?1049h", true},
        {"it has ended", "\033[?1049h\033[?1h\033[3;1H~\033[?1l\033[?1049l", false},
        {"tmux on the normal screen", "\033[?1h\033[H\033[2J\r\n\r\n[0] sh\033[1;1H$ ", true},
        {"its shell lists files", "\033[?1h\033[H\033[2J\r\n\r\n[0] sh\033[1;1H$ \r\na b\033[A\033[2C", true},
        {"it has ended", "\033[?1h\033[H\033[2J\r\n\r\n[0] sh\033[1;1H$ \033[?1l", false},
        {"a shell lists files below its line", "\033[J$ \033[?1h\r\na b\033[J\033[A\033[2C", false},
        {"it was cleared", "\r\n$ \033[?1h\033[H\033[2J\033[J$ ", false},
        {"and puts the cursor where it stands", "\r\n$ \033[?1h\033[H\033[2J\033[1;1H$ ", false},
        {"after a pager", "1\r\n2\033[1;1H0\r\n2\r\n(END)\r\n\033[?1h>>> ", false},
        {"with a clock in the corner", "\r\n\033[J\0337\033[1;6H12:00\0338$ \033[?1h", false},
    };
    for (const auto& each : cases) {
        Screen screen;
        screen.feed(each.output);
        EXPECT_EQ(screen->hasFullScreenProgram(), each.hasFullScreenProgram)
            << each.what << ": " << each.output;
    }
}

TEST(Screens, areResizedWhenTheyAreSeen) {
    Screen screen({.cols = 10, .rows = 4});
    screen.feed("0123456789abc\r\n$ \0337\r\n\r\n\033[?1049h\033[Hediting\033[2;2H");
    screen->resize({.cols = 5, .rows = 3});
    EXPECT_EQ(screen.text(), "editi") << "the alternate screen keeps its rows and cuts them";
    EXPECT_EQ(screen->normalBuffer().cols(), 10);
    screen.feed("\033[?47l");
    EXPECT_EQ(screen->buffer().cols(), 5);
    EXPECT_EQ(screen->buffer().rows(), 3);
    std::string text;
    for (std::int64_t row = -screen->buffer().yBase(); row < 3; ++row) text += screen.row(row) + "|";
    EXPECT_EQ(text, "01234|~56789|~abc|$|||") << "the other one is laid out anew";
}

TEST(Screens, keepTheSavedCursorOnItsText) {
    const struct {
        Terminal::Size size;
        const char* text;
    } cases[] = {{{.cols = 10, .rows = 3}, "3!|456789|$"},
                 {{.cols = 3, .rows = 5}, "2|3!|456|~789|$"},
                 {{.cols = 6, .rows = 5}, "1|2|3!|456789|$"}};
    for (const auto& [size, text] : cases) {
        Screen screen({.cols = 4, .rows = 6});
        screen.feed("1\r\n2\r\n3\0337\r\n456789\r\n$");
        screen->resize(size);
        EXPECT_EQ(screen.feed("\0338!").text(), text);
    }
}

// A shell counts the rows of before when it goes up to draw its prompt anew.
TEST(Screens, letAShellAnswerANewWidth) {
    const struct {
        const char* name;
        const char* prompt;
        std::vector<std::int64_t> widths;
        const char* answer;
        const char* text; ///< with the scrollback
    } cases[] = {
        {"narrower", "0123456789\r\n$ ls", {8}, "\r\033[A\033[J01234567\r\n$ ls", "1|2|3|4|01234567|$ ls"},
        {"in steps", "0123456789\r\n$ ls", {8, 5, 4}, "\r\033[A\033[J0123\r\n$ ls", "1|2|3|4|0123|$ ls"},
        {"and back", "0123456789\r\n$ ls", {4, 10}, "\r\033[A\033[J0\r\n$ ls", "1|2|3|4|0|$ ls"},
        {"row by row",
         "0123456\r\nabcdefg\r\n$",
         {5},
         "\r\033[A\033[A01\033[K\r\nab\033[K\r\n$\033[J",
         "1|2|3|4|01|ab|$"},
        {"wider",
         "0123456789abc\r\n$ ls",
         {15},
         "\r\033[2A\033[J0123456789abc\r\n$ ls",
         "1|2|3|4|0123456789abc|$ ls"},
        {"only the last line", "0123456789\r\n$ ls", {8}, "\r\033[K$ ls", "1|2|3|4|01234567|~89|$ ls"},
        {"and later go up", "0123456789\r\n$ ls", {8}, "\r\033[K$ ls\r\033[A!", "1|2|3|4|01234567|~!9|$ ls"},
        {"after output without an end",
         "0123456789abcdefghijkl$ ls",
         {9, 8},
         "\r\033[K$ ls",
         "1|2|3|4|01234567|~89abcdef|~ghij|$ ls"},
        {"and wider",
         "0123456789abcdefghijkl$ ls",
         {15},
         "\r\033[K$ ls",
         "1|2|3|4|0123456789abcde|~fghij|$ ls"},
        {"of two rows",
         "0123456789abc$ ls -l --all",
         {8},
         "\r\033[K\r\033[A\033[K\r$ ls -l --all",
         "1|2|3|4|01234567|~89|$ ls -l|~--all"},
        {"of one row that were two",
         "0123456789$ ls -l --all\r\033[K\033[A\r\033[K$ ls -l",
         {15},
         "\r\033[K$ ls -l",
         "1|2|3|4|0123456789|$ ls -l"},
        {"too late for a command",
         "$ 23456789abcdefghijkl\r\033[K\033[A\033[K\033[A$ ls\033[K",
         {15},
         "\r\nabc",
         "1|2|3|4|$ ls|abc"},
        {"while it does so", "$ ls -l --all\r\033[K\r\033[A", {8}, "\033[K$ ls", "1|2|3|4|$ ls"},
        {"in a line of several rows",
         "$ 23456789abcdefghijkl\033[A",
         {15},
         "\r\r\n\r\033[K\r\033[A\033[K\r\033[A\033[K\r$ 23456789abcdefghijkl",
         "1|2|3|4|$ 23456789abcde|~fghijkl"},
        {"whose rows all fit on one", "$ 23456789abcdefghijkl", {30}, "\r\033[2A\033[J$ ls", "1|2|3|4|$ ls"},
        {"a program without a line editor", "$ 2345678", {5}, "9", "1|2|3|4|$ 234|~56789"},
        {"one that ends its line", "0123456789abc", {8}, "\r\n$", "1|2|3|4|01234567|~89abc|$"},
        {"one that was about to", "0123456789abc\r", {15, 8}, "\n$", "1|2|3|4|01234567|~89abc|$"},
        {"one that goes on below", "abcdefghi\r\nABC\033[A", {5}, "\r\nX", "1|2|3|4|abcde|~fghi|XBC"},
        {"one that shows how far it is", "[#######.]", {8}, "\r[######]", "1|2|3|4|[######]"},
    };
    for (const auto& [name, prompt, widths, answer, text] : cases) {
        Screen screen({.cols = 10, .rows = 5});
        screen.feed("1\r\n2\r\n3\r\n4\r\n").feed(prompt);
        for (const std::int64_t cols : widths) screen->resize({.cols = cols, .rows = 5});
        screen.feed(answer);
        std::string all;
        for (std::int64_t row = -screen->buffer().yBase(); row < 5; ++row) all += screen.row(row) + "|";
        all.erase(all.find_last_not_of('|') + 1);
        EXPECT_EQ(all, text) << name << testing::PrintToString(screen.state());
    }
}

TEST(Screens, hearOfAnUpdateOnceForEachFeed) {
    Screen screen;
    const auto& counters = screen->synchronizedOutput.counters;
    screen.feed("\033[?2026h\033[?2026l");
    EXPECT_EQ(counters, SynchronizedOutput::WatchdogCounters{}) << "over before anybody could miss its end";
    screen.feed("\033[?2026h\033[?2026l\033[?2026h");
    screen.feed("\033[?2026h");
    EXPECT_EQ(counters, (SynchronizedOutput::WatchdogCounters{.armed = 1, .rearmed = 1}));
    screen->resize({.cols = 20, .rows = 4});
    EXPECT_FALSE(screen->synchronizedOutput.active) << "a new size ends the update";
    EXPECT_EQ(counters, (SynchronizedOutput::WatchdogCounters{.armed = 1, .rearmed = 1, .cancelled = 1}));
}
