#pragma once

#include "platform/Queue.h"

#include <deque>
#include <map>
#include <mutex>
#include <unordered_map>

namespace platform {

/// The jobs of one queue: those that are due, and those that wait for their time. Not safe by itself; each
/// queue guards it with its own mutex.
class JobList {
  public:
    void add(Job job) { due_.push_back({.job = std::move(job)}); }

    Queue::Delayed add(Instant time, Job job);

    /// Destroys a job that waits for its time or its turn; false when there is none. Takes the mutex itself
    /// and frees it first: what the job holds may use the queue.
    bool cancel(Queue::Delayed job, std::mutex& mutex);

    /// The next job to run at `now`; empty when there is none.
    Job takeNext(Instant now);

    bool hasDue() const { return !due_.empty(); }
    std::optional<Instant> nextTime() const;

  private:
    Job take(Queue::Delayed job);
    Job takeDue(Queue::Delayed job);

    using Waiting = std::multimap<Instant, std::pair<Queue::Delayed, Job>>;

    struct Due {
        std::optional<Queue::Delayed> id = {}; ///< of a job that waited for its time
        Job job;
    };

    std::deque<Due> due_;
    Waiting waiting_;
    std::unordered_map<Queue::Delayed, Waiting::iterator> places_;
    std::uint64_t lastId_ = 0;
};

} // namespace platform
