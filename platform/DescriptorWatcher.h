#pragma once

#include "platform/Descriptor.h"
#include "platform/Queue.h"

namespace platform {

/// Tells once that a descriptor is ready for `events` (as poll names them), has hung up or is not open.
class DescriptorWatcher {
  public:
    DescriptorWatcher(std::shared_ptr<const Descriptor> descriptor, short events,
                      std::shared_ptr<Queue> queue, Job onReady);
    /// Calls the watch off; on the queue itself nothing comes after this.
    ~DescriptorWatcher();
    DescriptorWatcher(const DescriptorWatcher&) = delete;
    DescriptorWatcher& operator=(const DescriptorWatcher&) = delete;

  private:
    struct Watch;
    class Watches;
    std::shared_ptr<Watch> watch_;
};

} // namespace platform
