/*
 * Makes sure that a screen update which a program began doesn't hold for longer than its timeout.
 * update() notes the number of the update and its deadline and arms a timer; when the deadline
 * passes, fire() tells the terminal which update ran out. All state is in a target shared by the
 * watchdog and the timer's callback, under a lock of its own. That lock is given up before the
 * terminal's is taken, and calls under way are counted so that invalidate() can wait for them.
 */
#include "engine/reports/SynchronizedOutputWatchdog.h"

#include "engine/model/TimerQueue.h"
#include "engine/terminal/Terminal.h"

#include <condition_variable>
#include <mutex>

namespace cobaltine {

/// Shared with the timer. Its lock is never held while that of the terminal is taken.
struct SynchronizedOutputWatchdog::Target {
    struct Armed {
        std::uint64_t generation;
        platform::Instant deadline;
    };

    std::mutex mutex;
    // Signalled after each call into the terminal; invalidate() waits on it.
    std::condition_variable leftTerminal;
    std::shared_ptr<Terminal> terminal;
    std::optional<Armed> armed;
    // Once set it stays set, and bind() then takes no terminal any more.
    bool isInvalidated = false;
    int callsInFlight = 0;
    Counters counters;

    void fire();
};

void SynchronizedOutputWatchdog::Target::fire() {
    std::unique_lock lock(mutex);
    // A call for an earlier deadline may come after the watchdog was armed anew.
    if (!armed || platform::Clock::now() < armed->deadline) return;
    const std::uint64_t generation = armed->generation;
    // Keeps the terminal alive while the lock is released, even if bind() or invalidate() lets go
    // of it meanwhile.
    std::shared_ptr<Terminal> target = terminal;
    // Taken off before unlocking, so one deadline fires once.
    armed.reset();
    ++callsInFlight;
    ++counters.fired;
    lock.unlock();

    target->terminalLock.withLock([&] { target->synchronizedOutputWatchdogFired(generation); });
    // Let go before the count falls, so that once invalidate() has stopped waiting, this call no
    // longer holds the terminal.
    target.reset();

    lock.lock();
    --callsInFlight;
    leftTerminal.notify_all();
}

// The callback owns a share of the target rather than pointing to the watchdog, so a late call
// still finds valid state.
SynchronizedOutputWatchdog::SynchronizedOutputWatchdog()
    : target_(std::make_shared<Target>()), timer_(ioTimerQueue(), [target = target_] { target->fire(); }) {}

void SynchronizedOutputWatchdog::bind(std::shared_ptr<Terminal> terminal) {
    const std::lock_guard lock(target_->mutex);
    if (target_->isInvalidated || target_->terminal == terminal) return;
    if (target_->armed) ++target_->counters.cancelled;
    target_->armed.reset();
    timer_.cancel();
    target_->terminal.swap(terminal); // the old one goes after the lock is released
}

void SynchronizedOutputWatchdog::update(bool active, std::uint64_t generation, double timeoutSeconds) {
    const std::lock_guard lock(target_->mutex);
    std::optional<Target::Armed>& armed = target_->armed;
    if (!target_->terminal) return;
    if (!active) {
        // The end of another update than the armed one changes nothing.
        if (!armed || armed->generation != generation) return;
        armed.reset();
        ++target_->counters.cancelled;
        timer_.cancel();
        return;
    }
    // Generations may wrap around, so only their difference tells which is newer.
    if (armed && static_cast<std::int64_t>(generation - armed->generation) <= 0) return;
    // With 7 armed, 7 and 6 were turned away above and 8 gets here. The counter depends on whether
    // something was armed, so this has to precede the assignment.
    ++(armed ? target_->counters.rearmed : target_->counters.armed);
    const auto timeout =
        std::chrono::duration_cast<platform::Duration>(std::chrono::duration<double>(timeoutSeconds));
    armed = {.generation = generation, .deadline = platform::Clock::now() + timeout};
    timer_.arm(armed->deadline);
}

void SynchronizedOutputWatchdog::invalidate() {
    // Declared before the lock, so a last reference is dropped after the lock is released.
    std::shared_ptr<Terminal> terminal;
    std::unique_lock lock(target_->mutex);
    if (std::exchange(target_->isInvalidated, true)) return;
    terminal.swap(target_->terminal);
    target_->armed.reset();
    timer_.cancel();
    // Waiting releases the lock, which fire() needs to count itself out.
    target_->leftTerminal.wait(lock, [&] { return target_->callsInFlight == 0; });
}

SynchronizedOutputWatchdog::Counters SynchronizedOutputWatchdog::counters() const {
    const std::lock_guard lock(target_->mutex);
    return target_->counters;
}

} // namespace cobaltine
