/*
 * Measures basic costs under the terminal: scanning a megabyte for a byte, and taking the lock
 * with and without a rival. The text is one letter throughout, so no scan finds what it seeks and
 * each goes to the end, which makes the three figures comparable.
 */
#include "engine/model/ByteScan.h"
#include "engine/model/TerminalLock.h"

#include "platform/Time.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <cstring>
#include <string>

using namespace cobaltine;

namespace {

const std::string text(1 << 20, 'a');
// Initialised after text, as the order within a source file guarantees; swapped, the pointer would
// come from a string not yet built.
const auto* const bytes = reinterpret_cast<const std::uint8_t*>(text.data());
constexpr std::int64_t size = 1 << 20;

void memchrOver1MB(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(std::memchr(text.data(), '\n', text.size()));
    state.SetBytesProcessed(state.iterations() * size);
}
BENCHMARK(memchrOver1MB);

void firstControlByteOver1MB(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(ByteScan::firstControlByte(bytes, size, 0));
    state.SetBytesProcessed(state.iterations() * size);
}
BENCHMARK(firstControlByteOver1MB);

void firstNonASCIIByteOver1MB(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(ByteScan::firstNonASCIIByte(bytes, size, 0));
    state.SetBytesProcessed(state.iterations() * size);
}
BENCHMARK(firstNonASCIIByteOver1MB);

void uncontendedLock(benchmark::State& state) {
    TerminalLock lock;
    for (auto _ : state) {
        lock.lock();
        lock.unlock();
    }
}
BENCHMARK(uncontendedLock);

/// Two threads that want the lock all the time; the counters tell the longest wait of each.
void contendedLock(benchmark::State& state) {
    // Static, so both threads contend for one lock, while longest belongs to each thread.
    static TerminalLock lock;
    platform::Duration longest{};
    for (auto _ : state) {
        const platform::Instant asked = platform::Clock::now();
        lock.lock();
        longest = std::max(longest, platform::Clock::now() - asked);
        lock.unlock();
    }
    // Counters of the same name are added up over threads; the index in the name keeps the two
    // waits apart.
    const std::string name = "longest_wait_us_" + std::to_string(state.thread_index());
    state.counters[name] = std::chrono::duration<double, std::micro>(longest).count();
}
BENCHMARK(contendedLock)->Threads(2)->UseRealTime();

} // namespace
