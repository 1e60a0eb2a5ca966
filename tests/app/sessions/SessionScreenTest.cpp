#include "app/sessions/SessionScreen.h"

#include "engine/terminal/Terminal.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace tidewell;

namespace {

/// What the rules read after a program has printed the text.
SessionScreen screenAfter(std::string_view output,
                          cobaltine::TerminalOptions options = {.cols = 20, .rows = 6}) {
    const auto terminal = std::make_shared<cobaltine::Terminal>(nullptr, options);
    const std::lock_guard guard(terminal->terminalLock);
    terminal->feed(output);
    return SessionScreen::of(*terminal);
}

struct LineCase {
    const char* what;
    std::string_view output;
    std::string_view beforeCursor;
    std::string_view behindCursor = {};
};

const LineCase lines[] = {
    {"a prompt with a command", "x\r\nme$ ls -l", "me$ ls -l"},
    {"what was typed, with its last space", "me$ ls ", "me$ ls "},
    {"a proposal in grey behind the cursor", "me> rm -rf /srv/old\x1b[7D", "me> rm -rf /", "srv/old"},
    {"a command that the terminal has wrapped", "me$ 34567890123456789012345678",
     "me$ 34567890123456789012345678"},
    {"one that the shell itself has wrapped", "me> 3456789012345678\r\n9012", "me> 34567890123456789012"},
    {"the cursor in the first of two rows", "me$ 34567890123456789012\x1b[A", "me$ ", "34567890123456789012"},
    {"the last column, where the next character wraps", "me$ 4567890123456789", "me$ 4567890123456789"},
    {"wide characters, one of them too wide for the row", "me$ 456789012345678日本",
     "me$ 456789012345678日本"},
    {"cells that were skipped", "a\x1b[5Gb\x1b[8G", "a   b  "},
    {"a line above that ends before the edge", "1234567890123456789\r\nme$ ", "me$ "},
};

struct StyleCase {
    const char* what;
    std::string_view output;
    std::optional<std::string_view> before; ///< the last style
};

const StyleCase styles[] = {
    {"a proposal at the cursor", "me> rm /\x1b[90msrv/old\x1b[9G", "me> rm /"},
    {"further behind it", "me> rm /\x1b[90msrv/old\x1b[5G", "me> rm /"},
    {"in the next row", "me> rm /567890123456\x1b[90msrv\x1b[2;1H", "me> rm /567890123456"},
    {"before a prompt at the right edge", "me> rm /\x1b[90msrv\x1b[16G\x1b[32m12:30\x1b[9G", "me> rm /"},
    {"none", "\x1b[32mme>\x1b[m rm /srv\x1b[9G", {}},
    {"none behind half of a wide character", "me> 日本\x1b[D", {}},
};

struct Question {
    std::string_view output;
    std::string_view question;
};

const Question questions[] = {
    {"x\r\n[sudo] password for me: ", "[sudo] password for me:"},
    {"Password:", "Password:"},
    {"Password:   ", ""}, // somebody has typed, or moved the cursor
    {"Password: \x1b[3D", ""},
    {"Password:\r\n", ""},
    {"Password: \x1b[H", ""},
    {"I have wrapped, and so has the password:", "password:"}, // no more than the cursor's own row
};

} // namespace

TEST(SessionScreen, holdsTheLineAtTheCursor) {
    for (const LineCase& example : lines) {
        SCOPED_TRACE(example.what);
        const SessionScreen screen = screenAfter(example.output);
        EXPECT_EQ(screen.beforeCursor(), example.beforeCursor);
        EXPECT_EQ(screen.behindCursor(), example.behindCursor);
    }
}

TEST(SessionScreen, tellsWhereTheLastStyleBehindTheCursorBegins) {
    for (const StyleCase& example : styles) {
        SCOPED_TRACE(example.what);
        const SessionScreen screen = screenAfter(example.output);
        ASSERT_EQ(screen.lastStyle.has_value(), example.before.has_value());
        if (example.before) EXPECT_EQ(screen.upTo(*screen.lastStyle).line, *example.before);
    }
}

TEST(SessionScreen, readsTheLiveScreenAndTheRowsAbove) {
    const auto terminal = std::make_shared<cobaltine::Terminal>(
        nullptr, cobaltine::TerminalOptions{.cols = 20, .rows = 3, .scrollback = 100});
    const std::lock_guard guard(terminal->terminalLock);
    terminal->feed("1\r\n2\r\n3\r\n4\r\n5\r\nme$ ls");
    terminal->buffer().setYDisp(0); // the user reads what is far above
    const SessionScreen screen = SessionScreen::of(*terminal);
    EXPECT_EQ(screen.line, "me$ ls");
    EXPECT_THAT(screen.above, testing::ElementsAre("3", "4", "5"));
    EXPECT_FALSE(screen.isAlternate);

    terminal->feed("\x1b[?1049h\x1b[Hfull");
    EXPECT_TRUE(SessionScreen::of(*terminal).isAlternate);
    EXPECT_EQ(SessionScreen::of(*terminal).line, "full");
}

TEST(SessionScreen, readsACommandWholeHoweverManyLinesItHas) {
    const auto terminal = std::make_shared<cobaltine::Terminal>(
        nullptr, cobaltine::TerminalOptions{.cols = 20, .rows = 3, .scrollback = 100});
    const std::lock_guard guard(terminal->terminalLock);
    terminal->feed("~ ❯ true\r\n~ ❯ ssh there with a long way\r\n1\r\n2\r\n3\r\n4");
    const auto beginsWithPrompt = [](std::string_view row) { return row.starts_with("~ ❯ "); };
    const SessionScreen whole = SessionScreen::of(*terminal, beginsWithPrompt);
    EXPECT_THAT(whole.above, testing::ElementsAre("~ ❯ ssh there with a long way", "1", "2", "3"));
    EXPECT_EQ(whole, SessionScreen::of(*terminal)) << "the same is shown";
    EXPECT_THAT(SessionScreen::of(*terminal).above, testing::ElementsAre("1", "2", "3"));
    EXPECT_THAT(SessionScreen::of(*terminal, [](std::string_view) { return false; }).above,
                testing::ElementsAre("1", "2", "3"));
    terminal->feed("\r\n~ ❯ ls");
    EXPECT_THAT(SessionScreen::of(*terminal, beginsWithPrompt).above, testing::ElementsAre("2", "3", "4"));
    terminal->feed("\r\n12345678901234567890\r\n~ ❯ ls"); // output that fills its last row
    EXPECT_EQ(SessionScreen::of(*terminal, beginsWithPrompt).line, "~ ❯ ls");
    terminal->feed("\r\n~ ❯ w\x1b[15Gme@web\r\nme@db:~$ ls"); // a prompt that goes on at the right edge
    EXPECT_EQ(SessionScreen::of(*terminal, beginsWithPrompt).line, "me@db:~$ ls");
    terminal->feed("\r\n~ ❯ cut -d '\t' /e\r\ntc/passwd"); // which the shell has broken itself
    EXPECT_EQ(SessionScreen::of(*terminal, beginsWithPrompt).line, "~ ❯ cut -d '    ' /etc/passwd");

    const std::string prompt = "~             me@web❯ "; // in two rows, the upper one full
    terminal->feed("\r\n~             me@web\r\n❯ ssh db\r\n1\r\n2\r\n3\r\n4");
    const auto begins = [&](std::string_view row) { return row.starts_with(prompt); };
    EXPECT_THAT(SessionScreen::of(*terminal, begins).above,
                testing::ElementsAre(prompt + "ssh db", "1", "2", "3"));
}

/// It is read at every key.
TEST(SessionScreen, seeksNoCommandThroughTheWholeScrollback) {
    const auto terminal = std::make_shared<cobaltine::Terminal>(
        nullptr, cobaltine::TerminalOptions{.cols = 20, .rows = 3, .scrollback = 10'000});
    const std::lock_guard guard(terminal->terminalLock);
    for (int line = 0; line < 5000; ++line) terminal->feed("text\r\n");
    std::int64_t rows = 0;
    SessionScreen::of(*terminal, [&](std::string_view) { return ++rows, false; });
    EXPECT_LE(rows, SessionScreen::longestCommand + 1);
}

TEST(SessionScreen, knowsAQuestionByTheCursorRightBehindIt) {
    for (const Question& example : questions)
        EXPECT_EQ(screenAfter(example.output, {.cols = 30, .rows = 6}).question(), example.question)
            << example.output;
}

TEST(SessionScreen, findsACommandBehindItsPrompt) {
    const SessionScreen screen = screenAfter("me@h ~> rm -rf /srv\x1b[3D", {.cols = 80, .rows = 6});
    EXPECT_EQ(screen.prompt(), "me@h ~> ");
    EXPECT_EQ(screen.commandBeforeCursor(), "rm -rf /");
    EXPECT_EQ(screen.wholeCommand(), "rm -rf /srv");
    EXPECT_TRUE(screen.showsAtPrompt("rm -rf / "));
    EXPECT_FALSE(screen.showsAtPrompt("-rf /"));
    EXPECT_FALSE(screen.showsAtPrompt(" "));
    EXPECT_FALSE(screen.isAtPrompt());
    EXPECT_TRUE(screenAfter("root » ").isAtPrompt());
    EXPECT_EQ(screenAfter("~ ❯ ls").wholeCommand(), "~ ❯ ls");
    for (const std::string above : {"", "~             me@web\r\n"})
        EXPECT_EQ(screenAfter(above + "(i-search)`s': ls").searchedCommand(), "ls");
}
