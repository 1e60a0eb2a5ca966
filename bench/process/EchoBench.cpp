/*
 * Measures how long a typed key takes to come back as an echo. Typist goes through LocalProcess,
 * BareTypist writes and reads the terminal itself, and echoOfAKey uses both in turn so that the
 * same load meets both. Each waits at its start for the letter the script prints, which shows that
 * the terminal is set up, and each has one key on its way at a time.
 */
#include "bench/process/Children.h"

#include <benchmark/benchmark.h>
#include <poll.h>
#include <semaphore>
#include <thread>
#include <unistd.h>

using namespace cobaltine;
using namespace std::chrono_literals;
using platform::Clock;
using platform::Duration;
using platform::Instant;

namespace {

// exec puts sleep in the shell's place, so a kill of the child's pid ends the sleep itself.
constexpr const char* echoing = "printf r; exec sleep 1000"; // the terminal itself echoes
constexpr std::uint8_t key = 'x';

struct EchoListener : bench::Listener {
    void dataReceived(Bytes) override {
        // Written before the release and read after the acquire, so the semaphore also orders the
        // access between the threads.
        delivered = Clock::now();
        arrived.release();
    }

    Instant delivered;
    std::binary_semaphore arrived{0};
};

struct Flooded : bench::Listener {
    void dataReceived(Bytes) override {}
};

/// The way of a key: from `send` to the delivery of its echo.
class Typist {
  public:
    Typist() {
        process_->startProcess({.executable = "/bin/sh", .args = bench::shellArguments(echoing)});
        listener_->arrived.acquire();
    }
    Duration type() {
        const Instant start = Clock::now();
        process_->send({&key, 1});
        listener_->arrived.acquire();
        // The time of delivery counts, so the waking of this thread stays out of the figure.
        return listener_->delivered - start;
    }

  private:
    const std::shared_ptr<EchoListener> listener_ = std::make_shared<EchoListener>();
    const std::shared_ptr<LocalProcess> process_ =
        std::make_shared<LocalProcess>(listener_, nullptr, LocalProcess::Delivery::direct);
};

/// The same key without threads and queues between.
class BareTypist {
  public:
    BareTypist() { readEcho(); }
    Duration type() {
        const Instant start = Clock::now();
        // Without a written key there is no echo, and readEcho would wait without limit.
        if (write(source_.child.primary.get(), &key, 1) == 1) readEcho();
        return Clock::now() - start;
    }

  private:
    void readEcho() {
        pollfd polled{source_.child.primary.get(), POLLIN, 0};
        poll(&polled, 1, -1);
        char bytes[64];
        benchmark::DoNotOptimize(read(polled.fd, bytes, sizeof bytes));
    }

    const bench::BareChild source_{echoing};
};

double microseconds(Duration time) {
    return std::chrono::duration<double, std::micro>(time).count();
}

/// A thousand keys at the pace of a burst of typing, alone or while another terminal floods.
void echoOfAKey(benchmark::State& state) {
    constexpr int keys = 1000;
    const auto flood =
        std::make_shared<LocalProcess>(std::make_shared<Flooded>(), nullptr, LocalProcess::Delivery::direct);
    // The process object exists in both cases, but the child that floods is started only with the
    // argument 1.
    if (state.range(0) != 0)
        flood->startProcess({.executable = "/bin/sh", .args = bench::shellArguments("exec cat /dev/zero")});
    std::vector<Duration> times;
    std::vector<Duration> bareTimes;
    for (auto _ : state) {
        Typist typist;
        BareTypist bare;
        for (int i = 0; i < keys; ++i) {
            // The sleeps alone take 12 seconds for 1000 pairs, so the counters hold the result,
            // not the benchmark's own time.
            std::this_thread::sleep_for(6ms);
            times.push_back(typist.type());
            std::this_thread::sleep_for(6ms);
            bareTimes.push_back(bare.type());
        }
    }
    state.counters["p50_us"] = microseconds(bench::percentile(times, 0.5));
    state.counters["p99_us"] = microseconds(bench::percentile(times, 0.99));
    state.counters["bare_p50_us"] = microseconds(bench::percentile(bareTimes, 0.5));
    state.counters["bare_p99_us"] = microseconds(bench::percentile(bareTimes, 0.99));
}
BENCHMARK(echoOfAKey)->ArgName("flood")->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
