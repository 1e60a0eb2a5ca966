#include "engine/terminal/SynchronizedOutput.h"

#include "engine/model/TimerQueue.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

void Terminal::beginSynchronizedOutput() {
    const bool wasActive = std::exchange(synchronizedOutput.active, true);
    ++synchronizedOutput.generation;
    synchronizedOutput.watchdogDirty = true;
    if (!wasActive && delegate_) delegate_->synchronizedOutputChanged(*this, true);
    if (parseDepth_ == 0) reconcileSynchronizedOutputWatchdog();
}

void Terminal::endSynchronizedOutput() {
    if (!std::exchange(synchronizedOutput.active, false)) return;
    synchronizedOutput.watchdogDirty = true;
    refresh(0, rows_ - 1);
    if (delegate_) delegate_->synchronizedOutputChanged(*this, false);
    if (parseDepth_ == 0) reconcileSynchronizedOutputWatchdog();
}

/// Begins and ends of one batch reach the watchdog once, in their last state.
void Terminal::reconcileSynchronizedOutputWatchdog() {
    if (std::exchange(synchronizedOutput.watchdogDirty, false))
        applySynchronizedOutputWatchdog(synchronizedOutput.active, synchronizedOutput.generation);
}

void Terminal::applySynchronizedOutputWatchdog(bool active, std::uint64_t generation) {
    SynchronizedOutput::WatchdogCounters& counters = synchronizedOutput.counters;
    std::unique_ptr<platform::Timer>& timer = synchronizedOutput.timer;
    if (!active) {
        if (timer) ++counters.cancelled;
        timer.reset();
        return;
    }
    ++(timer ? counters.rearmed : counters.armed);
    timer = std::make_unique<platform::Timer>(ioTimerQueue(), [weak = weak_from_this(), generation] {
        const std::shared_ptr<Terminal> terminal = weak.lock();
        if (!terminal) return;
        terminal->terminalLock.withLock([&] { terminal->synchronizedOutputWatchdogFired(generation); });
    });
    timer->arm(platform::Clock::now() +
               std::chrono::duration_cast<platform::Duration>(
                   std::chrono::duration<double>(synchronizedOutput.timeoutSeconds)));
}

void Terminal::synchronizedOutputWatchdogFired(std::uint64_t generation) {
    if (!synchronizedOutput.active || generation != synchronizedOutput.generation) return;
    ++synchronizedOutput.counters.fired;
    synchronizedOutput.timer.reset();
    endSynchronizedOutput();
}

} // namespace cobaltine
