/*
 * Measures how fast the escape sequence parser gets through each of the generated streams. A
 * listener that merely counts and adds stands in for a terminal, and a simple table walk over the
 * first stream gives a pace to compare with on other machines. The benchmarks are registered while
 * a constant is initialised, because their names come from the streams at run time.
 */
#include "bench/streams/Streams.h"
#include "engine/terminal/EscapeSequenceParser.h"

#include <algorithm>
#include <benchmark/benchmark.h>

using namespace cobaltine;

namespace {

/// Does next to nothing with what it hears, so that the parser's own time shows.
struct Listener {
    std::uint64_t calls = 0;
    // Takes in something of what most calls bring, and is shown to the benchmark library at the
    // end, so that the work can't be optimised away.
    std::uint64_t sum = 0;

    void print(Bytes text, std::size_t ascii) { hear(text.size() + ascii); }
    void executeControl(std::uint8_t control) { hear(control); }
    void escDispatch(std::string_view, char final) { hear(final); }
    void csiDispatch(char final, const CsiParameters& parameters, std::string_view) {
        hear(final + parameters[0]);
    }
    std::unique_ptr<DcsHandler> dcsHandler(std::string_view, const CsiParameters&, char) { return {}; }
    void oscDispatch(const OscCommand& command) { hear(command.code); }
    void apcDispatch(Bytes) { hear(0); }
    void parseError(const ParsingState&) { hear(0); }

    // Never inlined, so that each event costs a real call.
    [[gnu::noinline]] void hear(std::uint64_t value) {
        ++calls;
        sum += value;
    }
};

void parse(benchmark::State& state, const std::string& stream, std::size_t pieceLength) {
    EscapeSequenceParser parser(1 << 20);
    Listener listener;
    for (auto _ : state)
        for (std::size_t at = 0; at < stream.size(); at += pieceLength)
            parser.parse({reinterpret_cast<const std::uint8_t*>(stream.data()) + at,
                          std::min(pieceLength, stream.size() - at)},
                         listener);
    benchmark::DoNotOptimize(listener.sum);
    state.SetBytesProcessed(state.iterations() * std::ssize(stream));
    // A rate turned upside down: seconds for each call to the listener, over all iterations.
    state.counters["per_call"] = benchmark::Counter(
        static_cast<double>(listener.calls), benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

/// This machine's own pace: one dependent step for each byte.
void yardstick(benchmark::State& state, const std::string& stream) {
    std::uint8_t table[256];
    for (int i = 0; i < 256; ++i) table[i] = static_cast<std::uint8_t>(i * 7 + 3);
    std::uint8_t s = 0;
    for (auto _ : state) {
        // Each lookup needs the result of the one before, so the processor can't do several at
        // once.
        for (const char byte : stream) s = table[s ^ static_cast<std::uint8_t>(byte)];
        benchmark::DoNotOptimize(s);
    }
    state.SetBytesProcessed(state.iterations() * std::ssize(stream));
}

const int registered = [] {
    static const auto streams = bench::makeStreams(1 << 20);
    benchmark::RegisterBenchmark("yardstick", yardstick, streams[0].bytes);
    for (const bench::Stream& stream : streams)
        benchmark::RegisterBenchmark(("parse/" + std::string(stream.name)).c_str(), parse, stream.bytes,
                                     64 << 10);
    // Every sequence is cut after each byte here, so the parser has to carry its state from call
    // to call.
    benchmark::RegisterBenchmark("parse/single-bytes", parse, streams[0].bytes, 1);
    return 0;
}();

} // namespace
