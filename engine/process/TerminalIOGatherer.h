#pragma once

#include "engine/process/TerminalIOPipelineWorker.h"

namespace cobaltine {

/// Reads the child's output into the ring and decides when a batch is large enough to be handed over.
///
/// The echo of a key goes at once. A steady stream of small writes is gathered in short naps. While the
/// delegate is busy, a large batch stays in hand and grows, for a short time.
class TerminalIOGatherer {
  public:
    explicit TerminalIOGatherer(TerminalIOPipelineWorker& worker) : worker_(worker) {}

    void run();

  private:
    /// What comes after a batch. One that holds any bytes is published first.
    enum class Next : std::uint8_t { batch, waitForData, finish };

    struct Batch {
        std::span<std::uint8_t> slot;
        std::optional<platform::Instant> drainDeadline = {};
        platform::Instant start;
        std::size_t size = 0;
        std::size_t sizeAtNap = 0; ///< at the last one; 0 before the first
        int retries = 0;           ///< since bytes came last
        std::optional<platform::Instant> firstBridge = {};
    };

    void openBatch(const TerminalIOPipelineWorker::FreeSlot& slot);
    Next fillBatch();
    void publishBatch();
    bool waitForData();

    // What to do when the terminal has nothing more for now; none means to read again.
    std::optional<Next> ranDry();
    std::optional<Next> smallBatchRanDry();
    std::optional<Next> largeBatchRanDry();
    std::optional<Next> bridge();
    void nap();
    void noteGrowthInNap();

    TerminalIOPipelineWorker& worker_;
    const int primary_ = worker_.descriptors().primary.get();
    Batch batch_;

    // These outlive a batch.
    platform::Duration idleGap_ = platform::Duration::max(); // how long the last data let us wait
    platform::Instant burstStart_;
    int largeNaps_ = 0; // in a row
    platform::Instant noNapsBefore_;
    bool wasLargeWithoutNap_ = false;
};

} // namespace cobaltine
