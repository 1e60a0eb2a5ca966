/*
 * Checks that TerminalLock admits waiting threads in order, lets go after an exception and stops
 * the program on misuse, and that a LockedVoidCallback may be replaced from within its own call.
 * The lock is not recursive: locking it twice on one thread is misuse too.
 */
#include "engine/model/TerminalLock.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

using namespace cobaltine;

TEST(TerminalLock, admitsCallersInTheOrderOfTheirCalls) {
    TerminalLock lock;
    std::vector<int> order;
    std::vector<std::thread> callers;
    lock.lock();
    // The next caller starts only when waiters() counts the one before; otherwise the threads
    // could queue up in any order.
    for (int i = 0; i < 4; ++i) {
        callers.emplace_back([&, i] { lock.withLock([&] { order.push_back(i); }); });
        while (lock.waiters() <= i) std::this_thread::yield();
    }
    lock.unlock();
    for (std::thread& caller : callers) caller.join();
    EXPECT_EQ(order, (std::vector{0, 1, 2, 3}));
}

TEST(TerminalLock, isFreeAfterABodyThatFails) {
    TerminalLock lock;
    EXPECT_THROW(lock.withLock([&] {
        EXPECT_TRUE(lock.isHeldByCurrentThread());
        throw 1;
    }),
                 int);
    EXPECT_FALSE(lock.isHeldByCurrentThread());
    lock.withLock([] {});
}

TEST(TerminalLockDeathTest, stopsTheProgramForABrokenContract) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    TerminalLock lock;
    EXPECT_DEATH(lock.unlock(), "CHECK");
    EXPECT_DEATH(lock.preconditionLocked(), "CHECK");
    lock.lock();
    EXPECT_DEATH(lock.lock(), "CHECK");
    // Being locked is not enough, the unlocking thread has to be the holder.
    std::thread([&] { EXPECT_DEATH(lock.unlock(), "CHECK"); }).join();
    lock.unlock();
}

TEST(LockedVoidCallback, mayReplaceItselfWhileItRuns) {
    LockedVoidCallback box;
    int calls = 0;
    box.invoke();
    box.set([&] {
        // The running lambda still counts after it was replaced, so its captures must outlive the
        // replacement. The next invoke finds an empty box and does nothing, as the very first one
        // did.
        box.set({});
        ++calls;
    });
    box.invoke();
    box.invoke();
    EXPECT_EQ(calls, 1);
}
