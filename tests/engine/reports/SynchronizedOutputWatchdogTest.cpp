/*
 * Checks that the watchdog ends a synchronized update left open past its delay, and that its
 * counters tell which calls to update took effect. The fixture binds a fresh watchdog to a fresh
 * terminal; the generation from begin goes to update together with a delay. Firing happens off the
 * test's thread, so a test polls the counter, calls invalidate, and only then looks at the
 * terminal.
 */
#include "engine/reports/SynchronizedOutputWatchdog.h"

#include "engine/terminal/Terminal.h"

#include <gtest/gtest.h>
#include <thread>

namespace cobaltine {
namespace {

using Counters = SynchronizedOutputWatchdog::Counters;

/// As a view makes it: its own watchdog looks after the updates.
struct WatchedTerminal final : Terminal {
    WatchedTerminal() : Terminal(nullptr) {}
    void applySynchronizedOutputWatchdog(bool, std::uint64_t) override {}

    std::uint64_t begin() {
        // The generation is read under the lock that began the update, so no other thread can
        // start a newer one in between.
        return terminalLock.withLock([&] {
            beginSynchronizedOutput();
            return synchronizedOutput.generation;
        });
    }
    bool isUpdating() {
        return terminalLock.withLock([&] { return synchronizedOutput.active; });
    }
};

struct SynchronizedOutputWatchdogTest : testing::Test {
    static constexpr double soon = 0.01;
    static constexpr double never = 1000;

    std::shared_ptr<WatchedTerminal> terminal = std::make_shared<WatchedTerminal>();
    SynchronizedOutputWatchdog watchdog;

    void SetUp() override { watchdog.bind(terminal); }

    void waitUntilItFired() {
        // Gives up after 1000 pauses of 5 ms, about five seconds, without failing by itself.
        for (int i = 0; i < 1000 && watchdog.counters().fired == 0; ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
};

TEST_F(SynchronizedOutputWatchdogTest, endsAnUpdateThatNobodyEnded) {
    watchdog.update(true, terminal->begin(), soon);
    waitUntilItFired();
    watchdog.invalidate(); // waits until the terminal has heard of it
    EXPECT_FALSE(terminal->isUpdating());
    EXPECT_EQ(watchdog.counters(), (Counters{.armed = 1, .fired = 1}));
}

TEST_F(SynchronizedOutputWatchdogTest, leavesANewerUpdateAlone) {
    const std::uint64_t former = terminal->begin();
    terminal->begin();
    watchdog.update(true, former, soon);
    waitUntilItFired();
    watchdog.invalidate();
    EXPECT_TRUE(terminal->isUpdating());
}

TEST_F(SynchronizedOutputWatchdogTest, heedsOnlyTheNewestUpdate) {
    watchdog.update(true, 5, never);
    watchdog.update(true, 6, never);
    // Generation 4 is older than 6, so its short delay is ignored, and ending 5 cancels nothing.
    watchdog.update(true, 4, soon);
    watchdog.update(false, 5, never);
    EXPECT_EQ(watchdog.counters(), (Counters{.armed = 1, .rearmed = 1}));
    watchdog.update(false, 6, never);
    EXPECT_EQ(watchdog.counters(), (Counters{.armed = 1, .rearmed = 1, .cancelled = 1}));

    watchdog.update(true, ~std::uint64_t{0}, never);
    // 0 follows the largest number, so it counts as newer and rearms.
    watchdog.update(true, 0, never); // the numbers begin again
    EXPECT_EQ(watchdog.counters(), (Counters{.armed = 2, .rearmed = 2, .cancelled = 1}));
}

TEST_F(SynchronizedOutputWatchdogTest, letsGoOfATerminal) {
    watchdog.update(true, terminal->begin(), never);
    watchdog.bind(terminal);
    EXPECT_EQ(watchdog.counters().cancelled, 0);
    watchdog.bind(std::make_shared<WatchedTerminal>());
    EXPECT_EQ(watchdog.counters().cancelled, 1);
    // Only the fixture's pointer is left: the watchdog keeps no terminal alive.
    EXPECT_EQ(terminal.use_count(), 1);

    watchdog.bind(terminal);
    watchdog.invalidate();
    watchdog.invalidate();
    EXPECT_EQ(terminal.use_count(), 1);
    watchdog.bind(terminal);
    watchdog.update(true, 9, soon);
    // Still the 1 from the first update: binding after invalidate doesn't bring the watchdog back.
    EXPECT_EQ(watchdog.counters().armed, 1);
}

} // namespace
} // namespace cobaltine
