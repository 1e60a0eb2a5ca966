#pragma once

#include "platform/JobList.h"
#include "platform/Thread.h"

#include <condition_variable>
#include <mutex>

namespace platform {

/// A main queue without an event loop: jobs run when the thread that made it turns it.
class ManualQueue final : public Queue {
  public:
    ManualQueue();

    void async(Job job) override;
    Delayed at(Instant time, Job job) override;
    bool cancel(Delayed job) override;
    bool isCurrent() const override;

    /// Runs everything that is due, with what these jobs add; returns how many ran.
    std::size_t turn();

    /// Turns until the condition holds; false when the time is up first.
    bool turnUntil(const std::function<bool()>& condition, Duration timeout = 10s);

  private:
    const ThreadId owner_;
    std::mutex mutex_;
    std::condition_variable changed_;
    JobList jobs_;
};

} // namespace platform
