#include "platform/WriteChannel.h"

#include "platform/DescriptorWatcher.h"

#include <atomic>
#include <cerrno>
#include <deque>
#include <fcntl.h>
#include <poll.h>
#include <vector>

namespace platform {

namespace {

struct Block {
    std::vector<std::uint8_t> bytes;
    WriteChannel::Report report;
    std::size_t written = 0;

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
        return 0;
    }
};

} // namespace

struct WriteChannel::Core : std::enable_shared_from_this<Core> {
    const std::shared_ptr<Queue> queue;
    std::atomic<std::size_t> waitingMemory = 0;
    std::atomic<bool> isStopped = false;

    // Only jobs of the queue touch these.
    std::shared_ptr<const Descriptor> descriptor;
    std::deque<Block> blocks;
    std::optional<DescriptorWatcher> untilWritable;

    Core(Descriptor opened, std::shared_ptr<Queue> writer)
        : queue(std::move(writer)), descriptor(std::make_shared<Descriptor>(std::move(opened))) {}

    void add(Block block) {
        blocks.push_back(std::move(block));
        if (!untilWritable) writeOn();
    }

    void writeOn() {
        untilWritable.reset();
        while (!blocks.empty()) {
            const int error = isStopped ? ECANCELED : blocks.front().writeTo(descriptor->get());
            if (error == EAGAIN) {
                untilWritable.emplace(descriptor, POLLOUT, queue,
                                      [core = shared_from_this()] { core->writeOn(); });
                return;
            }
            Block block = std::move(blocks.front());
            blocks.pop_front();
            waitingMemory -= Block::memoryFor(block.bytes.size());
            block.report({.written = block.written, .error = error});
        }
    }

    void stop() {
        writeOn();
        descriptor = std::make_shared<Descriptor>();
    }
};

WriteChannel::WriteChannel(Descriptor descriptor, std::shared_ptr<Queue> queue) {
    fcntl(descriptor.get(), F_SETFL, fcntl(descriptor.get(), F_GETFL) | O_NONBLOCK);
    core_ = std::make_shared<Core>(std::move(descriptor), std::move(queue));
}

void WriteChannel::write(std::span<const std::uint8_t> bytes, Report report) {
    if (core_->waitingMemory > maximumWaiting) {
        core_->queue->async([report = std::move(report)]() mutable { report({.error = ENOBUFS}); });
        return;
    }
    core_->waitingMemory += Block::memoryFor(bytes.size());
    core_->queue->async([core = core_, block = Block{.bytes = {bytes.begin(), bytes.end()},
                                                     .report = std::move(report)}]() mutable {
        core->add(std::move(block));
    });
}

void WriteChannel::stop() {
    if (core_->isStopped.exchange(true)) return;
    core_->queue->async([core = core_] { core->stop(); });
}

} // namespace platform
