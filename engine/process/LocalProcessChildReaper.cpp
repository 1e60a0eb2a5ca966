#include "engine/process/LocalProcessChildReaper.h"

#include <cerrno>
#include <csignal>
#include <sys/wait.h>
#include <utility>

namespace cobaltine {

void LocalProcessChildReaper::signal(int number) {
    std::lock_guard lock(mutex_);
    if (isSignalAllowed_) kill(child_, number);
}

std::optional<int> LocalProcessChildReaper::reap() {
    // Leaves the child unreaped, so that its id stays taken until signals are forbidden.
    siginfo_t info;
    int waited = 0;
    do waited = waitid(P_PID, static_cast<id_t>(child_), &info, WEXITED | WNOWAIT);
    while (waited < 0 && errno == EINTR);

    std::lock_guard lock(mutex_);
    if (!std::exchange(isSignalAllowed_, false) || waited < 0) return std::nullopt;
    int status = 0;
    pid_t reaped = 0;
    do reaped = waitpid(child_, &status, 0);
    while (reaped < 0 && errno == EINTR);
    if (reaped != child_) return std::nullopt;
    return status;
}

} // namespace cobaltine
