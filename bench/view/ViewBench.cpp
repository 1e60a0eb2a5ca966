/*
 * Measures a terminal view from inside its own process: a key's way to the program, a drag with a
 * huge selection, and the painting of one row. Events are sent to the view directly, and `turn`
 * runs Qt's event loop between the steps. For the keys the executable starts itself a second time
 * as the program under the terminal, which `main` sorts out first. The key and drag benchmarks
 * take their times by hand, to leave the pauses out and to report a 95th percentile.
 */
#include "bench/view/KeyProgram.h"
#include "engine/view/LocalProcessTerminalView.h"
#include "engine/view/TerminalViewParts.h"

#include <QApplication>
#include <QTemporaryDir>
#include <algorithm>
#include <benchmark/benchmark.h>

// A view of 200x60 without a window system around it.

using namespace cobaltine;
using platform::Clock;
using platform::Duration;

namespace {

// Processes events until the time is over, in short calls, so that the end isn't missed by much.
void turn(Duration time) {
    for (const auto end = Clock::now() + time; Clock::now() < end;)
        QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents, 1);
}

class View : public LocalProcessTerminalView {
  public:
    View() {
        resize(sizeFor(200, 60).toSize());
        show();
        turn(std::chrono::milliseconds(50));
    }
    void press() {
        // `sendEvent` returns when the view has handled the event, so nothing waits in Qt's queue
        // afterwards.
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, Qt::Key_X, {}, "x");
            QCoreApplication::sendEvent(this, &event);
        }
    }
};

/// From the key's event until the program has read its byte.
void keyToProgram(benchmark::State& state, bool floods, bool usesGpu) {
    const QTemporaryDir folder;
    const std::string path = folder.filePath("keys").toStdString();
    bench::KeyLog& log = bench::sharedLog(path);
    View view;
    if (usesGpu && !view.setUseGpu(true)) return state.SkipWithError("there is no GPU device");
    const std::vector<std::string> program = bench::keyProgram(path, floods);
    view.startProcess({.executable = program[0], .args = {program.begin() + 1, program.end()}});
    // Time for the program to start and to set its terminal to raw mode; a key before that could
    // be held back until Enter.
    turn(std::chrono::milliseconds(300));
    std::vector<double> times;
    for (auto _ : state) {
        const std::int64_t before = log.keys;
        const auto start = Clock::now();
        view.press();
        // Waits without running the event loop, so the byte has to reach the program by the key
        // event alone. Sleeping here could disturb what is measured.
        while (log.keys == before) {
        }
        // The program notes the time itself, on a monotonic clock that both processes share. How
        // late this loop notices the key makes no difference.
        const Duration taken = Duration(log.readAt) - start.time_since_epoch();
        times.push_back(std::chrono::duration<double>(taken).count());
        state.SetIterationTime(times.back());
        // Lets the view deal with the program's answer before the next key.
        turn(std::chrono::milliseconds(5));
    }
    std::ranges::sort(times);
    // With 300 iterations this is the entry at 285 of the sorted times, so 14 are behind it.
    state.counters["p95"] = times[times.size() * 95 / 100];
}
BENCHMARK_CAPTURE(keyToProgram, quiet, false, false)
    ->UseManualTime()
    ->Iterations(300)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(keyToProgram, flood, true, false)
    ->UseManualTime()
    ->Iterations(300)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(keyToProgram, floodOnGpu, true, true)
    ->UseManualTime()
    ->Iterations(300)
    ->Unit(benchmark::kMillisecond);

/// A step of the pointer, with this many lines selected, while a program floods the terminal and takes away
/// the lines before them.
void dragStep(benchmark::State& state) {
    constexpr std::int64_t lines = 100'000;
    View view;
    view.operations().changeScrollback(3 * lines);
    const std::string text = "A line of text as it stands in any file, more or less.\r\n";
    // 100 lines more than the scrollback holds. The history is full before the flood begins, so
    // new lines push out old ones from the start.
    for (std::int64_t i = 0; i < 3 * lines + 100; ++i) view.feed(text);
    const auto act = [&](QEvent::Type type, QPointF at) {
        // Qt names no button as the cause of a move; that the left one is held is told by the next
        // argument.
        const Qt::MouseButton button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
        QMouseEvent event(type, at, at, view.mapToGlobal(at), button, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&view, &event);
    };
    view.scrollTo(2 * lines);
    act(QEvent::MouseButtonPress, {4, 4});
    view.scrollTo(3 * lines - 100); // output scrolls by below
    // Lines of 180 characters fit the 200 columns, so none of them wraps.
    view.startProcess({.executable = "/usr/bin/yes", .args = {std::string(180, 'x')}});
    turn(std::chrono::milliseconds(20));

    std::vector<double> times;
    double x = 0;
    for (auto _ : state) {
        // Every step goes to another place, 9 further right, so no move repeats the last one.
        x = x < 1000 ? x + 9 : 0;
        const auto start = Clock::now();
        act(QEvent::MouseMove, {x, 200});
        times.push_back(std::chrono::duration<double>(Clock::now() - start).count());
        state.SetIterationTime(times.back());
        turn(std::chrono::milliseconds(1));
    }
    // Without a selection the times would say nothing about dragging one.
    if (!view.operations().selectionActive()) state.SkipWithError("the selection is gone");
    std::ranges::sort(times);
    state.counters["p95"] = times[times.size() * 95 / 100];
}
BENCHMARK(dragStep)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

/// From the frame's tick to the end of `paintEvent`.
void oneChangedRow(benchmark::State& state) {
    View view;
    for (int row = 0; row < 60; ++row)
        view.feed("\r\nA line of text as it stands in any file, more or less.");
    turn(std::chrono::milliseconds(100));
    for (auto _ : state) {
        state.PauseTiming();
        view.parts().output->inputCame(); // so that the next change is shown at once
        // Writes B over the first letter and then A again: the row is written to, yet its text
        // ends as it began.
        view.feed("\rB\rA");
        state.ResumeTiming();
        view.parts().frames.driver().drainPendingEvents();
    }
    state.counters["frames"] = static_cast<double>(view.parts().frames.driver().counters().frames);
}
BENCHMARK(oneChangedRow)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv) {
    // Comes before Qt and the benchmark library, neither of which the key program needs.
    if (bench::isKeyProgram(argc, argv)) return bench::runKeyProgram(argv);
    // Has to be set before the application object exists, which picks its platform then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
