#include "platform/ManualQueue.h"
#include "platform/OnOwnThread.h"
#include "platform/SerialQueue.h"
#include "platform/Thread.h"

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdlib>
#include <gtest/gtest.h>
#include <semaphore>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

using namespace platform;

TEST(SerialQueue, runsJobsOfManyThreadsOneAtATimeAndEachThreadsInOrder) {
    constexpr int threads = 4;
    constexpr int jobsEach = 1000;
    SerialQueue queue("test");
    std::vector<std::vector<int>> seen(threads); // unguarded: only the queue touches it
    std::vector<std::thread> callers;
    for (int t = 0; t < threads; ++t)
        callers.emplace_back([&, t] {
            for (int i = 0; i < jobsEach; ++i) queue.async([&, t, i] { seen[t].push_back(i); });
        });
    for (std::thread& caller : callers) caller.join();

    for (const auto& order : queue.sync([&] { return seen; })) {
        EXPECT_EQ(order.size(), jobsEach);
        EXPECT_TRUE(std::ranges::is_sorted(order));
    }
}

TEST(SerialQueue, runsDelayedJobsByTheirTimeAndTakesThemBack) {
    SerialQueue queue("test");
    std::string order;
    std::binary_semaphore start{0};
    std::binary_semaphore done{0};
    queue.async([&] { start.acquire(); }); // however long the rest takes here
    const Instant now = Clock::now();
    queue.at(now + 30ms, [&] {
        order += 'c';
        done.release();
    });
    const Queue::Delayed unwanted = queue.at(now + 20ms, [&] { order += 'x'; });
    queue.at(now + 10ms, [&] { order += 'b'; });
    queue.async([&] { order += 'a'; });
    EXPECT_TRUE(queue.cancel(unwanted));
    EXPECT_FALSE(queue.cancel(unwanted));
    start.release();
    done.acquire();
    EXPECT_EQ(queue.sync([&] { return order; }), "abc");
    EXPECT_GE(Clock::now(), now + 30ms);
}

TEST(SerialQueue, mayBeDroppedByItsOwnJobAndStillRunsWhatItWasGiven) {
    std::binary_semaphore done{0};
    auto queue = std::make_unique<SerialQueue>("test");
    SerialQueue& itself = *queue;
    itself.async([&, owned = std::move(queue)]() mutable {
        owned->after(5ms, [&] { done.release(); });
        owned.reset();
    });
    done.acquire();
}

TEST(SerialQueue, letsGoOfAJobRightAfterItRan) {
    SerialQueue queue("test");
    auto held = std::make_shared<int>();
    const std::weak_ptr<int> watched = held;
    queue.async([held = std::move(held)] {});
    EXPECT_TRUE(queue.sync([&] { return watched.expired(); }));
}

TEST(OnOwnThread, givesNoAnswerWhileItsObjectWaitsForEver) {
    const auto queue = std::make_shared<SerialQueue>("test");
    std::binary_semaphore answer{0};
    const OnOwnThread<int> patient(1, queue, std::chrono::hours(1));
    EXPECT_EQ(patient.ask([](int& number) { return ++number; }), 2);

    const OnOwnThread<int> hurried(5, queue, 0ms);
    const auto wait = [&](int& number) {
        answer.acquire();
        return ++number;
    };
    EXPECT_EQ(hurried.ask(wait), std::nullopt);
    EXPECT_TRUE(hurried.isBusy());
    EXPECT_EQ(hurried.ask([](int& number) { return ++number; }), std::nullopt);
    int last = 0;
    hurried.tell([&](int number) { last = number; });
    answer.release();
    queue->sync([] {});
    EXPECT_FALSE(hurried.isBusy());
    EXPECT_EQ(last, 6) << "what has begun comes to its end, and nothing else was done";
}

TEST(OnOwnThread, isWaitedForByWhoInsists) {
    OnOwnThread<int> object(1, std::make_shared<SerialQueue>("test"), std::chrono::hours(1));
    std::binary_semaphore goesOn{0};
    const auto wait = [&](int& number) {
        goesOn.acquire();
        return ++number;
    };
    int late = 0;
    object.leave(wait, [&](int number) { late = number; });
    EXPECT_EQ(object.ask([](int&) { return 7; }), std::nullopt);
    const std::jthread other([&] {
        std::this_thread::sleep_for(20ms);
        goesOn.release();
    });
    object.insist(1);
    EXPECT_EQ(object.ask([&](int& number) { return number + late; }), 4);
}

TEST(Timer, firesForItsLastMomentOnly) {
    auto queue = std::make_shared<ManualQueue>();
    int fired = 0;
    Timer timer(queue, [&] { ++fired; });
    const Instant start = Clock::now();
    timer.arm(start);
    timer.arm(start + 1h);
    queue->turn();
    EXPECT_EQ(fired, 0);
    timer.arm(start + 5ms);
    EXPECT_TRUE(queue->turnUntil([&] { return fired > 0; }));
    timer.arm(start);
    timer.cancel();
    queue->turn();
    EXPECT_EQ(fired, 1);
}

TEST(ManualQueue, runsWhatOtherThreadsGiveWhenItsOwnerTurnsIt) {
    ManualQueue queue;
    std::atomic<int> answer = 0;
    std::thread other([&] {
        EXPECT_FALSE(queue.isCurrent());
        answer = queue.sync([&] { return queue.isCurrent() ? 42 : 0; });
    });
    EXPECT_TRUE(queue.turnUntil([&] { return answer != 0; }));
    other.join();
    EXPECT_EQ(answer, 42);
}

TEST(ManualQueue, takesBackADelayedJobThatWaitsForItsTurn) {
    ManualQueue queue;
    const Instant now = Clock::now();
    Queue::Delayed second{};
    bool hasRun = false;
    queue.at(now, [&] { EXPECT_TRUE(queue.cancel(second)); });
    second = queue.at(now, [&] { hasRun = true; });
    queue.turn();
    EXPECT_FALSE(hasRun);
    EXPECT_FALSE(queue.cancel(second));
}

TEST(Thread, keepsTheFullNameAndShowsLinuxItsEnds) {
    std::thread([] {
        nameCurrentThread("cobaltine-io-timers");
        EXPECT_EQ(currentThreadName(), "cobaltine-io-timers");
        char shown[16];
        pthread_getname_np(pthread_self(), shown, sizeof shown);
        EXPECT_STREQ(shown, "cobal~io-timers");
        EXPECT_FALSE(isMainThread());
    }).join();
}

namespace {

/// So long as no new thread may start, also for root, who may start as many as the machine holds.
void forbidThreads() {
    [[maybe_unused]] const int ignored = setuid(65534);
    rlimit limit{};
    getrlimit(RLIMIT_NPROC, &limit);
    limit.rlim_cur = 0;
    setrlimit(RLIMIT_NPROC, &limit);
}

void allowThreads(int) {
    rlimit limit{};
    getrlimit(RLIMIT_NPROC, &limit);
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NPROC, &limit);
}

} // namespace

TEST(SerialQueue, waitsUntilTheSystemHasRoomForItsThread) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(
        {
            forbidThreads();
            signal(SIGALRM, allowThreads);
            ualarm(50'000, 0);
            SerialQueue("test").sync([] {});
            std::_Exit(0);
        },
        testing::ExitedWithCode(0), "^$");
}
