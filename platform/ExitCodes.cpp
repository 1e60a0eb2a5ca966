#include "platform/ExitCodes.h"

#include <csignal>

namespace platform {

void keepExitCodes() {
    struct sigaction current{};
    if (sigaction(SIGCHLD, nullptr, &current) == 0 && current.sa_handler == SIG_IGN) signal(SIGCHLD, SIG_DFL);
}

} // namespace platform
