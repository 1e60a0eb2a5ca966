#pragma once

#include "platform/Queue.h"

#include <deque>
#include <map>
#include <unordered_map>

namespace platform {

/// The jobs of one queue: those that are due, and those that wait for their time. Not safe by itself; each
/// queue guards it with its own mutex.
class JobList {
  public:
    void add(Job job) { due_.push_back(std::move(job)); }

    Queue::Delayed add(Instant time, Job job);

    /// Gives the job back, so that the caller destroys it outside of its mutex; empty when it is not waiting.
    Job take(Queue::Delayed job);

    /// The next job to run at `now`; empty when there is none.
    Job takeNext(Instant now);

    bool hasDue() const { return !due_.empty(); }
    std::optional<Instant> nextTime() const;

  private:
    using Waiting = std::multimap<Instant, std::pair<Queue::Delayed, Job>>;

    std::deque<Job> due_;
    Waiting waiting_;
    std::unordered_map<Queue::Delayed, Waiting::iterator> places_;
    std::uint64_t lastId_ = 0;
};

} // namespace platform
