#include "platform/gpu/GpuJobs.h"

#include <utility>

namespace platform {

void GpuJobs::add(Job job) {
    const std::lock_guard lock(mutex_);
    if (hasEnded_) return;
    jobs_.push_back(std::move(job));
    woken_.notify_one();
}

void GpuJobs::run() {
    while (true) {
        std::unique_lock lock(mutex_);
        woken_.wait(lock, [this] { return !jobs_.empty() || isEnding_; });
        if (jobs_.empty()) {
            hasEnded_ = true;
            return;
        }
        Job job = std::move(jobs_.front());
        jobs_.pop_front();
        lock.unlock();
        job();
    }
}

void GpuJobs::end() {
    const std::lock_guard lock(mutex_);
    isEnding_ = true;
    woken_.notify_one();
}

} // namespace platform
