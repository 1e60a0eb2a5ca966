/*
 * Collects jobs from any thread and runs them on the thread that created the queue, whenever that
 * calls turn or turnUntil. The mutex guards the job list; adding a job wakes a waiting turnUntil.
 */
#include "platform/ManualQueue.h"

#include "platform/Check.h"

#include <algorithm>

namespace platform {

ManualQueue::ManualQueue() : owner_(currentThreadId()) {}

void ManualQueue::async(Job job) {
    {
        std::lock_guard lock(mutex_);
        jobs_.add(std::move(job));
    }
    changed_.notify_one();
}

Queue::Delayed ManualQueue::at(Instant time, Job job) {
    std::unique_lock lock(mutex_);
    const Delayed id = jobs_.add(time, std::move(job));
    lock.unlock();
    changed_.notify_one();
    return id;
}

bool ManualQueue::cancel(Delayed job) {
    return jobs_.cancel(job, mutex_);
}

bool ManualQueue::isCurrent() const {
    return currentThreadId() == owner_;
}

std::size_t ManualQueue::turn() {
    CHECK(isCurrent());
    std::size_t ran = 0;
    while (true) {
        std::unique_lock lock(mutex_);
        Job job = jobs_.takeNext(Clock::now());
        // Jobs run unlocked, so they may add or cancel others. One that keeps adding itself keeps
        // turn from returning.
        lock.unlock();
        if (!job) return ran;
        job();
        ++ran;
    }
}

bool ManualQueue::turnUntil(const std::function<bool()>& condition, Duration timeout) {
    const Instant end = Clock::now() + timeout;
    while (true) {
        turn();
        if (condition()) return true;
        if (Clock::now() >= end) return false;
        // The condition may hang on other threads too, so look again soon even without a job.
        constexpr Duration glance = 2ms;
        std::unique_lock lock(mutex_);
        // A job added since turn ended has already sent its wake-up, so waiting now would delay
        // it.
        if (jobs_.hasDue()) continue;
        const Instant soon = std::min(end, Clock::now() + glance);
        // Sleeps until the earliest of the end, the glance and the next job: one due in 1 ms cuts
        // the 2 ms short.
        changed_.wait_until(lock, std::min(soon, jobs_.nextTime().value_or(soon)));
    }
}

} // namespace platform
