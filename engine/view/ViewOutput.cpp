#include "engine/view/ViewOutput.h"

#include "engine/model/Profiling.h"

namespace cobaltine {

void ViewOutput::feed(Bytes bytes) {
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
    nextFrame_.store(platform::Clock::now() + period, std::memory_order_relaxed);
}

} // namespace cobaltine
