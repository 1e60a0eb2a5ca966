#pragma once

#include "platform/Queue.h"
#include "platform/Time.h"

#include <functional>
#include <memory>

namespace cobaltine {

/// Beats at the pace of a screen. Used on the main thread.
class FrameClock {
  public:
    virtual ~FrameClock() = default;

    virtual platform::Instant now() const = 0;
    /// Calls `beat` after each period, in the main thread or in another one, until it is stopped. A clock
    /// that runs takes over the new period.
    virtual void start(platform::Duration period, std::function<void()> beat) = 0;
    virtual void stop() = 0;
};

/// Beats on a queue. The beats lie on a fixed grid; those that come too late are dropped, never made up for.
std::shared_ptr<FrameClock> makeTimerFrameClock(std::shared_ptr<platform::Queue> queue);

} // namespace cobaltine
