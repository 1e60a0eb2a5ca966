#pragma once

#include "platform/Queue.h"

#include <sys/types.h>

namespace platform {

/// Tells once that a child process has ended, also when it had before the watch began. The child is not
/// reaped: that stays with its owner.
class ExitWatcher {
  public:
    ExitWatcher(pid_t child, std::shared_ptr<Queue> queue, Job onExit);
    /// Calls the watch off; on the queue itself nothing comes after this.
    ~ExitWatcher();
    ExitWatcher(const ExitWatcher&) = delete;
    ExitWatcher& operator=(const ExitWatcher&) = delete;

  private:
    struct Watch;
    class Watches;
    std::shared_ptr<Watch> watch_;
};

} // namespace platform
