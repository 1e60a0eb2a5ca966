/*
 * Measures the finished program as a user meets it: keys are pressed on a separate X display and
 * pixels are read back from it. `Window` starts the program with a key program inside, whose
 * coloured corner tells when it is ready and when a key has been answered. A further benchmark
 * runs `cat` on a large file, with a window and without one.
 */
#include "bench/view/KeyProgram.h"
#include "platform/Time.h"
#include "platform/testing/TestHands.h"

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <algorithm>
#include <benchmark/benchmark.h>
#include <thread>

// A real window on an X server of its own, from the outside.

using namespace std::chrono_literals;
using platform::Clock;
using platform::TestDisplay;
using platform::TestHands;

namespace {

constexpr std::uint8_t keyX = 53;

// Blue is tested as well, so that white doesn't count: 0xCC0000 is red, 0xFFFFFF is not. The pixel
// must hold nothing above its red byte.
bool isRed(std::uint32_t pixel) {
    return (pixel >> 16) > 0x80 && (pixel & 0xFF) < 0x80;
}

QStringList environmentOf(const TestDisplay& display) {
    QStringList environment;
    for (const std::string& entry : display.environment()) environment << QString::fromStdString(entry);
    return environment;
}

/// `vt window` with a program that answers each key in the window's corner.
class Window {
  public:
    // Returns once the corner has turned red, which the key program paints before it reads
    // anything. There is no limit to the wait.
    explicit Window(bool floods) {
        const std::string log = folder_.filePath("keys").toStdString();
        QStringList arguments{"window", "--"};
        for (const std::string& part : bench::keyProgram(log, floods))
            arguments << QString::fromStdString(part);
        program_.setEnvironment(environmentOf(display_));
        const auto start = Clock::now();
        program_.start(VT_PROGRAM, arguments);
        while (!isRed(hands_.pixel(4, 4))) std::this_thread::sleep_for(200us);
        startTime_ = Clock::now() - start;
        // A pause for the window to settle, after the start has been timed.
        std::this_thread::sleep_for(300ms);
    }
    ~Window() {
        // Ends the process before the members go, as it still uses the display and the folder.
        program_.kill();
        program_.waitForFinished();
    }

    platform::Duration startTime() const { return startTime_; }

    platform::Duration press() {
        // Any change counts as the answer, since the corner goes from red to blue and back in
        // turn.
        const std::uint32_t before = hands_.pixel(4, 4);
        const auto start = Clock::now();
        hands_.press(keyX);
        while (hands_.pixel(4, 4) == before) {
        }
        // Taken before the key is released, so neither the release nor the pause after it is
        // counted.
        const auto taken = Clock::now() - start;
        hands_.release(keyX);
        std::this_thread::sleep_for(30ms);
        return taken;
    }

  private:
    QTemporaryDir folder_;
    TestDisplay display_;
    // Made from the display, so it has to be declared after it.
    TestHands hands_{display_};
    QProcess program_;
    platform::Duration startTime_{};
};

void keyToPixels(benchmark::State& state, bool floods) {
    Window window(floods);
    std::vector<double> times;
    for (auto _ : state) {
        times.push_back(std::chrono::duration<double>(window.press()).count());
        state.SetIterationTime(times.back());
    }
    std::ranges::sort(times);
    // The entry at 50 of 100 sorted times, the upper one of the two in the middle.
    state.counters["median"] = times[times.size() / 2];
}
BENCHMARK_CAPTURE(keyToPixels, quiet, false)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(keyToPixels, flood, true)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

// Each iteration opens a display and a window of its own; closing them is not in the time.
void startToFirstPrompt(benchmark::State& state) {
    for (auto _ : state)
        state.SetIterationTime(std::chrono::duration<double>(Window(false).startTime()).count());
}
BENCHMARK(startToFirstPrompt)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

/// 50 MB of log lines, from the start of the program to its end.
void output(benchmark::State& state, const char* command) {
    const QTemporaryDir folder;
    const TestDisplay display;
    QFile file(folder.filePath("log"));
    if (!file.open(QIODevice::WriteOnly)) return;
    // Each turn adds 1000 lines of 66 bytes, so the file ends at 758 * 66,000 = 50,028,000 bytes.
    while (file.size() < 50'000'000)
        file.write(
            QByteArray("2026-01-01 12:00:00 INFO server.requests: request 7919 took 13 ms\n").repeated(1000));
    // Everything must be in the file before `cat` reads it.
    file.close();
    QProcess program;
    program.setEnvironment(environmentOf(display));
    for (auto _ : state) {
        program.start(VT_PROGRAM, {command, "--", "cat", file.fileName()});
        program.waitForFinished();
    }
}
// Real time, because the work is done in another process, whose processor time isn't counted here.
BENCHMARK_CAPTURE(output, window, "window")->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(output, withoutWindow, "run")->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace
