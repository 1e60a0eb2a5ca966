#pragma once

#include "platform/DescriptorWatcher.h"

#include <sys/types.h>

namespace platform {

/// Tells once that a child process has ended, also when it had before the watch began. The child is not
/// reaped: that stays with its owner.
class ExitWatcher {
  public:
    /// Destroying it calls the watch off; on the queue itself nothing comes after that.
    ExitWatcher(pid_t child, std::shared_ptr<Queue> queue, Job onExit);

  private:
    DescriptorWatcher process_;
};

} // namespace platform
