#include "platform/gpu/GpuJobs.h"

#include "platform/Thread.h"

#include <utility>

namespace platform {

namespace {

/// Of all threads. Never dropped, for they may outlive the program's last statement.
struct AtWork {
    std::mutex mutex;
    std::condition_variable left;
    int count = 0;
    bool isOver = false;
};

AtWork& atWork() {
    static AtWork& all = *new AtWork;
    return all;
}

bool runUnlessOver(Job& job) {
    AtWork& all = atWork();
    {
        const std::lock_guard lock(all.mutex);
        if (all.isOver) return false;
        ++all.count;
    }
    job();
    const std::lock_guard lock(all.mutex);
    --all.count;
    all.left.notify_all();
    return true;
}

} // namespace

void GpuJobs::endWithProgram() {
    struct End {
        ~End() {
            AtWork& all = atWork();
            std::unique_lock lock(all.mutex);
            all.isOver = true;
            all.left.wait(lock, [&] { return all.count == 0; });
        }
    };
    // What belongs to the main thread ends before all static objects, also those that a driver makes late.
    if (isMainThread()) thread_local const End end;
}

void GpuJobs::add(Job job) {
    const std::lock_guard lock(mutex_);
    if (hasEnded_) return;
    jobs_.push_back(std::move(job));
    woken_.notify_one();
}

void GpuJobs::run(Job last) {
    while (true) {
        std::unique_lock lock(mutex_);
        woken_.wait(lock, [this] { return !jobs_.empty() || isEnding_; });
        if (jobs_.empty()) {
            hasEnded_ = true;
            lock.unlock();
            runUnlessOver(last);
            return;
        }
        Job job = std::move(jobs_.front());
        jobs_.pop_front();
        lock.unlock();
        if (runUnlessOver(job)) continue;
        lock.lock();
        hasEnded_ = true;
        const std::deque<Job> dropped = std::exchange(jobs_, {}); // whoever waits for them hears of it
        lock.unlock();
        return;
    }
}

void GpuJobs::end() {
    const std::lock_guard lock(mutex_);
    isEnding_ = true;
    woken_.notify_one();
}

} // namespace platform
