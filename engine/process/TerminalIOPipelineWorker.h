#pragma once

#include "engine/process/TerminalIOPipeline.h"

#include <array>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <span>

namespace cobaltine {

/// The ring of a pipeline with its two threads, which keep it alive.
///
/// Slots are filled in turn from `head_` and delivered in the same order from `tail_`. The gather thread
/// never writes into a filled slot, the delivery thread never reads an empty one.
class TerminalIOPipelineWorker : public std::enable_shared_from_this<TerminalIOPipelineWorker> {
  public:
    static constexpr std::size_t slotSize = 65536;

    TerminalIOPipelineWorker(platform::Descriptor primary,
                             std::weak_ptr<TerminalIOPipelineDelegate> delegate);

    void start(std::weak_ptr<TerminalIOPipeline> pipeline);
    void requestDrain(platform::Instant deadline);
    void stop();
    bool waitForThreads(platform::Instant deadline);

    enum class RunPhase : std::uint8_t { streaming, draining, quitting };

    /// What wakes a thread out of `poll`.
    struct WakePipe {
        platform::Descriptor readEnd;
        platform::Descriptor writeEnd;

        static WakePipe open();
        void wake() const;
        void empty() const;
    };
    struct Descriptors {
        platform::Descriptor primary;
        WakePipe control; ///< the run phase has changed
        WakePipe idle;    ///< the ring has become empty while the gather thread was bridging
    };

    // For the gather thread.

    struct FreeSlot {
        std::span<std::uint8_t> bytes;
        std::optional<platform::Instant> drainDeadline = {}; ///< while draining
    };
    /// Waits for room in the ring; none when the thread shall end.
    std::optional<FreeSlot> takeFreeSlot();
    void publish(std::size_t size);

    /// Bridging is to wait for more output with a batch in hand, for as long as the delegate is busy anyway.
    /// False when it is not.
    bool beginBridging();
    void endBridging();

    /// Stay open until the gather thread has ended.
    const Descriptors& descriptors() const { return descriptors_; }
    RunPhase runPhase();

  private:
    static constexpr std::size_t slotCount = 4;

    std::span<std::uint8_t> slot(std::size_t index) const {
        return {storage_.get() + index * slotSize, slotSize};
    }

    void gather();
    void deliver();
    void deliverBatch(Bytes batch) const;
    void notifyFinished() const;
    void releaseSlot();
    void endSoon(std::unique_lock<std::mutex> lock);
    void leave(std::unique_lock<std::mutex> lock);
    void closeDescriptors();

    bool isDrainOver() const;
    void waitForChange(std::unique_lock<std::mutex>& lock);

    const std::weak_ptr<TerminalIOPipelineDelegate> delegate_;
    std::weak_ptr<TerminalIOPipeline> pipeline_; // set before the threads start
    Descriptors descriptors_;
    const std::unique_ptr<std::uint8_t[]> storage_;

    std::mutex mutex_; // guards everything below, and the closing of the descriptors
    std::condition_variable condition_;
    std::array<std::size_t, slotCount> lengths_{};
    std::size_t head_ = 0;
    std::size_t tail_ = 0;
    std::size_t count_ = 0;
    bool isBridging_ = false;
    bool isDone_ = false; // the gather thread has ended
    RunPhase runPhase_ = RunPhase::streaming;
    platform::Instant drainDeadline_;
    int remainingThreads_ = 0;
    bool mayStart_ = true; // until it has started or ended
};

} // namespace cobaltine
