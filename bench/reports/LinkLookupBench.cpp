/*
 * Times the search for a link at a fixed place in one long unbroken line, of 240 or 200,000
 * characters. firstLinkLookup clears lastLine before each lookup, while nextLinkLookup leaves it
 * as the turn before did, so the two show what the kept state saves. Line holds the terminal's
 * lock from construction to destruction.
 */
#include "engine/reports/LinkLookup.h"
#include "engine/terminal/Terminal.h"

#include <benchmark/benchmark.h>

namespace cobaltine {
namespace {

/// A compiler's messages, as long as wanted and without a line break.
std::string messages(std::size_t length) {
    std::string text;
    while (text.size() < length)
        text += "engine/model/Buffer.cpp:12:3: warning: see https://docs.example/w/" +
                std::to_string(text.size()) + " and/or ask, either way; ";
    // The loop may overshoot by part of a message, so the end is cut to the exact length.
    text.resize(length);
    return text;
}

struct Line {
    explicit Line(std::size_t length) {
        terminal->terminalLock.lock();
        terminal->feed(messages(length));
    }
    ~Line() { terminal->terminalLock.unlock(); }

    auto find() { return implicitLinkMatch(*terminal, {.col = 20, .row = 1}, terminal->buffer()); }

    std::shared_ptr<Terminal> terminal = [] {
        TerminalOptions options;
        // Room for the whole line: 200,000 characters fit in 10,000 rows from 20 columns on.
        options.scrollback = 10'000;
        return std::make_shared<Terminal>(nullptr, options);
    }();
};

/// Programs wait for the lock meanwhile.
void firstLinkLookup(benchmark::State& state) {
    Line line(static_cast<std::size_t>(state.range(0)));
    for (auto _ : state) {
        line.terminal->hyperlinks.lastLine.reset();
        benchmark::DoNotOptimize(line.find());
    }
}
BENCHMARK(firstLinkLookup)->Arg(240)->Arg(200'000)->Unit(benchmark::kMicrosecond);

void nextLinkLookup(benchmark::State& state) {
    Line line(static_cast<std::size_t>(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(line.find());
}
BENCHMARK(nextLinkLookup)->Arg(240)->Arg(200'000)->Unit(benchmark::kMicrosecond);

} // namespace
} // namespace cobaltine
