#include "engine/model/TerminalLock.h"

#include "platform/Check.h"

#include <utility>

namespace cobaltine {

void TerminalLock::lock() {
    const platform::ThreadId caller = platform::currentThreadId();
    const bool measures = TerminalProfiling::anyEnabled();
    const ProfilingOwner role = measures ? currentProfilingOwner() : ProfilingOwner::other;

    std::unique_lock guard(mutex_);
    CHECK(owner_ != caller);
    const std::uint64_t ticket = nextTicket_++;
    if (ticket != nowServing_) {
        ProfilingInterval wait = ProfilingInterval::begin(ProfilingEvent::lockWait, role);
        ++waiters_;
        condition_.wait(guard, [&] { return nowServing_ == ticket; });
        --waiters_;
        wait.end();
    }
    owner_ = caller;
    if (measures) holdInterval_ = ProfilingInterval::begin(ProfilingEvent::lockHold, role);
}

void TerminalLock::unlock() {
    const platform::ThreadId caller = platform::currentThreadId();
    std::unique_lock guard(mutex_);
    CHECK(owner_ == caller);
    owner_.reset();
    std::optional<ProfilingInterval> hold = std::exchange(holdInterval_, std::nullopt);
    ++nowServing_;
    // All of them: only the one with the next ticket goes on, and it may be any.
    if (waiters_ > 0) condition_.notify_all();
    guard.unlock();
    if (hold) hold->end();
}

bool TerminalLock::isHeldByCurrentThread() const {
    std::lock_guard guard(mutex_);
    return owner_ == platform::currentThreadId();
}

std::int64_t TerminalLock::waiters() const {
    std::lock_guard guard(mutex_);
    return waiters_;
}

void TerminalLock::preconditionLocked() const {
    CHECK(isHeldByCurrentThread());
}

} // namespace cobaltine
