/*
 * Times two ways to read a full screen as content: row by row as text under the lock, and as one
 * snapshot of the terminal. Both start from fullScreen, which sets the cells directly, without a
 * parser.
 */
#include "engine/reports/TerminalContentSnapshot.h"
#include "engine/terminal/Terminal.h"

#include <benchmark/benchmark.h>

namespace cobaltine {
namespace {

/// A full screen of 60 rows and 200 columns, every third row in Cyrillic.
std::shared_ptr<Terminal> fullScreen() {
    auto terminal = std::make_shared<Terminal>(nullptr);
    terminal->resize({.cols = 200, .rows = 60});
    Buffer& buffer = terminal->buffer();
    // Rows 0, 3, 6 and so on, 20 of 60, get a letter that takes two bytes in UTF-8, so the text
    // isn't plain ASCII.
    for (std::int64_t row = 0; row < buffer.rows(); ++row)
        for (std::int64_t column = 0; column < buffer.cols(); ++column)
            buffer.lines()[row].setCharData(column, CharData::character(row % 3 == 0 ? U'ж' : U'x', 1));
    return terminal;
}

/// Programs wait for the lock meanwhile.
void visibleText(benchmark::State& state) {
    const auto terminal = fullScreen();
    for (auto _ : state) {
        // Made outside the lock, so that freeing the strings doesn't lengthen the time it is held.
        std::vector<std::string> rows;
        terminal->terminalLock.withLock([&] {
            Buffer& buffer = terminal->buffer();
            for (std::int64_t row = 0; row < buffer.rows(); ++row)
                rows.push_back(contentRowText(buffer, buffer.yDisp() + row, buffer.cols()));
        });
        benchmark::DoNotOptimize(rows);
    }
}
BENCHMARK(visibleText);

void snapshotOfTheScreen(benchmark::State& state) {
    const auto terminal = fullScreen();
    for (auto _ : state)
        benchmark::DoNotOptimize(contentSnapshot(*terminal, region::Viewport{}, BufferKind::active));
}
BENCHMARK(snapshotOfTheScreen);

} // namespace
} // namespace cobaltine
