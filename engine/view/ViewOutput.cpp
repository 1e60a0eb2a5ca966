#include "engine/view/ViewOutput.h"

#include "engine/model/Profiling.h"

#include <algorithm>

namespace cobaltine {

namespace {

/// With an echo behind a flood, a period of the screen is long.
constexpr platform::Duration hurry = std::chrono::milliseconds(20);
constexpr platform::Duration hurriedPeriod = std::chrono::milliseconds(2);

} // namespace

void ViewOutput::feed(Bytes bytes) {
    counters_->countOutput(bytes.size());
    const ProfilingInterval interval = ProfilingInterval::begin(ProfilingEvent::ioParse);
    const bool isHeldBack = owner_->feed(bytes, [&] { frames_->signal(FrameEvent::dirty); }).value_or(false);
    interval.end();
    // The clock is a timer, not in phase with the screen: an echo gains nothing by waiting for it.
    const bool isQuiet = platform::Clock::now() >= nextFrame_.load(std::memory_order_relaxed);
    FrameEvents events = FrameEvent::dirty;
    events.set(FrameEvent::immediate, isQuiet && !isHeldBack);
    frames_->signal(events);
}

void ViewOutput::frameBegins(platform::Duration period) {
    const platform::Instant now = platform::Clock::now();
    const platform::Duration pause = now < hurryUntil_ ? std::min(period, hurriedPeriod) : period;
    nextFrame_.store(now + pause, std::memory_order_relaxed);
}

void ViewOutput::inputCame() {
    const platform::Instant now = platform::Clock::now();
    hurryUntil_ = now + hurry;
    nextFrame_.store(now, std::memory_order_relaxed);
}

} // namespace cobaltine
