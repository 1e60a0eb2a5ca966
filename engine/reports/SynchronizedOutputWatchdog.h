#pragma once

#include "engine/terminal/SynchronizedOutput.h"
#include "platform/Queue.h"

#include <cstdint>
#include <memory>

namespace cobaltine {

class Terminal;

/// Ends updates of the screen that a program began and never ended, for an owner that hears of begins and
/// ends outside the terminal's lock.
class SynchronizedOutputWatchdog {
  public:
    SynchronizedOutputWatchdog();
    ~SynchronizedOutputWatchdog() { invalidate(); }
    SynchronizedOutputWatchdog(const SynchronizedOutputWatchdog&) = delete;
    SynchronizedOutputWatchdog& operator=(const SynchronizedOutputWatchdog&) = delete;

    /// Another terminal than before takes an armed watchdog off the old one.
    void bind(std::shared_ptr<Terminal> terminal);

    /// The update with this number began or ended. News that come too late are ignored.
    void update(bool active, std::uint64_t generation, double timeoutSeconds);

    /// For good. Waits until the watchdog has left the terminal, so the caller must not hold its lock.
    void invalidate();

    using Counters = SynchronizedOutput::WatchdogCounters;
    Counters counters() const;

  private:
    struct Target;
    std::shared_ptr<Target> target_;
    platform::Timer timer_;
};

} // namespace cobaltine
