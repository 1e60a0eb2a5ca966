#include "platform/ExitWatcher.h"

#include <poll.h>
#include <sys/syscall.h>

namespace platform {

namespace {

/// Readable when the process has ended; not open when it has been reaped as well.
Descriptor openProcess(pid_t process) {
    return Descriptor(static_cast<int>(syscall(SYS_pidfd_open, process, 0)));
}

} // namespace

ExitWatcher::ExitWatcher(pid_t child, std::shared_ptr<Queue> queue, Job onExit)
    : process_(std::make_shared<Descriptor>(openProcess(child)), POLLIN, std::move(queue),
               std::move(onExit)) {}

} // namespace platform
