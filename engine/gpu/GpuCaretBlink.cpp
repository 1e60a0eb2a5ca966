/*
 * Switches the caret between seen and unseen with a timer that each toggle arms again. Drawing a
 * frame tells whether the caret blinks, which starts or stops the timer; typing shows it and
 * begins a new interval.
 */
#include "engine/gpu/GpuCaretBlink.h"

#include <utility>

namespace cobaltine {

namespace {

constexpr platform::Duration interval = std::chrono::milliseconds(700);

} // namespace

struct GpuCaretBlink::State {
    std::function<void()> changed;
    std::atomic<bool> blinks = false;
    std::atomic<bool> isSeen = true;
    std::unique_ptr<platform::Timer> timer;

    void startInterval() const { timer->arm(platform::Clock::now() + interval); }
    void toggle() {
        // A timer that fires after blinking ended stops here and isn't armed again.
        if (!blinks) return;
        isSeen = !isSeen;
        startInterval();
        changed();
    }
};

GpuCaretBlink::GpuCaretBlink(std::shared_ptr<platform::Queue> queue, std::function<void()> changed)
    : state_(std::make_shared<State>()) {
    state_->changed = std::move(changed);
    // The state owns the timer, so a strong pointer in its callback would keep both alive forever.
    state_->timer = std::make_unique<platform::Timer>(std::move(queue), [weak = std::weak_ptr(state_)] {
        if (const auto state = weak.lock()) state->toggle();
    });
}

bool GpuCaretBlink::isSeen(bool blinks) {
    if (state_->blinks.exchange(blinks) != blinks) {
        state_->isSeen = true;
        if (blinks)
            state_->startInterval();
        else
            state_->timer->cancel();
    }
    return state_->isSeen;
}

void GpuCaretBlink::restart() {
    if (!state_->blinks) return;
    state_->startInterval();
    if (!state_->isSeen.exchange(true)) state_->changed();
}

} // namespace cobaltine
