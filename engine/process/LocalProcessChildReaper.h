#pragma once

#include <mutex>
#include <optional>
#include <sys/types.h>

namespace cobaltine {

/// The one way to signal a child and to collect its status, so that no signal can hit a stranger who got the
/// child's process id after it.
class LocalProcessChildReaper {
  public:
    explicit LocalProcessChildReaper(pid_t child) : child_(child) {}

    /// Does nothing once the child is reaped.
    void signal(int number);

    /// Waits for the child's end; returns its status as waitpid does, or none when it cannot be known.
    std::optional<int> reap();

  private:
    const pid_t child_;
    std::mutex mutex_;
    bool isSignalAllowed_ = true;
};

} // namespace cobaltine
