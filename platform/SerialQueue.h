#pragma once

#include "platform/Queue.h"

namespace platform {

/// A queue with a thread of its own, which starts with the first job and ends after a while without work.
///
/// Dropping the queue waits for nothing: whatever it was given still runs, delayed jobs included, and then
/// its thread ends. So the last reference may go away anywhere, even in one of its own jobs.
class SerialQueue final : public Queue {
  public:
    explicit SerialQueue(std::string label);

    void async(Job job) override;
    Delayed at(Instant time, Job job) override;
    bool cancel(Delayed job) override;
    bool isCurrent() const override;

  private:
    struct Core;
    std::shared_ptr<Core> core_;
};

} // namespace platform
