#include "engine/process/TerminalIOGatherer.h"

#include <cerrno>
#include <poll.h>
#include <sys/prctl.h>
#include <time.h>
#include <unistd.h>

namespace cobaltine {

using platform::Clock;
using platform::Duration;
using platform::Instant;
using namespace std::chrono_literals;
using RunPhase = TerminalIOPipelineWorker::RunPhase;

namespace {

constexpr std::size_t largeBatch = 1024;

constexpr Duration gapBeforeBurst = 5ms;
constexpr Duration promptStart = 2ms; // of a burst, in which nothing is held back
constexpr Duration longestSmallBatch = 1ms;
constexpr long napNs = 20'000;

constexpr int largeNapsToStop = 2;
constexpr Duration timeWithoutNaps = 10ms;

constexpr int retriesBeforeBridge = 16;
constexpr Duration longestBridge = 3ms;
constexpr int bridgeStepMs = 1;

} // namespace

void TerminalIOGatherer::run() {
    prctl(PR_SET_TIMERSLACK, 1); // or each nap takes twice as long
    while (const auto slot = worker_.takeFreeSlot()) {
        openBatch(*slot);
        const Next next = fillBatch();
        if (batch_.size > 0) publishBatch();
        if (next == Next::finish) return;
        if (next == Next::waitForData && !waitForData()) return;
    }
}

void TerminalIOGatherer::openBatch(const TerminalIOPipelineWorker::FreeSlot& slot) {
    batch_ = {.slot = slot.bytes, .drainDeadline = slot.drainDeadline, .start = Clock::now()};
    if (idleGap_ < gapBeforeBurst) return;
    burstStart_ = batch_.start;
    largeNaps_ = 0;
    noNapsBefore_ = {};
}

TerminalIOGatherer::Next TerminalIOGatherer::fillBatch() {
    while (true) {
        const std::span<std::uint8_t> rest = batch_.slot.subspan(batch_.size);
        const ssize_t count = read(primary_, rest.data(), rest.size());
        if (count > 0) {
            batch_.size += static_cast<std::size_t>(count);
            batch_.retries = 0;
            if (batch_.drainDeadline && Clock::now() >= *batch_.drainDeadline) return Next::finish;
            if (batch_.size < batch_.slot.size()) continue;
            idleGap_ = {};
            return Next::batch;
        }
        if (count < 0 && errno == EINTR) continue;
        // The end of the stream is an error here (EIO): the last program has closed the terminal.
        if (count == 0 || errno != EAGAIN || batch_.drainDeadline) return Next::finish;
        if (const auto next = ranDry()) return *next;
    }
}

std::optional<TerminalIOGatherer::Next> TerminalIOGatherer::ranDry() {
    return batch_.size < largeBatch ? smallBatchRanDry() : largeBatchRanDry();
}

std::optional<TerminalIOGatherer::Next> TerminalIOGatherer::smallBatchRanDry() {
    if (batch_.size == 0) return Next::waitForData;
    if (batch_.sizeAtNap > 0) {
        largeNaps_ = 0;
        if (batch_.size == batch_.sizeAtNap) return Next::waitForData;
    }
    const Instant now = Clock::now();
    if (wasLargeWithoutNap_ || now < noNapsBefore_ || now - batch_.start >= longestSmallBatch ||
        now - burstStart_ < promptStart)
        return Next::waitForData;
    nap();
    return std::nullopt;
}

std::optional<TerminalIOGatherer::Next> TerminalIOGatherer::largeBatchRanDry() {
    if (batch_.sizeAtNap > 0) {
        noteGrowthInNap();
        return Next::waitForData;
    }
    if (batch_.retries < retriesBeforeBridge) {
        ++batch_.retries;
        return std::nullopt;
    }
    return bridge();
}

/// Naps that keep bringing a lot only hold up a flood.
void TerminalIOGatherer::noteGrowthInNap() {
    if (batch_.size - batch_.sizeAtNap < largeBatch) {
        largeNaps_ = 0;
    } else if (++largeNaps_ == largeNapsToStop) {
        largeNaps_ = 0;
        noNapsBefore_ = Clock::now() + timeWithoutNaps;
    }
}

std::optional<TerminalIOGatherer::Next> TerminalIOGatherer::bridge() {
    const Instant now = Clock::now();
    if (!batch_.firstBridge) {
        batch_.firstBridge = now;
    } else if (now - *batch_.firstBridge >= longestBridge) {
        return Next::waitForData;
    }
    if (!worker_.beginBridging()) return Next::waitForData;

    const auto& [primary, control, idle] = worker_.descriptors();
    pollfd polled[] = {
        {primary.get(), POLLIN, 0}, {control.readEnd.get(), POLLIN, 0}, {idle.readEnd.get(), POLLIN, 0}};
    const int ready = poll(polled, std::size(polled), bridgeStepMs);
    const bool wasInterrupted = ready < 0 && errno == EINTR;
    worker_.endBridging();

    if (wasInterrupted) return std::nullopt;
    if (ready <= 0) return Next::waitForData;
    if (polled[1].revents != 0) {
        control.empty();
        switch (worker_.runPhase()) {
        case RunPhase::streaming: return std::nullopt;
        // Not to wait for data: this wake-up has been read, and there would be no other.
        case RunPhase::draining: return Next::batch;
        case RunPhase::quitting: return Next::finish;
        }
    }
    if (polled[2].revents != 0) {
        idle.empty();
        return Next::waitForData;
    }
    if ((polled[0].revents & POLLIN) != 0) return std::nullopt;
    return Next::waitForData;
}

void TerminalIOGatherer::nap() {
    constexpr timespec time{.tv_sec = 0, .tv_nsec = napNs};
    nanosleep(&time, nullptr);
    batch_.sizeAtNap = batch_.size;
}

void TerminalIOGatherer::publishBatch() {
    wasLargeWithoutNap_ = batch_.size >= largeBatch && batch_.sizeAtNap == 0;
    worker_.publish(batch_.size);
}

/// Whether to go on reading.
bool TerminalIOGatherer::waitForData() {
    const auto& [primary, control, idle] = worker_.descriptors();
    const Instant start = Clock::now();
    while (true) {
        pollfd polled[] = {{primary.get(), POLLIN, 0}, {control.readEnd.get(), POLLIN, 0}};
        if (poll(polled, std::size(polled), -1) < 0) {
            if (errno == EINTR) continue;
            return false;
        }
        if (polled[1].revents != 0) {
            control.empty();
            const RunPhase phase = worker_.runPhase();
            if (phase == RunPhase::quitting) return false;
            if (phase == RunPhase::streaming) continue;
        }
        idleGap_ = Clock::now() - start;
        return true;
    }
}

} // namespace cobaltine
