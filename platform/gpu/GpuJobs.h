#pragma once

#include "platform/Queue.h"

#include <condition_variable>
#include <deque>
#include <mutex>

namespace platform {

/// What the GPU's thread has yet to do, in order. Usable from any thread.
///
/// A program may end while frames are under way. No job runs any more then: the driver takes itself apart.
class GpuJobs {
  public:
    /// Once the thread has ended, the job is dropped.
    void add(Job job);

    /// Runs jobs until `end` is called and none is left, and then the last one.
    void run(Job last);
    void end();

    /// Lets the end of the program wait for the job under way, when the main thread calls it.
    static void endWithProgram();

  private:
    std::mutex mutex_;
    std::condition_variable woken_;
    std::deque<Job> jobs_;
    bool isEnding_ = false;
    bool hasEnded_ = false;
};

} // namespace platform
