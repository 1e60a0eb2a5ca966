/*
 * Moves jobs from a map sorted by time to a first-in, first-out line, from which they are handed
 * out. Jobs with a time also have an entry in an index by id, which must change together with the
 * map. Once moved, they keep their id, so cancelling searches the line when the index has no
 * entry.
 */
#include "platform/JobList.h"

#include <algorithm>

namespace platform {

Queue::Delayed JobList::add(Instant time, Job job) {
    const Queue::Delayed id{++lastId_};
    places_.emplace(id, waiting_.emplace(time, std::pair(id, std::move(job))));
    return id;
}

bool JobList::cancel(Queue::Delayed job, std::mutex& mutex) {
    Job taken;
    const std::lock_guard lock(mutex);
    // Moved into a variable older than the lock, the job is destroyed only after the mutex is
    // free.
    taken = take(job);
    return static_cast<bool>(taken);
}

Job JobList::take(Queue::Delayed job) {
    const auto place = places_.find(job);
    if (place == places_.end()) return takeDue(job);
    Job taken = std::move(place->second->second.second);
    waiting_.erase(place->second);
    places_.erase(place);
    return taken;
}

Job JobList::takeDue(Queue::Delayed job) {
    const auto place = std::ranges::find(due_, job, &Due::id);
    if (place == due_.end()) return {};
    Job taken = std::move(place->job);
    due_.erase(place);
    return taken;
}

Job JobList::takeNext(Instant now) {
    // A delayed job joins the end of the line when its time has come.
    while (!waiting_.empty() && waiting_.begin()->first <= now) {
        const Queue::Delayed id = waiting_.begin()->second.first;
        // take also erases the map's first entry, which is what moves the loop on.
        due_.push_back({.id = id, .job = take(id)});
    }
    if (due_.empty()) return {};
    Job next = std::move(due_.front().job);
    due_.pop_front();
    return next;
}

std::optional<Instant> JobList::nextTime() const {
    if (waiting_.empty()) return std::nullopt;
    return waiting_.begin()->first;
}

} // namespace platform
