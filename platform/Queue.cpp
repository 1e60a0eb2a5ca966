#include "platform/Queue.h"

#include "platform/Check.h"

#include <mutex>
#include <semaphore>

namespace platform {

void Queue::runAndWait(Job job) {
    CHECK(!isCurrent());
    std::binary_semaphore done{0};
    async([&] {
        job();
        done.release();
    });
    done.acquire();
}

struct Timer::Shared {
    std::mutex mutex;
    std::optional<Queue::Delayed> waiting;
    std::uint64_t armed = 0; // counts arm and cancel, so that a job that lost the race knows it
    Job handler;
};

Timer::Timer(std::shared_ptr<Queue> queue, Job handler)
    : queue_(std::move(queue)), shared_(std::make_shared<Shared>()) {
    shared_->handler = std::move(handler);
}

Timer::~Timer() {
    cancel();
}

void Timer::arm(Instant time) {
    std::lock_guard guard(shared_->mutex);
    if (shared_->waiting) queue_->cancel(*shared_->waiting);
    const std::uint64_t mine = ++shared_->armed;
    shared_->waiting = queue_->at(time, [shared = shared_, mine] {
        {
            std::lock_guard inner(shared->mutex);
            if (shared->armed != mine) return;
            shared->waiting.reset();
        }
        shared->handler();
    });
}

void Timer::cancel() {
    std::lock_guard guard(shared_->mutex);
    ++shared_->armed;
    if (shared_->waiting) queue_->cancel(*shared_->waiting);
    shared_->waiting.reset();
}

} // namespace platform
