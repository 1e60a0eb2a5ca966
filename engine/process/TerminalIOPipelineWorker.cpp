#include "engine/process/TerminalIOPipelineWorker.h"

#include "engine/model/Profiling.h"
#include "engine/process/TerminalIOGatherer.h"
#include "platform/Thread.h"

#include <fcntl.h>

namespace cobaltine {

using platform::Clock;
using platform::Descriptor;
using platform::Instant;

namespace {

thread_local const TerminalIOPipelineWorker* workerOfThread = nullptr;

/// Marks the current thread as one that works for this worker.
class WorkerMark {
  public:
    explicit WorkerMark(const TerminalIOPipelineWorker* worker)
        : earlier_(std::exchange(workerOfThread, worker)) {}
    ~WorkerMark() { workerOfThread = earlier_; }
    WorkerMark(const WorkerMark&) = delete;
    WorkerMark& operator=(const WorkerMark&) = delete;

  private:
    const TerminalIOPipelineWorker* const earlier_;
};

bool makeNonBlocking(const Descriptor& descriptor) {
    const int flags = fcntl(descriptor.get(), F_GETFL);
    return flags >= 0 && fcntl(descriptor.get(), F_SETFL, flags | O_NONBLOCK) == 0;
}

} // namespace

TerminalIOPipelineWorker::WakePipe TerminalIOPipelineWorker::WakePipe::open() {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0) return {};
    return {.readEnd = Descriptor(ends[0]), .writeEnd = Descriptor(ends[1])};
}

void TerminalIOPipelineWorker::WakePipe::wake() const {
    constexpr char byte = 0;
    if (writeEnd) [[maybe_unused]]
        const ssize_t ignored = write(writeEnd.get(), &byte, 1); // a full pipe wakes as well
}

void TerminalIOPipelineWorker::WakePipe::empty() const {
    char bytes[16];
    while (read(readEnd.get(), bytes, sizeof bytes) == sizeof bytes) {
    }
}

TerminalIOPipelineWorker::TerminalIOPipelineWorker(Descriptor primary,
                                                   std::weak_ptr<TerminalIOPipelineDelegate> delegate)
    : delegate_(std::move(delegate)),
      descriptors_{.primary = std::move(primary), .control = WakePipe::open(), .idle = WakePipe::open()},
      storage_(std::make_unique_for_overwrite<std::uint8_t[]>(slotCount * slotSize)) {}

void TerminalIOPipelineWorker::start(std::weak_ptr<TerminalIOPipeline> pipeline) {
    {
        std::lock_guard lock(mutex_);
        if (!std::exchange(mayStart_, false)) return;
        pipeline_ = std::move(pipeline);
        remainingThreads_ = 2;
    }
    if (descriptors_.control.readEnd && descriptors_.idle.readEnd && makeNonBlocking(descriptors_.primary)) {
        platform::startThread([self = shared_from_this()] { self->gather(); });
        platform::startThread([self = shared_from_this()] { self->deliver(); });
        return;
    }
    const WorkerMark mark(this);
    notifyFinished();
    {
        std::lock_guard lock(mutex_);
        isDone_ = true;
        remainingThreads_ = 0;
        condition_.notify_all();
    }
    closeDescriptors();
}

void TerminalIOPipelineWorker::requestDrain(Instant deadline) {
    std::unique_lock lock(mutex_);
    if (runPhase_ == RunPhase::streaming) {
        runPhase_ = RunPhase::draining;
        drainDeadline_ = deadline;
    }
    endSoon(std::move(lock));
}

void TerminalIOPipelineWorker::stop() {
    std::unique_lock lock(mutex_);
    runPhase_ = RunPhase::quitting;
    endSoon(std::move(lock));
}

void TerminalIOPipelineWorker::endSoon(std::unique_lock<std::mutex> lock) {
    descriptors_.control.wake();
    condition_.notify_all();
    const bool neverStarted = std::exchange(mayStart_, false);
    lock.unlock();
    if (neverStarted) closeDescriptors();
}

bool TerminalIOPipelineWorker::waitForThreads(Instant deadline) {
    if (workerOfThread == this) return false;
    std::unique_lock lock(mutex_);
    return condition_.wait_until(lock, deadline, [this] { return remainingThreads_ == 0; });
}

std::optional<TerminalIOPipelineWorker::FreeSlot> TerminalIOPipelineWorker::takeFreeSlot() {
    std::unique_lock lock(mutex_);
    while (runPhase_ != RunPhase::quitting && !isDrainOver()) {
        if (count_ < slotCount) {
            FreeSlot free{.bytes = slot(head_)};
            if (runPhase_ == RunPhase::draining) free.drainDeadline = drainDeadline_;
            return free;
        }
        waitForChange(lock);
    }
    return std::nullopt;
}

void TerminalIOPipelineWorker::publish(std::size_t size) {
    std::lock_guard lock(mutex_);
    lengths_[head_] = size;
    head_ = (head_ + 1) % slotCount;
    ++count_;
    condition_.notify_all();
}

bool TerminalIOPipelineWorker::beginBridging() {
    std::lock_guard lock(mutex_);
    isBridging_ = count_ > 0;
    return isBridging_;
}

void TerminalIOPipelineWorker::endBridging() {
    std::lock_guard lock(mutex_);
    isBridging_ = false;
}

TerminalIOPipelineWorker::RunPhase TerminalIOPipelineWorker::runPhase() {
    std::lock_guard lock(mutex_);
    return runPhase_;
}

void TerminalIOPipelineWorker::gather() {
    const WorkerMark mark(this);
    platform::nameCurrentThread("cobaltine-io-gather");
    TerminalIOGatherer(*this).run();
    std::unique_lock lock(mutex_);
    isDone_ = true;
    leave(std::move(lock));
}

void TerminalIOPipelineWorker::deliver() {
    const WorkerMark mark(this);
    platform::nameCurrentThread("cobaltine-parse");
    TerminalProfiling::markCurrentThread(ProfilingOwner::parse);
    std::unique_lock lock(mutex_);
    while (!isDrainOver()) {
        if (count_ > 0) {
            const Bytes batch = slot(tail_).first(lengths_[tail_]);
            lock.unlock();
            deliverBatch(batch);
            releaseSlot();
            lock.lock();
        } else if (!isDone_) {
            waitForChange(lock);
        } else {
            const bool endedByItself = runPhase_ == RunPhase::streaming;
            lock.unlock();
            if (endedByItself) notifyFinished();
            lock.lock();
            break;
        }
    }
    leave(std::move(lock));
}

void TerminalIOPipelineWorker::deliverBatch(Bytes batch) const {
    const ProfilingInterval interval = ProfilingInterval::begin(ProfilingEvent::ioBatch);
    if (const auto pipeline = pipeline_.lock())
        if (const auto delegate = delegate_.lock()) delegate->ioPipelineDidRead(*pipeline, batch);
    interval.end();
}

void TerminalIOPipelineWorker::notifyFinished() const {
    if (const auto pipeline = pipeline_.lock())
        if (const auto delegate = delegate_.lock()) delegate->ioPipelineDidFinish(*pipeline);
}

void TerminalIOPipelineWorker::releaseSlot() {
    std::unique_lock lock(mutex_);
    lengths_[tail_] = 0;
    tail_ = (tail_ + 1) % slotCount;
    --count_;
    const bool isAwaited = count_ == 0 && isBridging_;
    condition_.notify_all();
    lock.unlock();
    if (isAwaited) descriptors_.idle.wake();
}

void TerminalIOPipelineWorker::leave(std::unique_lock<std::mutex> lock) {
    const bool isLast = --remainingThreads_ == 0;
    condition_.notify_all();
    lock.unlock();
    if (isLast) closeDescriptors();
}

void TerminalIOPipelineWorker::closeDescriptors() {
    Descriptors closing; // outside of the lock: the end of a terminal takes the system a while
    std::lock_guard lock(mutex_);
    std::swap(closing, descriptors_);
}

bool TerminalIOPipelineWorker::isDrainOver() const {
    return runPhase_ == RunPhase::draining && Clock::now() >= drainDeadline_;
}

void TerminalIOPipelineWorker::waitForChange(std::unique_lock<std::mutex>& lock) {
    if (runPhase_ == RunPhase::draining) {
        condition_.wait_until(lock, drainDeadline_);
    } else {
        condition_.wait(lock);
    }
}

} // namespace cobaltine
