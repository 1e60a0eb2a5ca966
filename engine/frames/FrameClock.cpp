/*
 * Calls a function at a fixed pace by a timer on a queue. Starting plans the first beat one period
 * ahead, and a ring arms the timer for the next before it calls. Stopping takes the function away,
 * so that a ring that comes later ends without a beat. A mutex guards this state, but the function
 * runs outside it and may therefore stop or restart the clock.
 */
#include "engine/frames/FrameClock.h"

#include <algorithm>
#include <mutex>
#include <utility>

namespace cobaltine {

namespace {

/// Shared with the timer, whose call may come when the clock is gone.
class TimerFrameClock final : public FrameClock, public std::enable_shared_from_this<TimerFrameClock> {
  public:
    explicit TimerFrameClock(std::shared_ptr<platform::Queue> queue) : queue_(std::move(queue)) {}

    platform::Instant now() const override { return platform::Clock::now(); }

    void start(platform::Duration period, std::function<void()> beat) override {
        const std::lock_guard guard(mutex_);
        if (!timer_)
            timer_.emplace(queue_, [weak = weak_from_this()] {
                if (const auto clock = weak.lock()) clock->ring();
            });
        period_ = period;
        beat_ = std::make_shared<const std::function<void()>>(std::move(beat));
        next_ = now() + period;
        timer_->arm(next_);
    }

    void stop() override {
        // Declared before the guard, so the function and what it captured are destroyed after the
        // mutex is released.
        std::shared_ptr<const std::function<void()>> former;
        const std::lock_guard guard(mutex_);
        former.swap(beat_);
        if (timer_) timer_->cancel();
    }

  private:
    void ring() {
        std::unique_lock lock(mutex_);
        const std::shared_ptr<const std::function<void()>> beat = beat_;
        if (!beat) return;
        // With a period of 10 ms and a beat due at 100, a ring at 125 has missed 2, and the next
        // is due at 130.
        const auto missed = std::max<std::int64_t>(0, (now() - next_) / period_);
        next_ += period_ * (missed + 1);
        timer_->arm(next_);
        lock.unlock();
        (*beat)();
    }

    const std::shared_ptr<platform::Queue> queue_;
    std::mutex mutex_;
    std::optional<platform::Timer> timer_;
    platform::Instant next_;
    platform::Duration period_{};
    std::shared_ptr<const std::function<void()>> beat_; ///< none while the clock stands still
};

} // namespace

std::shared_ptr<FrameClock> makeTimerFrameClock(std::shared_ptr<platform::Queue> queue) {
    return std::make_shared<TimerFrameClock>(std::move(queue));
}

} // namespace cobaltine
