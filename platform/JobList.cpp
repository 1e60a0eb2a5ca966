#include "platform/JobList.h"

namespace platform {

Queue::Delayed JobList::add(Instant time, Job job) {
    const Queue::Delayed id{++lastId_};
    places_.emplace(id, waiting_.emplace(time, std::pair(id, std::move(job))));
    return id;
}

bool JobList::cancel(Queue::Delayed job, std::mutex& mutex) {
    Job taken;
    const std::lock_guard lock(mutex);
    taken = take(job);
    return static_cast<bool>(taken);
}

Job JobList::take(Queue::Delayed job) {
    const auto place = places_.find(job);
    if (place == places_.end()) return {};
    Job taken = std::move(place->second->second.second);
    waiting_.erase(place->second);
    places_.erase(place);
    return taken;
}

Job JobList::takeNext(Instant now) {
    // A delayed job joins the end of the line when its time has come.
    while (!waiting_.empty() && waiting_.begin()->first <= now) add(take(waiting_.begin()->second.first));
    if (due_.empty()) return {};
    Job next = std::move(due_.front());
    due_.pop_front();
    return next;
}

std::optional<Instant> JobList::nextTime() const {
    if (waiting_.empty()) return std::nullopt;
    return waiting_.begin()->first;
}

} // namespace platform
