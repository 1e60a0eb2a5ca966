#include "engine/model/Profiling.h"
#include "engine/model/TerminalLock.h"

#include <cstdio>
#include <cstdlib>
#include <gtest/gtest.h>
#include <thread>

using namespace cobaltine;

TEST(Profiling, summarisesSamplesByEventAndOwner) {
    ProfilingStats stats;
    stats.record(ProfilingEvent::lockHold, ProfilingOwner::timer, 2'000'000);
    stats.record(ProfilingEvent::ioParse, {}, 3'000'000);
    stats.record(ProfilingEvent::ioParse, {}, 1'000'000);
    EXPECT_EQ(TerminalProfiling::report(stats.summaries()),
              "| Interval | n | p50 ms | p99 ms | p999 ms | max ms | total ms |\n"
              "| --- | --- | --- | --- | --- | --- | --- |\n"
              "| IO.Parse | 2 | 3.000 | 3.000 | 3.000 | 3.000 | 4.0 |\n"
              "| Lock.Hold owner=timer | 1 | 2.000 | 2.000 | 2.000 | 2.000 | 2.0 |");
    stats.reset();
    EXPECT_EQ(TerminalProfiling::report(stats.summaries()), "");
}

TEST(Profiling, countsWhatAFullStoreRefuses) {
    ProfilingStats stats;
    for (int i = 0; i < 500'012; ++i) stats.record(ProfilingEvent::ioParse, {}, 1);
    EXPECT_NE(TerminalProfiling::report(stats.summaries()).find("| IO.Parse (+12 dropped) | 500000 |"),
              std::string::npos);
}

TEST(Profiling, showsTheBusiestCallSiteFirst) {
    CallSiteCounter counter;
    for (const char* site : {"paste", "draw", "draw"}) counter.record(site);
    EXPECT_EQ(counter.report("header\n"), "header\n| `draw` | 2 |\n| `paste` | 1 |\n");
}

TEST(Profiling, knowsAThreadByItsMarkAndElseByItsName) {
    const auto ownerOfThread = [](const char* name, std::optional<ProfilingOwner> mark = {}) {
        ProfilingOwner owner{};
        std::thread([&] {
            platform::nameCurrentThread(name);
            if (mark) TerminalProfiling::markCurrentThread(*mark);
            owner = currentProfilingOwner();
        }).join();
        return owner;
    };
    EXPECT_EQ(currentProfilingOwner(), ProfilingOwner::main);
    EXPECT_EQ(ownerOfThread("cobaltine-io-timers"), ProfilingOwner::timer);
    EXPECT_EQ(ownerOfThread("cobaltine-parse"), ProfilingOwner::parse);
    EXPECT_EQ(ownerOfThread("cobaltine-parse-2"), ProfilingOwner::other);
    EXPECT_EQ(ownerOfThread("cobaltine-io-timers", ProfilingOwner::parse), ProfilingOwner::parse);
}

// The switches are read once in a program's life, so each setting needs a program of its own.
TEST(ProfilingDeathTest, isSwitchedByTheEnvironment) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto holdsWith = [](const char* value) {
        setenv("COBALTINE_PROFILE_STATS", value, 1);
        TerminalLock lock;
        lock.withLock([] {});
        std::fputs(TerminalProfiling::report().c_str(), stderr);
        std::exit(0);
    };
    EXPECT_EXIT(holdsWith("1"), testing::ExitedWithCode(0), "Lock.Hold owner=main . 1 ");
    EXPECT_EXIT(holdsWith("true"), testing::ExitedWithCode(0), "^$");
}
