/*
 * Runs a real bash in a headless terminal and checks that clicking in its command line moves its
 * cursor. The prompt carries OSC 133 marks, a click is turned into cursor keys for the shell, and
 * the shell's own redrawing shows whether they worked. Since the shell answers in its own time,
 * the test waits for each cursor position before it goes on.
 */
#include "engine/process/HeadlessTerminal.h"
#include "engine/reports/PromptClicks.h"
#include "engine/terminal/ChildEnvironment.h"

#include <gtest/gtest.h>
#include <thread>

namespace cobaltine {
namespace {

/// Bash, with prompts that tell the terminal where they begin and end.
struct ShellClick : testing::Test {
    std::shared_ptr<HeadlessTerminal> shell =
        HeadlessTerminal::make(HeadlessTerminal::Setup{.delivery = LocalProcess::Delivery::direct});
    Terminal& terminal = shell->terminal();

    void SetUp() override {
        auto environment = getEnvironmentVariables("xterm-256color", true);
        // The \[ and \] tell bash that the marks take no columns; otherwise it would misjudge
        // where its line begins. The visible prompt is two columns wide.
        environment.emplace_back("PS1=\\[\\e]133;A;cl=m\\a\\]$ \\[\\e]133;B\\a\\]");
        ASSERT_TRUE(shell->process().startProcessChecked({.executable = "/bin/bash",
                                                          .args = {"--norc", "--noprofile", "-i"},
                                                          .environment = environment}));
    }

    bool click(Position at) {
        return terminal.terminalLock.withLock([&] { return handleSemanticPromptClick(terminal, at, {}); });
    }
    std::string row(std::int64_t row) {
        return terminal.terminalLock.withLock([&] { return contentRowText(terminal.buffer(), row, 80); });
    }
    /// Where the cursor is as soon as it is where it should be, or at the end of patience.
    Position cursorWaitedFor(Position expected) {
        Position cursor;
        // Waits 2000 times 5 ms, so at least ten seconds before giving up. The lock is free during
        // the sleep, which lets the shell's output in.
        for (int i = 0; i < 2000; ++i) {
            cursor = terminal.terminalLock.withLock([&] { return terminal.getCursorLocation(); });
            if (cursor == expected) break;
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        return cursor;
    }
};

TEST_F(ShellClick, putsTheCursorWhereTheClickWas) {
    ASSERT_EQ(cursorWaitedFor({2, 0}), (Position{2, 0}));
    shell->send("echo abc def");
    ASSERT_EQ(cursorWaitedFor({14, 0}), (Position{14, 0}));
    // Input starts at column 2, so column 7 is the a of abc, after "echo ". The X makes the line
    // end at column 15, where a click further right puts the cursor.
    EXPECT_TRUE(click({7, 0}));
    EXPECT_EQ(cursorWaitedFor({7, 0}), (Position{7, 0}));
    shell->send("X");
    EXPECT_EQ(cursorWaitedFor({8, 0}), (Position{8, 0}));
    EXPECT_TRUE(click({30, 0}));
    EXPECT_EQ(cursorWaitedFor({15, 0}), (Position{15, 0}));

    shell->send("\r");
    EXPECT_FALSE(click({3, 0})) << "the command line is on its way";
    EXPECT_EQ(cursorWaitedFor({2, 2}), (Position{2, 2}));
    EXPECT_EQ(row(1), "Xabc def");
}

} // namespace
} // namespace cobaltine
