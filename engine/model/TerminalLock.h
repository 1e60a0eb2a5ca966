#pragma once

#include "engine/model/Profiling.h"
#include "platform/Thread.h"

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <optional>

namespace cobaltine {

/// The one lock of a terminal. Whoever reads or changes the terminal, its buffers or their lines holds it.
///
/// Callers get it in the order in which they asked, so a flood of output cannot starve the window, nor the
/// window the output. It is not recursive: taking it twice, or releasing it without holding it, stops the
/// program.
class TerminalLock {
  public:
    TerminalLock() = default;
    TerminalLock(const TerminalLock&) = delete;
    TerminalLock& operator=(const TerminalLock&) = delete;

    void lock();
    void unlock();

    template <typename Body>
    decltype(auto) withLock(Body&& body) {
        std::lock_guard guard(*this);
        return body();
    }

    bool isHeldByCurrentThread() const;
    /// How many callers wait for the lock at this moment.
    std::int64_t waiters() const;

    /// Stops the program unless the calling thread holds the lock.
    void preconditionLocked() const;

  private:
    mutable std::mutex mutex_; // guards everything below, never the caller's work
    std::condition_variable condition_;
    std::uint64_t nextTicket_ = 0;
    std::uint64_t nowServing_ = 0;
    std::int64_t waiters_ = 0;
    std::optional<platform::ThreadId> owner_;
    std::optional<ProfilingInterval> holdInterval_;
};

} // namespace cobaltine
