/*
 * Measures how fast 16 MiB of a child's output reach their reader. bareReadLoop sets the mark with
 * plain reads; takeFlood sends a flood through LocalProcess to a Consumer, which may pass it to a
 * Terminal. Both start the clock at the first bytes, so the start of the shell and the pause stay
 * out. The Consumer fills in its results and then releases done, after which the waiting thread
 * reads them.
 */
#include "bench/process/Children.h"

#include "engine/terminal/Terminal.h"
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

/// The pause lets whoever listens settle first.
std::string flood(const std::string& source) {
    return "sleep 0.1; " + source + " | head -c " + std::to_string(floodSize);
}
const std::string zeros = flood("cat /dev/zero");
// yes ends each line with a line feed alone, and raw mode adds no carriage return, so printf
// supplies it.
const std::string lines = flood("yes \"$(printf 'A line of plain text, as long as many lines are.\\r')\"");

// Megabytes of a million bytes: 16,777,216 bytes in one second are about 16.8 MB/s.
double megabytesPerSecond(platform::Duration time) {
    return static_cast<double>(floodSize) / 1e6 / std::chrono::duration<double>(time).count();
}

double bareReadLoop() {
    const bench::BareChild source(zeros);
    std::vector<char> bytes(65536);
    std::size_t received = 0;
    Instant start;
    while (received < floodSize) {
        const ssize_t count = read(source.child.primary.get(), bytes.data(), bytes.size());
        // A read that ends or fails before the whole flood is in gives 0.
        if (count <= 0) return 0;
        if (received == 0) start = Clock::now();
        received += static_cast<std::size_t>(count);
    }
    return megabytesPerSecond(Clock::now() - start);
}

/// Measures one flood, which it feeds to the terminal if it has one.
struct Consumer : bench::Listener {
    explicit Consumer(std::shared_ptr<Terminal> fed = nullptr) : terminal(std::move(fed)) {}

    void dataReceived(Bytes data) override {
        if (received == 0) {
            start = Clock::now();
            // Holds the count at the start until the last batch turns it into the difference.
            allocations = AllocationCounter::wholeProcess();
        }
        if (terminal) terminal->terminalLock.withLock([&] { terminal->parse(data); });
        ++batches;
        received += data.size();
        if (received < floodSize) return;
        speed = megabytesPerSecond(Clock::now() - start);
        allocations = AllocationCounter::wholeProcess() - allocations;
        // Has to come last: takeFlood goes on from here, and its callers read the fields.
        done.release();
    }

    const std::shared_ptr<Terminal> terminal;
    std::size_t received = 0;
    std::size_t batches = 0;
    std::uint64_t allocations = 0;
    Instant start;
    double speed = 0;
    std::binary_semaphore done{0};
};

std::shared_ptr<Consumer> takeFlood(const std::string& script, std::shared_ptr<Terminal> terminal = nullptr) {
    const auto consumer = std::make_shared<Consumer>(std::move(terminal));
    const auto process = std::make_shared<LocalProcess>(consumer, nullptr, LocalProcess::Delivery::direct);
    process->startProcess({.executable = "/bin/sh", .args = bench::shellArguments(script)});
    consumer->done.acquire();
    return consumer;
}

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
            const std::shared_ptr<Consumer> consumer = takeFlood(zeros);
            speeds.push_back(consumer->speed);
            // The share is taken within a pair, so a load that slows both halves largely cancels
            // out.
            shares.push_back(consumer->speed / bare);
            batches += consumer->batches;
            allocations += consumer->allocations;
        }
    }
    state.counters["MB/s"] = bench::percentile(speeds, 0.5);
    state.counters["share_of_bare_loop"] = bench::percentile(shares, 0.5);
    // Counts the bytes of one iteration, so it relies on Iterations(1). The division is one of
    // whole numbers: 150,994,944 bytes in 2304 batches give 65,536.
    state.counters["bytes_per_batch"] = static_cast<double>(floodSize * pairs / batches);
    state.counters["allocations_per_batch"] = static_cast<double>(allocations) / static_cast<double>(batches);
}
BENCHMARK(childToEmptyConsumer)->Iterations(1)->Unit(benchmark::kMillisecond);

/// The same way on to a screen with scrollback.
void childToScreen(benchmark::State& state) {
    std::vector<double> speeds;
    // A new terminal each turn, so no flood meets the scrollback of the one before; nine turns
    // give a middle value.
    for (auto _ : state) speeds.push_back(takeFlood(lines, std::make_shared<Terminal>(nullptr))->speed);
    state.counters["MB/s"] = bench::percentile(speeds, 0.5);
}
BENCHMARK(childToScreen)->Iterations(9)->Unit(benchmark::kMillisecond);

} // namespace
