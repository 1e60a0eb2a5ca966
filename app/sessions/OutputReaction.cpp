#include "app/sessions/OutputReaction.h"

#include <algorithm>
#include <atomic>

namespace tidewell {

using platform::Clock;
using platform::Instant;

namespace {

constexpr platform::Duration interval = std::chrono::milliseconds(20);

} // namespace

struct OutputReaction::Shared {
    const std::shared_ptr<platform::Queue> mainQueue;
    platform::Job react;
    std::atomic<bool> isWaiting = false;
    std::atomic<Instant> next = Instant(); ///< the earliest moment for the next one

    void run() {
        next = Clock::now() + interval;
        isWaiting = false; // before looking: output that comes meanwhile may not be seen
        react();
    }
};

OutputReaction::OutputReaction(std::shared_ptr<platform::Queue> mainQueue, platform::Job react)
    : shared_(new Shared{.mainQueue = std::move(mainQueue), .react = std::move(react)}) {}

void OutputReaction::outputArrived() const {
    if (shared_->isWaiting.exchange(true)) return;
    shared_->mainQueue->at(std::max(Clock::now(), shared_->next.load()), [weak = std::weak_ptr(shared_)] {
        if (const auto shared = weak.lock()) shared->run();
    });
}

} // namespace tidewell
