/*
 * Times the terminal's line buffer with no parser in front of it: appending to a long scrollback,
 * scrolling a region, interning attributes and rewrapping on a resize. fill first brings a Buffer
 * to the state of a long session, and the timed loops work on that. resizeWrappedLines builds a
 * new buffer for each turn, because a resize uses up the old layout.
 */
#include "engine/model/Buffer.h"

#include "platform/testing/AllocationCounter.h"

#include <benchmark/benchmark.h>

using namespace cobaltine;

namespace {

constexpr std::int64_t historyLines = 10'000;

/// Prints one line of text into the last row, as the terminal does.
void print(Buffer& buffer, std::int64_t cols) {
    PackedCell* cells = buffer.lines()[buffer.lines().count() - 1].edit({0, cols});
    for (std::int64_t column = 0; column < cols; ++column)
        cells[column] = PackedCell{}.withText(PackedCell::Kind::scalar, 'x', WidthState::narrow);
}

void fill(Buffer& buffer, std::int64_t cols, BufferLine::WrapCause everySecond) {
    buffer.fillViewportRows();
    for (std::int64_t row = 0; row < historyLines + buffer.rows(); ++row) {
        // Odd rows carry the cause and even rows none, so rows pair up: at 200 columns a pair
        // holds 400 cells, which is five rows at 80.
        buffer.lines().append({.wrap = row % 2 == 1 ? everySecond : BufferLine::WrapCause::none});
        print(buffer, cols);
    }
    // Set after the appends, since the viewport is the last rows() lines and count() has changed
    // with them.
    buffer.setYBase(buffer.lines().count() - buffer.rows());
    buffer.setYDisp(buffer.yBase());
    buffer.setY(buffer.rows() - 1);
}

void scrollFullRing(benchmark::State& state) {
    const std::int64_t cols = state.range(0);
    Buffer buffer({.cols = 200, .rows = 50}, {.scrollback = historyLines});
    fill(buffer, cols, BufferLine::WrapCause::none);
    std::uint64_t allocated = 0; // the benchmark itself allocates before its first turn
    for (auto _ : state) {
        if (allocated == 0) allocated = platform::AllocationCounter::thisThread();
        buffer.lines().append({});
        if (cols > 0) print(buffer, cols);
    }
    state.counters["allocations"] =
        static_cast<double>(platform::AllocationCounter::thisThread() - allocated);
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(scrollFullRing)->ArgName("printed")->Arg(0)->Arg(80)->Arg(200);

void scrollRegion(benchmark::State& state) {
    Buffer buffer({.cols = 200, .rows = 50}, {.scrollback = historyLines});
    fill(buffer, 0, BufferLine::WrapCause::none);
    // The range begins below the viewport's first row and ends above its last, so both stay out of
    // the region.
    for (auto _ : state) buffer.lines().scrollUp({buffer.yBase() + 1, buffer.yBase() + 48}, {});
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(scrollRegion);

void internRepeatedAttribute(benchmark::State& state) {
    CellArena arena;
    Attribute attributes[] = {{.fg = Attribute::Color::ansi256(1)},
                              {.bg = Attribute::Color::trueColor(1, 2, 3), .style = CharacterStyle::bold}};
    std::size_t next = 0;
    // next goes 1, 0, 1, 0, so an attribute never follows itself; after two turns the arena has
    // met both.
    for (auto _ : state) benchmark::DoNotOptimize(arena.internAttribute(attributes[next ^= 1]));
}
BENCHMARK(internRepeatedAttribute);

/// 200 columns to 80, or back from there.
void resizeWrappedLines(benchmark::State& state) {
    const std::int64_t cols = state.range(0);
    for (auto _ : state) {
        state.PauseTiming();
        auto buffer = std::make_unique<Buffer>(Buffer::Size{.cols = 200, .rows = 50},
                                               Buffer::Options{.scrollback = historyLines});
        fill(*buffer, 200, BufferLine::WrapCause::screenEdge);
        // For the way back the buffer is narrowed with the clock stopped, so the timed resize goes
        // from 80 to 200.
        if (cols == 200) buffer->resize({.cols = 80, .rows = 50});
        state.ResumeTiming();
        buffer->resize({.cols = cols, .rows = 50});
        state.PauseTiming();
        // Freed while the clock stands still, or the release of the buffer would count as
        // resizing.
        buffer.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(resizeWrappedLines)->ArgName("to")->Arg(80)->Arg(200)->Unit(benchmark::kMillisecond);

} // namespace
