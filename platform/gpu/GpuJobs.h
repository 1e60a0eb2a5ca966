#pragma once

#include "platform/Queue.h"

#include <condition_variable>
#include <deque>
#include <mutex>

namespace platform {

/// What the GPU's thread has yet to do, in order. Usable from any thread.
class GpuJobs {
  public:
    /// Once the thread has ended, the job is dropped.
    void add(Job job);

    /// Runs jobs until `end` is called and none is left.
    void run();
    void end();

  private:
    std::mutex mutex_;
    std::condition_variable woken_;
    std::deque<Job> jobs_;
    bool isEnding_ = false;
    bool hasEnded_ = false;
};

} // namespace platform
