/*
 * Measures two ways of looking at a terminal's contents. One prepares a frame from rows that the
 * benchmark itself holds, with none or one of them written to beforehand; the other refreshes a
 * debug view of a terminal whose scrollback is full. Both report a number of rows beside the time,
 * which tells how much work the time stands for.
 */
#include "engine/frames/ExternalRenderOwner.h"
#include "engine/view/TerminalDebugView.h"

#include <benchmark/benchmark.h>

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

// What a host of a render-only view pays for a frame of 200x60, and a terminal for being looked at.

using namespace cobaltine;

namespace {

constexpr std::int64_t cols = 200;
constexpr std::int64_t rows = 60;

/// Up to what has to be painted.
void externalFrame(benchmark::State& state, std::int64_t changedRows) {
    TerminalRowStore store;
    std::vector<std::unique_ptr<BufferLine>> lines;
    const auto write = [&](BufferLine& line, std::string_view letter) {
        for (std::int64_t column = 0; column < cols; ++column) store.setCell(line, column, {.text = letter});
    };
    for (std::int64_t row = 0; row < rows; ++row) write(*lines.emplace_back(store.makeLine(cols)), "a");
    TerminalExternalFrame frame;
    frame.columns = cols;
    frame.rows = rows;
    FrameViewState view;
    view.fitGrid(cols, rows, 1);
    // Lives through all iterations, so each `prepare` follows on the one before instead of
    // starting afresh.
    ExternalRenderOwner owner;
    std::size_t damaged = 0;
    for (auto _ : state) {
        state.PauseTiming();
        // Writing is done with the clock stopped; only `prepare` is timed.
        for (std::int64_t row = 0; row < changedRows; ++row) write(*lines[std::size_t(row)], "b");
        state.ResumeTiming();
        damaged =
            owner
                .prepare(
                    frame, store, [&](std::int64_t line) { return lines[std::size_t(line)].get(); }, view)
                .damage.rows.size();
    }
    // The damage of the last iteration alone.
    state.counters["rows"] = static_cast<double>(damaged);
}
BENCHMARK_CAPTURE(externalFrame, nothingNew, 0)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(externalFrame, oneRow, 1)->Unit(benchmark::kMicrosecond);

/// The terminal's lock is held for less than this.
void ringOverlay(benchmark::State& state) {
    TerminalOptions options = TerminalView::defaultOptions();
    options.cols = cols;
    options.rows = rows;
    options.scrollback = state.range(0);
    TerminalView view(TerminalView::Options{.terminal = options});
    // Enough to fill the history: with a scrollback of 500 it feeds 560 lines, 60 of which stay on
    // the screen.
    for (std::int64_t line = 0; line < options.scrollback + rows; ++line)
        view.feed("\r\nA line of text as it stands in any file, more or less.");
    TerminalDebugView ring(view);
    ring.resize(3200, 2000); // as `vt window --ring` makes it
    for (auto _ : state) ring.refresh();
    state.counters["rows"] = static_cast<double>(ring.rows().size());
}
BENCHMARK(ringOverlay)->Arg(500)->Arg(100'000)->Unit(benchmark::kMicrosecond);

} // namespace
