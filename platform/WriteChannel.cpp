#include "platform/WriteChannel.h"

#include "platform/DescriptorWatcher.h"

#include <atomic>
#include <cerrno>
#include <deque>
#include <fcntl.h>
#include <mutex>
#include <poll.h>
#include <vector>

namespace platform {

namespace {

struct Block {
    std::vector<std::uint8_t> bytes;
    WriteChannel::Report report;
    std::size_t written = 0;
    bool isDone = false; ///< not before its turn, even when it is empty

    /// Roughly the memory that a block takes. Bytes alone don't tell it: millions of short answers would cost
    /// gigabytes.
    static constexpr std::size_t memoryFor(std::size_t bytes) { return bytes + 256; }

    /// Writes until the block is done or the descriptor refuses; returns the errno of that.
    int writeTo(int descriptor) {
        while (written < bytes.size()) {
            const ssize_t count = ::write(descriptor, bytes.data() + written, bytes.size() - written);
            if (count >= 0) {
                written += static_cast<std::size_t>(count);
            } else if (errno != EINTR) {
                return errno;
            }
        }
        isDone = true;
        return 0;
    }
};

} // namespace

struct WriteChannel::Core : std::enable_shared_from_this<Core> {
    const std::shared_ptr<Queue> queue;
    std::atomic<std::size_t> waitingMemory = 0;
    std::atomic<bool> isStopped = false;

    std::mutex mutex; // guards everything below, but not the first block while the queue writes it
    std::shared_ptr<const Descriptor> descriptor;
    std::deque<Block> blocks; ///< not reported yet; the first ones may be written
    bool isWriting = false;
    bool isAwaited = false; ///< a job or the watcher will write on: one for all blocks, however many come
    std::optional<DescriptorWatcher> untilWritable;

    Core(Descriptor opened, std::shared_ptr<Queue> writer)
        : queue(std::move(writer)), descriptor(std::make_shared<Descriptor>(std::move(opened))) {}

    /// When nothing waits, the reader has a key before the queue's thread has even woken up. What is left is
    /// the queue's, and so are errors.
    void add(Block block) {
        constexpr std::size_t longestKey = 4096; // a paste could hold up the caller
        const std::lock_guard lock(mutex);
        const bool isNext = !isStopped && !isWriting && (blocks.empty() || blocks.back().isDone);
        if (isNext && block.bytes.size() <= longestKey) block.writeTo(descriptor->get());
        blocks.push_back(std::move(block));
        if (!std::exchange(isAwaited, true)) queue->async([core = shared_from_this()] { core->writeOn(); });
    }

    // Only jobs of the queue call what follows.

    void writeOn() {
        std::unique_lock lock(mutex);
        untilWritable.reset();
        while (!blocks.empty()) {
            Block& next = blocks.front();
            isWriting = true;
            lock.unlock();
            const int error = isStopped && !next.isDone ? ECANCELED : next.writeTo(descriptor->get());
            lock.lock();
            isWriting = false;
            if (error == EAGAIN) {
                untilWritable.emplace(descriptor, POLLOUT, queue,
                                      [core = shared_from_this()] { core->writeOn(); });
                return;
            }
            Block block = std::move(next);
            blocks.pop_front();
            waitingMemory -= Block::memoryFor(block.bytes.size());
            lock.unlock();
            block.report({.written = block.written, .error = error});
            lock.lock();
        }
        isAwaited = false;
    }

    void stop() {
        writeOn();
        const std::lock_guard lock(mutex);
        descriptor = std::make_shared<Descriptor>();
    }
};

WriteChannel::WriteChannel(Descriptor descriptor, std::shared_ptr<Queue> queue) {
    fcntl(descriptor.get(), F_SETFL, fcntl(descriptor.get(), F_GETFL) | O_NONBLOCK);
    core_ = std::make_shared<Core>(std::move(descriptor), std::move(queue));
}

void WriteChannel::write(std::span<const std::uint8_t> bytes, Report report) {
    if (core_->waitingMemory > maximumWaiting) return report({.error = ENOBUFS});
    core_->waitingMemory += Block::memoryFor(bytes.size());
    core_->add({.bytes = {bytes.begin(), bytes.end()}, .report = std::move(report)});
}

void WriteChannel::stop() {
    if (core_->isStopped.exchange(true)) return;
    core_->queue->async([core = core_] { core->stop(); });
}

} // namespace platform
