#include "platform/qt/MainQueue.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>
#include <gtest/gtest.h>
#include <thread>

using namespace platform;

namespace {

void runLoop(QEventLoop& loop) {
    QTimer::singleShot(10s, &loop, [&] { loop.exit(1); });
    EXPECT_EQ(loop.exec(), 0) << "nobody ended the loop";
}

} // namespace

TEST(MainQueue, runsJobsOfAnyThreadOnTheMainOneByTheirTime) {
    MainQueue queue;
    QEventLoop loop;
    std::string order;
    const auto add = [&](char letter) {
        return [&, letter] {
            EXPECT_TRUE(queue.isCurrent());
            order += letter;
        };
    };
    std::thread other([&] {
        EXPECT_FALSE(queue.isCurrent());
        const Instant now = Clock::now();
        queue.at(now + 40ms, [&] { loop.quit(); });
        const Queue::Delayed unwanted = queue.at(now + 30ms, add('x'));
        queue.at(now + 20ms, add('c'));
        queue.async(add('a'));
        queue.async(add('b'));
        EXPECT_TRUE(queue.cancel(unwanted));
    });
    runLoop(loop);
    other.join();
    EXPECT_EQ(order, "abc");
}

/// Work in the background may hold the last reference, while the main thread is at work in the queue.
TEST(MainQueue, endsOnTheMainThreadWhoeverLetsGoOfIt) {
    auto queue = std::make_shared<MainQueue>();
    const auto mainThread = std::this_thread::get_id();
    bool hasEnded = false, hasRun = false;
    std::shared_ptr<void> held(nullptr, [&](void*) {
        EXPECT_EQ(std::this_thread::get_id(), mainThread);
        hasEnded = true;
    });
    queue->async([&hasRun, part = std::move(held)] { hasRun = true; });
    std::thread([last = std::move(queue)]() mutable { last.reset(); }).join();
    QCoreApplication::processEvents();
    EXPECT_TRUE(hasEnded);
    EXPECT_FALSE(hasRun);
}

TEST(MainQueue, endlessWorkLeavesTimeForTheWindows) {
    MainQueue queue;
    QEventLoop loop;
    std::function<void()> again = [&] { queue.async(again); };
    again();
    QTimer::singleShot(5ms, &loop, &QEventLoop::quit);
    runLoop(loop);
}

TEST(MainQueue, goesOnWhileAJobRunsAnEventLoop) {
    MainQueue queue;
    QEventLoop outer;
    queue.async([&] {
        QEventLoop dialog;
        queue.async([&] { dialog.quit(); });
        runLoop(dialog);
        outer.quit();
    });
    runLoop(outer);
}
