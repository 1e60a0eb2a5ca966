/*
 * Runs real shell programs behind a HeadlessTerminal and checks what reaches the screen and what
 * the setup's callbacks hear. Each test runs once with queued and once with direct delivery. The
 * test thread turns the ManualQueue itself, so it waits with turnUntil for a condition instead of
 * sleeping.
 */
#include "engine/process/HeadlessTerminal.h"

#include "engine/graphics/KittyRenderModel.h"
#include "platform/ManualQueue.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

using namespace cobaltine;
using Delivery = LocalProcess::Delivery;

namespace {

struct HeadlessTerminalTest : testing::TestWithParam<Delivery> {
    // Without onLaunchFailure a failed start is written on the screen; with it, the listener is
    // told instead. onEnd refers to the fixture, so a terminal must not outlive it.
    HeadlessTerminal::Setup setup(std::function<void(const LocalProcessError&)> onLaunchFailure = {}) {
        TerminalOptions options;
        options.cols = 40;
        options.rows = 5;
        return {.options = options,
                .queue = queue,
                .delivery = GetParam(),
                .onLaunchFailure = std::move(onLaunchFailure),
                .onEnd = [this](std::optional<int> exitCode) { ends.push_back(exitCode); }};
    }

    static std::string rowText(HeadlessTerminal& terminal, std::size_t row) {
        return terminal.terminalContentSnapshot(region::All(), BufferKind::active).rows.at(row).text();
    }

    // False means that the text did not appear before the queue gave up waiting.
    bool turnUntilShown(HeadlessTerminal& terminal, std::size_t row, std::string_view text) {
        return queue->turnUntil([&] { return rowText(terminal, row) == text; });
    }

    const std::shared_ptr<platform::ManualQueue> queue = std::make_shared<platform::ManualQueue>();
    std::vector<std::optional<int>> ends;
};

// The empty prefix and the lambda name the two runs "queued" and "direct".
INSTANTIATE_TEST_SUITE_P(, HeadlessTerminalTest, testing::Values(Delivery::queued, Delivery::direct),
                         [](const auto& info) {
                             return info.param == Delivery::queued ? "queued" : "direct";
                         });

} // namespace

TEST_P(HeadlessTerminalTest, letsAProgramAndItsUserTalk) {
    const auto terminal = HeadlessTerminal::make(setup());
    // Without echo and line mode the terminal's answer is not shown and can be read without a
    // newline. The program asks for 132 columns, then for the cursor position; the answer, ESC
    // [1;1R, has six bytes, of which tail drops the ESC. Reading it first makes sure that the new
    // size is in force when stty asks again.
    terminal->process().startProcess(
        {.executable = "/bin/sh",
         .args = {"-c", "stty -echo -icanon; size=$(stty size); printf '\\033[?40;3h\\033[6n';"
                        "answer=$(head -c 6 | tail -c 5); echo \"$size, $(stty size)\";"
                        "read -r word; echo \"$answer $word\"; exit 3"}});
    ASSERT_TRUE(turnUntilShown(*terminal, 0, "5 40, 5 132"));
    terminal->send("typed\r");
    ASSERT_TRUE(queue->turnUntil([&] { return !ends.empty(); }));
    EXPECT_EQ(rowText(*terminal, 1), "[1;1R typed");
    EXPECT_EQ(ends, std::vector<std::optional<int>>{3});
    // The 132 columns do not outlast the program.
    EXPECT_EQ(terminal->terminal().cols(), 40);
}

TEST_P(HeadlessTerminalTest, tellsWhyNoProgramStarted) {
    // With a soft limit of zero no descriptor can be opened, so the start fails with EMFILE, 24.
    // The hard limit stays, which allows the old one to be restored. The limit holds for the whole
    // test process, hence the restoration right after the start.
    const auto startInVain = [](HeadlessTerminal& terminal) {
        rlimit files{};
        getrlimit(RLIMIT_NOFILE, &files);
        const rlimit none{.rlim_cur = 0, .rlim_max = files.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);
        terminal.process().startProcess({.executable = "/bin/true"});
        setrlimit(RLIMIT_NOFILE, &files);
    };
    const auto terminal = HeadlessTerminal::make(setup());
    startInVain(*terminal);
    // Row 1, since a line break comes before the message.
    EXPECT_TRUE(turnUntilShown(*terminal, 1, "Process launch failed: forkFailed(24)"));

    std::optional<LocalProcessError> heard;
    const auto listening = HeadlessTerminal::make(setup([&](const auto& error) { heard = error; }));
    startInVain(*listening);
    EXPECT_TRUE(queue->turnUntil([&] { return heard.has_value(); }));
    EXPECT_EQ(rowText(*listening, 1), "");
}

/// Decoding must not keep anybody from the terminal. Sanitizers watch.
TEST_P(HeadlessTerminalTest, isFreeWhilePicturesAreDecoded) {
    const auto terminal = HeadlessTerminal::make(setup());
    // Sends fifty Kitty and fifty Sixel pictures, clears the screen and writes the word that the
    // test waits for. The sleep keeps the program alive meanwhile.
    terminal->process().startProcess(
        {.executable = "/bin/sh",
         .args = {"-c",
                  "i=0; while [ $i -lt 50 ]; do i=$((i + 1));"
                  "printf '\\033_Ga=T,i=1,q=2,C=1,s=2,v=1;AAAA/wAAAP8=\\033\\\\\\033Pq!99~\\033\\\\'; done;"
                  "printf '\\033[2J\\033[Hdone'; sleep 10"}});
    EXPECT_TRUE(queue->turnUntil([&] {
        // Takes render snapshots under the lock again and again while pictures still arrive, so
        // that drawing and decoding overlap.
        return terminal->terminal().terminalLock.withLock([&] {
            kittyGraphicsRenderSnapshot(terminal->terminal());
            return terminal->terminal().getLine(0)->translateToString({.trimRight = true}) == "done";
        });
    }));
}
