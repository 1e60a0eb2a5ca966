#include "platform/HelperProgram.h"

#include <csignal>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <iostream>
#include <sstream>
#include <sys/resource.h>
#include <thread>

using namespace platform;

namespace {

HelperProgram::Command shell(std::string script, std::string input = {}) {
    return {.path = "/bin/sh",
            .arguments = {"-c", std::move(script)},
            .environment = {"PATH=/usr/bin:/bin", "ONLY=this"},
            .input = std::move(input)};
}

/// Ended but not yet reaped counts as gone.
bool isGone(pid_t process) {
    std::ifstream file("/proc/" + std::to_string(process) + "/stat");
    std::string number, name, state;
    return !(file >> number >> name >> state) || state == "Z" || state == "X";
}

std::vector<pid_t> children() {
    std::vector<pid_t> found;
    for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
        std::ifstream file(entry.path() / "stat");
        std::string number, name, state;
        pid_t parent = 0;
        if (file >> number >> name >> state >> parent && parent == getpid())
            found.push_back(std::stoi(number));
    }
    return found;
}

bool becomesTrue(const std::function<bool()>& condition) {
    for (int i = 0; i < 2000 && !condition(); ++i) std::this_thread::sleep_for(10ms);
    return condition();
}

} // namespace

TEST(HelperProgram, hasInputOutputAndStatus) {
    const std::string large(300'000, 'x'); // more than a pipe holds
    const auto result = HelperProgram::run(shell("cat; echo wrong >&2; exit 3", large), 10s);
    EXPECT_EQ(result.status, 3);
    EXPECT_TRUE(result.output == large + "wrong\n");

    EXPECT_EQ(HelperProgram::run(shell("kill -9 $$"), 10s).status, 128 + 9);

    const auto missing =
        HelperProgram::run({.path = "/nowhere/program", .arguments = {}, .environment = {}}, 10s);
    EXPECT_EQ(missing.status, -1);
    EXPECT_EQ(missing.output, "No such file or directory");
}

TEST(HelperProgram, getsNothingOfOurs) {
    const int inheritable = dup(STDERR_FILENO);
    const auto result = HelperProgram::run(shell("ls /proc/$$/fd; env | grep -v ^PWD | sort;"
                                                 "read -r _ _ _ _ _ session _ </proc/$$/stat;"
                                                 "[ $session = $$ ] && echo leads a session;"
                                                 "(: </dev/tty) 2>/dev/null || echo no terminal"),
                                           10s);
    close(inheritable);
    EXPECT_EQ(result.output, "0\n1\n2\nONLY=this\nPATH=/usr/bin:/bin\nleads a session\nno terminal\n");
}

TEST(HelperProgram, losesItsWholeSessionPastTheLimit) {
    // The sleeper leaves the process group, not the session.
    const auto result =
        HelperProgram::run(shell("perl -e 'setpgrp; $| = 1; print \"$$\\n\"; sleep 1000' & wait"), 2s);
    EXPECT_EQ(result.status, -1);
    const pid_t sleeper = std::stoi(result.output);
    EXPECT_TRUE(becomesTrue([&] { return isGone(sleeper); }));
}

TEST(HelperProgram, isKilledWhenItWritesWithoutEnd) {
    const auto result = HelperProgram::run(shell("echo $$; exec yes"), 60s);
    EXPECT_EQ(result.status, -1);
    EXPECT_LT(result.output.size(), 2u << 20);
    EXPECT_TRUE(becomesTrue([&] { return isGone(std::stoi(result.output)); }));
}

TEST(HelperProgram, isKilledWhenSomebodyAsksForAStop) {
    std::stop_source stop;
    stop.request_stop();
    EXPECT_EQ(HelperProgram::run(shell("sleep 1000"), 500s, stop.get_token()).status, 128 + 9);
}

TEST(HelperProgramDeathTest, takesAlongWhatItRuns) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto runAndDie = [] {
        std::thread([] { HelperProgram::run(shell("exec sleep 1000"), 500s); }).detach();
        becomesTrue([] { return children().size() == 2; }); // and its guard
        for (const pid_t child : children()) std::cerr << child << ' ';
        raise(SIGKILL);
    };
    std::string started;
    const auto remembered = [&](const std::string& output) { return !(started = output).empty(); };
    EXPECT_EXIT(runAndDie(), testing::KilledBySignal(SIGKILL), testing::ResultOf(remembered, true));
    std::istringstream processes(started);
    for (pid_t process = 0; processes >> process;)
        EXPECT_TRUE(becomesTrue([&] { return isGone(process); })) << process;
}

TEST(HelperProgram, worksUntilItIsStopped) {
    HelperProgram polite(shell("sleep 1000"));
    HelperProgram stubborn(shell("trap '' TERM; while :; do sleep 1; done"));
    HelperProgram brief(shell("exit 0"));
    HelperProgram missing({.path = "/nowhere/program", .arguments = {}, .environment = {}});
    EXPECT_TRUE(polite.isRunning());
    EXPECT_TRUE(becomesTrue([&] { return !brief.isRunning(); }));
    EXPECT_FALSE(missing.isRunning());
    std::this_thread::sleep_for(100ms); // the trap must be set
    polite.stop();
    stubborn.stop();
    EXPECT_FALSE(polite.isRunning());
    EXPECT_FALSE(stubborn.isRunning());
}

TEST(HelperProgram, tellsItsStatusAlsoWhereEndedChildrenAreIgnored) {
    signal(SIGCHLD, SIG_IGN); // as some programs that start others leave it
    EXPECT_EQ(HelperProgram::run(shell("exit 3"), 10s).status, 3);
}

TEST(HelperProgram, tellsAtOnceThatItLacksDescriptors) {
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    const int next = Descriptor(dup(STDERR_FILENO)).get();
    for (int left = 0; left < 8; ++left) {
        const rlimit few{.rlim_cur = static_cast<rlim_t>(next + left), .rlim_max = files.rlim_max};
        setrlimit(RLIMIT_NOFILE, &few);
        const auto result = HelperProgram::run(shell(""), 10s);
        setrlimit(RLIMIT_NOFILE, &files);
        EXPECT_EQ(result.output, result.status == 0 ? "" : "Too many open files") << left;
    }
}
