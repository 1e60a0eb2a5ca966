#include "platform/SerialQueue.h"

#include "platform/JobList.h"
#include "platform/Thread.h"

#include <condition_variable>
#include <mutex>

namespace platform {

namespace {

/// How long a thread waits for more work before it ends. Long enough for a pause in typing.
constexpr Duration idleLife = 5s;

} // namespace

struct SerialQueue::Core : std::enable_shared_from_this<Core> {
    explicit Core(std::string label) : label(std::move(label)) {}

    void wake(std::unique_lock<std::mutex> lock);
    void run();
    void runJobs();

    const std::string label;
    std::mutex mutex;
    std::condition_variable changed;
    JobList jobs;
    bool hasThread = false;
    static thread_local const Core* current;
};

thread_local const SerialQueue::Core* SerialQueue::Core::current = nullptr;

SerialQueue::SerialQueue(std::string label) : core_(std::make_shared<Core>(std::move(label))) {}

void SerialQueue::async(Job job) {
    std::unique_lock lock(core_->mutex);
    core_->jobs.add(std::move(job));
    core_->wake(std::move(lock));
}

Queue::Delayed SerialQueue::at(Instant time, Job job) {
    std::unique_lock lock(core_->mutex);
    const Delayed id = core_->jobs.add(time, std::move(job));
    core_->wake(std::move(lock));
    return id;
}

bool SerialQueue::cancel(Delayed job) {
    return core_->jobs.cancel(job, core_->mutex);
}

bool SerialQueue::isCurrent() const {
    return Core::current == core_.get();
}

void SerialQueue::Core::wake(std::unique_lock<std::mutex> lock) {
    if (hasThread) {
        lock.unlock();
        changed.notify_one();
        return;
    }
    hasThread = true;
    lock.unlock();
    startThread([core = shared_from_this()] { core->run(); });
}

void SerialQueue::Core::run() {
    nameCurrentThread(label);
    current = this;
    runJobs();
    current = nullptr;
}

void SerialQueue::Core::runJobs() {
    std::unique_lock lock(mutex);
    Instant idleSince = Clock::now();
    while (true) {
        const Instant now = Clock::now();
        if (Job job = jobs.takeNext(now)) {
            lock.unlock();
            job();
            job = nullptr;
            lock.lock();
            idleSince = Clock::now();
            continue;
        }
        const std::optional<Instant> next = jobs.nextTime();
        if (!next && now - idleSince >= idleLife) break;
        changed.wait_until(lock, next.value_or(idleSince + idleLife));
    }
    hasThread = false;
}

} // namespace platform
