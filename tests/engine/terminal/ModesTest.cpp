/*
 * Switches terminal modes and titles by escape sequences and checks what follows from three sides:
 * the replies a program gets, the calls its host hears, and the text, cursor and settings left
 * behind. Host ties these together. It is a test screen that also logs its callbacks as short
 * strings, and its helpers feed some input and return just the calls or replies which that input
 * caused. The tests cover reporting, saving and restoring, column changes, the alternate screen,
 * both kinds of reset, conformance levels and the title stack.
 */
#include "tests/engine/terminal/ScreenFixture.h"

#include "engine/terminal/Modes.h"

using namespace cobaltine;

namespace {

using Heard = std::vector<std::string>;

/// Keeps what a host hears.
struct Host : Screen {
    using Screen::Screen;
    // Grows with each logged callback in the order they come. heardOf empties it first, but feed
    // and repliesTo don't, so tests that call the terminal directly clear it by hand.
    Heard heard;

    void showCursor(Terminal&) override { heard.push_back("cursor shown"); }
    void hideCursor(Terminal&) override { heard.push_back("cursor hidden"); }
    void bufferActivated(Terminal&) override { heard.push_back("screen"); }
    void mouseModeChanged(Terminal&) override { heard.push_back("mouse"); }
    void colorChanged(Terminal&, std::optional<int>) override { heard.push_back("colors"); }
    void sizeChanged(Terminal&) override { heard.push_back("size"); }
    void cursorStyleChanged(Terminal&, CursorStyle) override { heard.push_back("cursor style"); }
    void synchronizedOutputChanged(Terminal&, bool active) override {
        heard.push_back(active ? "hold" : "go on");
    }
    void hostCurrentDirectoryUpdated(Terminal&) override { heard.push_back("directory"); }
    void setTerminalTitle(Terminal&, std::string_view title) override {
        heard.push_back("title " + std::string(title));
    }
    void setTerminalIconTitle(Terminal&, std::string_view title) override {
        heard.push_back("icon " + std::string(title));
    }

    Heard heardOf(std::string_view input) {
        heard.clear();
        feed(input);
        return heard;
    }
    // replies() holds everything since the start, so the part added by this input is cut off its
    // end.
    std::string repliesTo(std::string_view input) {
        const std::size_t before = replies().size();
        feed(input);
        return replies().substr(before);
    }
    // The mode comes with its question mark if it is a private one. The answer repeats it with 1
    // for set or 2 for reset: `?7` gives `?7;1$y` while lines wrap.
    std::string report(std::string_view mode) { return repliesTo("\033[" + std::string(mode) + "$p"); }
};

} // namespace

// What a program switches, it must also be able to ask for.
TEST(Modes, areReportedAsTheyWereSet) {
    // Each mode gets a new host, so one that switches the screen or changes the size can't disturb
    // the next. The numbers 4 and 12 appear in both lists, as the question mark makes them
    // different modes.
    for (const int mode : {1,    4,    5,    6,    7,    9,    12,   18,   19,   25,   35,   40,   41,
                           42,   45,   47,   66,   67,   69,   95,   1000, 1002, 1003, 1004, 1005, 1006,
                           1007, 1015, 1016, 1045, 1243, 2004, 2026, 2031, 2033, 2048, 2500, 2501}) {
        Host host;
        const std::string number = "?" + std::to_string(mode);
        host.feed("\033[" + number + "h");
        EXPECT_EQ(host.report(number), "\033[" + number + ";1$y");
        host.feed("\033[" + number + "l");
        EXPECT_EQ(host.report(number), "\033[" + number + ";2$y");
    }
    for (const int mode : {2, 4, 8, 12, 20}) {
        Host host;
        const std::string number = std::to_string(mode);
        host.feed("\033[" + number + "h");
        EXPECT_EQ(host.report(number), "\033[" + number + ";1$y");
        host.feed("\033[" + number + "l");
        EXPECT_EQ(host.report(number), "\033[" + number + ";2$y");
    }
}

TEST(Modes, tellTheHostWhatItMustDo) {
    Host host;
    EXPECT_EQ(host.heardOf("\033[?25l\033[?25l"), (Heard{"cursor hidden"}));
    // The cursor was hidden by the line before; entering the alternate screen this way shows it
    // again.
    EXPECT_EQ(host.heardOf("\033[?1049h"), (Heard{"cursor shown", "screen"}));
    EXPECT_EQ(host.heardOf("\033[?1049h\033[?47l\033[?47l"), (Heard{"screen", "screen", "screen"}))
        << "also when nothing changes";
    // Only a program that ends while the alternate screen is shown has something to leave behind.
    host.feed("\033[?1049h");
    host.heard.clear();
    host->programEnded();
    EXPECT_EQ(std::ranges::count(host.heard, "screen"), 1) << "the program left it behind";
    EXPECT_EQ(host.heardOf("\033[?5h\033[?5h\033[?5l"), (Heard{"colors", "colors"}));
    // Three modes but two calls. Mode 1000 takes the place of 9, while the encoding chosen by 1006
    // stays as it is.
    EXPECT_EQ(host.heardOf("\033[?9;1006h\033[?1000h"), (Heard{"mouse", "mouse"}));
    EXPECT_EQ(host->mouse.mode, MouseMode::vt200);
    EXPECT_EQ(host->mouse.protocol, MouseProtocolEncoding::sgr);
    // Four requests, two calls: repeating style 2 is silent, and 7 and 0 together cause one call.
    EXPECT_EQ(host.heardOf("\033[2 q\033[2 q\033[7 q\033[0 q"), (Heard{"cursor style", "cursor style"}));
    EXPECT_EQ(host->options().cursorStyle, CursorStyle::blinkBlock);
    // Switching on the focus and visibility reports answers at once with the present state; 2048
    // adds no reply here.
    EXPECT_EQ(host.repliesTo("\033[?1004h\033[?2033h\033[?2048h"), "\033[I\033[?999;1n");
    host->setTerminalFocus(false);
    host->setTerminalVisibility(TerminalVisibility::notVisible);
    // The second call changes nothing and must not report again, or the replies would end in two
    // visibility reports and the check below would fail.
    host->setTerminalVisibility(TerminalVisibility::notVisible);
    EXPECT_TRUE(host.replies().ends_with("\033[O\033[?999;2n")) << testing::PrintToString(host.replies());
}

TEST(Modes, areSavedAndRestored) {
    Host host;
    // Both modes are saved at their defaults, flipped and restored, so wrapping is on again and
    // bracketed paste off.
    EXPECT_EQ(host.repliesTo("\033[?7;2004s\033[?7l\033[?2004h\033[?7;2004r\033[?7$p\033[?2004$p"),
              "\033[?7;1$y\033[?2004;2$y");
    // Restoring twice shows that the saved value isn't used up. If it were, the second restore
    // would switch 2004 off, as it does for a mode that was never saved.
    EXPECT_EQ(
        host.repliesTo("\033[?2004;67h\033[?2004;67s\033[?2004;67l\033[?2004;67r\033[?2004;67r\033[?2004$p"),
        "\033[?2004;1$y");
    EXPECT_EQ(host.repliesTo("\033[?2026h\033[?2026r\033[?2026$p"), "\033[?2026;2$y") << "never saved";
    // Mode 1 is off when it is saved and on when it is restored. It stays on, so the restore
    // leaves it alone instead of resetting it.
    EXPECT_EQ(host.repliesTo("\033[?1s\033[?1h\033[?1r\033[?1$p"), "\033[?1;1$y")
        << "this one can't be saved";
    EXPECT_EQ(
        host.repliesTo("\033[?2500;2004h\033[?2500;2004s\033[!p\033[?2500;2004r\033[?2500$p\033[?2004$p"),
        "\033[?2500;2$y\033[?2004;1$y")
        << "a soft reset forgets what was saved of right-to-left text";
}

TEST(Modes, changeTheNumberOfColumns) {
    Host host({.cols = 100, .rows = 3});
    EXPECT_EQ(host.heardOf("text\033[?3h"), Heard{}) << "a program must allow it first";
    EXPECT_EQ(host->cols(), 100);
    // Mode 40 gives the permission. The change then also clears the text and drops the scrolling
    // margins, whose top would otherwise be row 1.
    EXPECT_EQ(host.heardOf("\033[?40h\033[2;3r\033[?3h"), (Heard{"size"}));
    EXPECT_EQ(host->cols(), 132);
    EXPECT_EQ(host.text(), "");
    EXPECT_EQ(host->buffer().scrollTop(), 0);
    // Mode 95 keeps the text through the change, yet the cursor still goes home.
    host.feed("text\033[?95h\033[?3l");
    EXPECT_EQ(host->cols(), 80);
    EXPECT_EQ(host.text(), "text");
    EXPECT_EQ(host.state().cursor, (Position{0, 0}));

    const Heard back = host.heardOf("\033c");
    EXPECT_EQ(host->cols(), 100) << "a full reset goes back to the host's";
    EXPECT_EQ(std::ranges::count(back, "size"), 1);
    // Modes of one sequence act in order, so 40 already permits 3. The 132 columns are the
    // program's until the host asks for the same size; after that a full reset has no width to go
    // back to.
    host.feed("\033[?40;3h");
    EXPECT_FALSE(host->hasSize({.cols = 132, .rows = 3}));
    host->resize({.cols = 132, .rows = 3});
    EXPECT_EQ(std::ranges::count(host.heardOf("\033c"), "size"), 0) << "which are as many by now";
    EXPECT_EQ(host->cols(), 132);
}

TEST(Modes, switchTheScreen) {
    // Screens here have 10 columns and 4 rows, positions are column and row from 0, and `|`
    // separates rows. An octal escape ends after three digits, so `\0337` is ESC and 7. In the
    // case of the saved cursor, entering stores column 4 of the main screen, ESC 7 stores another
    // place on the alternate one, and leaving still brings back column 4. In the last case level
    // 63 ignores the margins, so the cursor goes to column 0, not 2.
    const ScreenCase cases[] = {
        {"the alternate screen begins empty, with the cursor in its place",
         "main\033[?47hx",
         "    x",
         {5, 0}},
        {"and leaves the other one alone", "main\033[?1049halt\033[H\033[?1049l", "main", {4, 0}},
        {"its text stays", "\033[?47halt\033[?47l\033[?47h", "alt", {3, 0}},
        {"or is cleared on leaving", "\033[?47halt\033[?1047l\033[?47h", "", {3, 0}},
        {"or on the next program's arrival", "\033[?47halt\033[?47l\033[?1049h", "", {3, 0}},
        {"the saved cursor comes back last", "main\033[?1049h\033[3;3H\0337\033[?1049l", "main", {4, 0}},
        {"line feeds begin lines", "a\033[20h\nb\033[20l\nc", "a|b| c", {2, 2}},
        {"no wrapping", "\033[?7l0123456789ab", "012345678b", {9, 0}},
        {"old character sets end", "\033(0\033[?2hq", "q", {1, 0}},
        {"left and right margins need a VT400", "\033[63\"p\033[?69h\033[3;5s\033[E", "", {0, 1}},
    };
    expectScreens(cases);
}

// An editor was killed, and `less` comes next.
TEST(Modes, emptyTheAlternateScreenThatIsShown) {
    Screen screen;
    // The x lands in the last column and waits to wrap. Entering again clears the text but keeps
    // that waiting cursor and the margins: a top of 1 is the second row, counted from 0.
    screen.feed("\033[?1049hold\033[2;3r\033[3;10Hx\033[?1049h");
    EXPECT_EQ(screen.text(), "");
    const ScreenState state = screen.state();
    EXPECT_EQ(state.cursor, (Position{9, 2}));
    EXPECT_TRUE(state.waitsToWrap);
    EXPECT_EQ(screen->buffer().scrollTop(), 1);
}

TEST(Modes, returnToTheirDefaultsBySoftReset) {
    Host host;
    host.feed("ab\033[2;3r\033[3;4H\033[4h\033[?1;6;45;66;67;69h\033[?7;25l\033[1;44m\033[1\"q\033(0\033["
              "62\"p\033[?1049h");
    // Set once more on the alternate screen, which stays shown through the soft reset and is the
    // one checked below.
    host.feed("\033[2;3r\033[3;4H");
    EXPECT_EQ(host.heardOf("\033[!p"), (Heard{"colors", "cursor shown"}));
    EXPECT_EQ(host.repliesTo("\033[4$p"), "\033[4;2$y");
    for (const char* mode : {"1", "6", "45", "66", "67", "69"})
        EXPECT_EQ(host.report("?" + std::string(mode)), "\033[?" + std::string(mode) + ";2$y");
    for (const char* mode : {"7", "25", "47"})
        EXPECT_EQ(host.report("?" + std::string(mode)), "\033[?" + std::string(mode) + ";1$y");
    EXPECT_EQ(host->pen.attribute, Attribute{});
    EXPECT_EQ(host->buffer().scrollTop(), 0);
    EXPECT_EQ(host.state().cursor, (Position{3, 2})) << "the cursor stays";
    host.feed("\033[Hq");
    EXPECT_EQ(host.text(), "─") << "as do the designated character sets";
    EXPECT_FALSE(host->getCharData({0, 0})->isProtected);
}

// Someone types `reset` after an editor crashed.
TEST(Modes, returnToTheirDefaultsByFullReset) {
    Host host({.cols = 10, .rows = 4});
    // Five lines and the empty one behind them need six rows, so two of them go to the scrollback
    // of the four-row screen.
    host.feed("\033]2;title\a1\n2\n3\n4\n5\n\033[?1049htext\033[3;4H");
    host.feed("\033[3g\033[?1;4;5;6;45;95;1002;1004;1006;1045;2004;2026h\033[?7;25l\033[2;3r\033[1;44m\033("
              "0\0337\033[?2004s");
    host->hostCurrentDirectory = "file:///";
    const Heard heard = host.heardOf("\033c");
    EXPECT_EQ(std::ranges::count(heard, "mouse"), 1);
    EXPECT_EQ(std::ranges::count(heard, "cursor shown"), 1);
    EXPECT_EQ(std::ranges::count(heard, "colors"), 1);
    EXPECT_EQ(std::ranges::count(heard, "go on"), 1);
    // Only these two have a fixed place, at the very end; the size is tested first because of the
    // index.
    EXPECT_TRUE(heard.size() > 1 && heard[heard.size() - 2] == "screen" && heard.back() == "directory");
    for (const char* mode :
         {"1", "4", "5", "6", "45", "47", "95", "1002", "1004", "1006", "1045", "2004", "2026"})
        EXPECT_EQ(host.report("?" + std::string(mode)), "\033[?" + std::string(mode) + ";2$y");
    for (const char* mode : {"7", "25"})
        EXPECT_EQ(host.report("?" + std::string(mode)), "\033[?" + std::string(mode) + ";1$y");
    EXPECT_EQ(host.state().cursor, (Position{0, 0}));
    EXPECT_EQ(host->buffer().lines().count(), 4) << "the scrollback is gone, too";
    // Bracketed paste was saved while it was on. It is switched on again first, so if it is off
    // afterwards, the restore found nothing saved.
    host.feed("q\033[?2004h\033[?2004r");
    EXPECT_EQ(host.text(), "q");
    EXPECT_EQ(host->getCharData({0, 0})->attribute, Attribute{});
    EXPECT_FALSE(host->modes.bracketedPaste) << "nor is anything left of saved modes";
    EXPECT_EQ(*host->titles.window, "title");
    host.feed("\033[?47h");
    EXPECT_EQ(host.text(), "");
    // Restoring a cursor that was never saved goes home, and the tab then stops at column 8. With
    // the old cursor or the cleared tab stops, q would land elsewhere.
    host.feed("\033[3;4H\0338\tq");
    EXPECT_EQ(host.text(), "        q") << "the alternate screen has forgotten its cursor and tabs";
}

TEST(Modes, chooseTheFormOfReplies) {
    const struct {
        std::string_view level;
        TerminalConformance conformance;
        bool send8bit;
    } cases[] = {
        {"61;2", TerminalConformance::vt100, false}, {"65", TerminalConformance::vt500, true},
        {"63;1", TerminalConformance::vt300, false}, {"64;0", TerminalConformance::vt400, true},
        {"62;2", TerminalConformance::vt200, true},
    };
    for (const auto& [level, conformance, send8bit] : cases) {
        Host host;
        // 8-bit replies are switched on first, so a case that expects false shows that the level
        // switched them off. A second number of 1 does that, and level 61 does it even with a 2.
        host.feed("\033 G\033[" + std::string(level) + "\"p");
        EXPECT_EQ(host->modes.conformance, conformance) << level;
        EXPECT_EQ(host->modes.send8bit, send8bit) << level;
    }
}

TEST(Titles, areKeptOnAStack) {
    Host host;
    EXPECT_EQ(host.heardOf("\033]0;a\a\033]1;i\033\\\033]2\a"), (Heard{"title a", "icon i", "title "}));
    EXPECT_EQ(host.heardOf("\033]2;b\a\033[22;0t\033]2;c\a\033]1;j\a\033[23;0t"),
              (Heard{"title b", "title c", "icon j", "title b", "icon i"}));
    // The stacks are empty at first, so popping them is silent; one title comes back from all four
    // sequences.
    EXPECT_EQ(host.heardOf("\033[23;0t\033[22t\033[22;2t\033[23;0;0t"), (Heard{"title b"}));
    EXPECT_EQ(host.repliesTo("\033[20t\033[21t"), "\033]L\033\\\033]l\033\\") << "titles are never told";
    EXPECT_EQ(host.heardOf("\033]2;\xFF\a"), (Heard{"title "}));

    host.feed("\033]2;first\a\033[22;2t\033]2;x\a");
    // With `first` that makes 65 pushes onto a stack of 64. Of the 65 pops below, 64 bring back x
    // and the last one finds nothing.
    for (int i = 0; i < 64; ++i) host.feed("\033[22;2t");
    host.heard.clear();
    for (int i = 0; i < 65; ++i) host.feed("\033[23;2t");
    EXPECT_EQ(host.heard, Heard(64, "title x")) << "the oldest fell out";

    host.feed("\033[22;2t\033[23;2t\033[22;2t");
    EXPECT_EQ(host->titles.window, host->titles.windowStack.back()) << "a long title is kept only once";
}
