/*
 * Times searches through a long scrollback, in English, Russian and Japanese, as separate lines or
 * as one wrapped line. fullScrollback feeds the text under the lock and lets go on return, so each
 * benchmark takes the lock anew and holds it for all its turns. The word sought stands at the very
 * end, or nowhere; highlighting looks at one screen in the middle instead.
 */
#include "engine/selection/SearchService.h"
#include "engine/terminal/Terminal.h"

#include <benchmark/benchmark.h>

namespace cobaltine {
namespace {

constexpr std::int64_t rows = 100'000;

constexpr std::string_view english = "some text ";
constexpr std::string_view russian = "some текст ";
constexpr std::string_view japanese = "text 日本 ";

enum Layout { lines, oneLine };

/// Nearly full rows, as lines of their own or as a single line, and the word to find in the last one.
std::shared_ptr<Terminal> fullScrollback(std::string_view words, Layout layout) {
    TerminalOptions options;
    options.cols = 80;
    options.rows = 50;
    options.scrollback = rows;
    auto terminal = std::make_shared<Terminal>(nullptr, options);
    const std::lock_guard lock(terminal->terminalLock);
    std::string row;
    // Seven repeats take 70 columns, or 77 in Russian, so a row of 80 doesn't wrap. As one line,
    // 7,000,000 columns fill 87,500 rows and stay within the scrollback.
    for (int i = 0; i < 7; ++i) row += words;
    if (layout == lines) row += "\r\n";
    for (std::int64_t i = 0; i < rows; ++i) terminal->feed(row);
    terminal->feed("needle");
    return terminal;
}

/// The whole text is read and searched, with programs waiting for the lock.
void firstMatch(benchmark::State& state, std::string_view words, Layout layout, SearchPattern pattern) {
    const auto terminal = fullScrollback(words, layout);
    const std::lock_guard lock(terminal->terminalLock);
    SearchService search(*terminal);
    for (auto _ : state) {
        // Without this, later turns could use what an earlier one gathered.
        search.invalidate();
        if (!search.findNext(pattern)) state.SkipWithError("not found");
    }
}
// The first lines is the name in the report, the second the Layout. The text has a small n, so a
// match needs a search that ignores case.
BENCHMARK_CAPTURE(firstMatch, lines, english, lines, {"Needle"})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(firstMatch, oneLine, english, oneLine, {"Needle"})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(firstMatch, russianLines, russian, lines, {"Needle"})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(firstMatch, japaneseLines, japanese, lines, {"Needle"})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(firstMatch, japaneseLine, japanese, oneLine, {"Needle"})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(firstMatch, expressionInLines, english, lines, {"nee.le", {.regex = true}})
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(firstMatch, expressionInOneLine, english, oneLine, {"nee.le", {.regex = true}})
    ->Unit(benchmark::kMillisecond);

/// No match at all, from the end to the beginning.
void searchBackwards(benchmark::State& state) {
    const auto terminal = fullScrollback(english, lines);
    const std::lock_guard lock(terminal->terminalLock);
    SearchService search(*terminal);
    // No invalidate here, so turns after the first may use what the search has kept.
    for (auto _ : state) benchmark::DoNotOptimize(search.findPrevious({"missing"}));
}
BENCHMARK(searchBackwards)->Unit(benchmark::kMillisecond);

/// A frame waits for this.
void highlighting(benchmark::State& state, SearchPattern pattern) {
    const auto terminal = fullScrollback(japanese, oneLine);
    const std::lock_guard lock(terminal->terminalLock);
    SearchService search(*terminal);
    // A generous limit, so that the search is timed to its end and not to the limit.
    search.engine().visibleMatchTimeLimit = std::chrono::seconds(10);
    // Row 50,000 lies inside the 87,500. Eight repeats fill a row, so 50 rows hold 400 matches of
    // e and 1,200 of [et].
    for (auto _ : state)
        benchmark::DoNotOptimize(search.engine().visibleMatches(pattern, rows / 2, terminal->rows()));
}
BENCHMARK_CAPTURE(highlighting, plain, {"e"})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(highlighting, expression, {"[et]", {.regex = true}})->Unit(benchmark::kMillisecond);

} // namespace
} // namespace cobaltine
