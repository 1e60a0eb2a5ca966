/*
 * Measures how fast text is printed, and what an open hyperlink adds. The link's opening sequence
 * is fed once and never closed, so it covers each later line; the lock is taken once, before the
 * timing.
 */
#include "engine/terminal/Terminal.h"

#include <benchmark/benchmark.h>

namespace cobaltine {
namespace {

/// Lines of text, inside a link or not.
void printing(benchmark::State& state, std::string_view start) {
    std::string text;
    for (int i = 0; i < 1000; ++i) text += "The quick brown fox jumps over the lazy dog 0123456789\r\n";
    const auto terminal = std::make_shared<Terminal>(nullptr);
    terminal->terminalLock.withLock([&] {
        terminal->feed(start);
        for (auto _ : state) terminal->feed(text);
    });
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * text.size()));
}
BENCHMARK_CAPTURE(printing, plain, "");
BENCHMARK_CAPTURE(printing, insideLink, "\033]8;;https://example.org/\a");

} // namespace
} // namespace cobaltine
