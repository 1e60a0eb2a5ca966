#include "platform/ExitWatcher.h"
#include "platform/ManualQueue.h"

#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace platform;

namespace {

/// A child that ends when told, and is reaped at the end of the test.
struct Child {
    pid_t pid = fork();
    bool reaped = false;

    Child() {
        if (pid == 0)
            while (true) pause();
    }
    ~Child() {
        end();
        reap();
    }
    void end() const { kill(pid, SIGKILL); }
    void reap() {
        if (!reaped) waitpid(pid, nullptr, 0);
        reaped = true;
    }
};

} // namespace

TEST(ExitWatcher, tellsOnceForEveryChildWheneverItEnded) {
    const auto queue = std::make_shared<ManualQueue>();
    Child running;
    Child ended;
    Child reaped;
    std::string order;
    ended.end();
    siginfo_t info;
    waitid(P_PID, static_cast<id_t>(ended.pid), &info, WEXITED | WNOWAIT);
    reaped.end();
    reaped.reap();

    ExitWatcher first(running.pid, queue, [&] { order += 'r'; });
    ExitWatcher second(ended.pid, queue, [&] { order += 'e'; });
    ASSERT_TRUE(queue->turnUntil([&] { return order == "e"; }));
    ExitWatcher third(reaped.pid, queue, [&] { order += 'g'; });
    ASSERT_TRUE(queue->turnUntil([&] { return order == "eg"; }));
    running.end();
    ASSERT_TRUE(queue->turnUntil([&] { return order == "egr"; }));
    EXPECT_EQ(waitpid(ended.pid, nullptr, WNOHANG), ended.pid) << "the watcher must not reap";
    ended.reaped = true;
}

TEST(ExitWatcher, isSilentOnceDropped) {
    const auto queue = std::make_shared<ManualQueue>();
    Child child;
    bool told = false;
    auto watcher = std::make_unique<ExitWatcher>(child.pid, queue, [&] { told = true; });
    child.end();
    child.reap();
    watcher.reset();
    EXPECT_FALSE(queue->turnUntil([&] { return told; }, 50ms));
}
