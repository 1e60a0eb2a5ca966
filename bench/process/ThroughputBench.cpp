#include "bench/process/Children.h"

#include "platform/testing/AllocationCounter.h"

#include <benchmark/benchmark.h>
#include <semaphore>
#include <unistd.h>

using namespace cobaltine;
using platform::AllocationCounter;
using platform::Clock;
using platform::Instant;

namespace {

constexpr std::size_t floodSize = std::size_t{16} << 20;
const std::string flood = "sleep 0.1; exec head -c " + std::to_string(floodSize) + " /dev/zero";

double megabytesPerSecond(platform::Duration time) {
    return static_cast<double>(floodSize) / 1e6 / std::chrono::duration<double>(time).count();
}

double bareReadLoop() {
    const bench::BareChild source(flood);
    std::vector<char> bytes(65536);
    std::size_t received = 0;
    Instant start;
    while (received < floodSize) {
        const ssize_t count = read(source.child.primary.get(), bytes.data(), bytes.size());
        if (count <= 0) return 0;
        if (received == 0) start = Clock::now();
        received += static_cast<std::size_t>(count);
    }
    return megabytesPerSecond(Clock::now() - start);
}

struct EmptyConsumer : bench::Listener {
    void dataReceived(Bytes data) override {
        if (received == 0) {
            start = Clock::now();
            allocations = AllocationCounter::wholeProcess();
        }
        ++batches;
        received += data.size();
        if (received < floodSize) return;
        end = Clock::now();
        allocations = AllocationCounter::wholeProcess() - allocations;
        done.release();
    }

    std::size_t received = 0;
    std::size_t batches = 0;
    std::uint64_t allocations = 0;
    Instant start;
    Instant end;
    std::binary_semaphore done{0};
};

/// The flood of a child to a consumer that does nothing, against a loop that only reads. In turns, so that a
/// busy machine slows both.
void childToEmptyConsumer(benchmark::State& state) {
    constexpr int pairs = 9;
    std::vector<double> shares;
    std::vector<double> speeds;
    std::size_t batches = 0;
    std::uint64_t allocations = 0;
    for (auto _ : state) {
        for (int pair = 0; pair < pairs; ++pair) {
            const double bare = bareReadLoop();
            const auto consumer = std::make_shared<EmptyConsumer>();
            const auto process =
                std::make_shared<LocalProcess>(consumer, nullptr, LocalProcess::Delivery::direct);
            process->startProcess({.executable = "/bin/sh", .args = bench::shellArguments(flood)});
            consumer->done.acquire();
            speeds.push_back(megabytesPerSecond(consumer->end - consumer->start));
            shares.push_back(speeds.back() / bare);
            batches += consumer->batches;
            allocations += consumer->allocations;
        }
    }
    state.counters["MB/s"] = bench::percentile(speeds, 0.5);
    state.counters["share_of_bare_loop"] = bench::percentile(shares, 0.5);
    state.counters["bytes_per_batch"] = static_cast<double>(floodSize * pairs / batches);
    state.counters["allocations_per_batch"] = static_cast<double>(allocations) / static_cast<double>(batches);
}
BENCHMARK(childToEmptyConsumer)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
