/*
 * Times the work on a selection in a terminal of 200 columns with a scrollback of 100,000 rows:
 * dragging, printing while it stands, copying, and double clicks on awkward text. Each benchmark
 * builds a Desk, which feeds its text and keeps the lock for the whole run. This happens before
 * the loop, so it isn't timed.
 */
#include "engine/selection/SelectionService.h"
#include "engine/terminal/Terminal.h"

#include <benchmark/benchmark.h>
#include <mutex>
#include <string>

using namespace cobaltine;

namespace {

std::string repeated(std::string_view text, int count) {
    std::string result;
    while (count-- > 0) result += text;
    return result;
}

TerminalOptions deskOptions() {
    TerminalOptions options;
    options.cols = 200;
    options.rows = 50;
    options.scrollback = 100'000;
    return options;
}

/// A terminal full of text, its lock held, with a selection.
struct Desk {
    explicit Desk(std::string_view text) { terminal->feed(text); }
    std::int64_t lastRow() const { return terminal->buffer().lines().count() - 1; }

    // The order counts: the lock needs the terminal, and on destruction the selection goes first,
    // then the lock, then the terminal.
    std::shared_ptr<Terminal> terminal = std::make_shared<Terminal>(nullptr, deskOptions());
    std::unique_lock<TerminalLock> lock{terminal->terminalLock};
    SelectionService selection{*terminal};
};

// 100,050 lines are the scrollback plus the 50 rows of the screen, enough to fill the buffer.
const std::string shortLines =
    repeated("drwxr-xr-x 2 user user 4096 Jan  1 12:00 some-directory\r\n", 100'050);

void extendByCharacters(benchmark::State& state) {
    Desk desk(shortLines);
    desk.selection.startSelection({5, 0});
    std::int64_t column = 0;
    // The column moves each turn, 1, 2 up to 199, then 0, so no drag repeats the one before.
    for (auto _ : state) desk.selection.dragExtend({++column % 200, desk.lastRow()});
}
BENCHMARK(extendByCharacters)->Unit(benchmark::kMillisecond);

/// The whole scrollback is one wrapped line, whose beginning is sought anew each time.
void extendByRows(benchmark::State& state) {
    // 20 times ten digits make a row of 200, so 100,050 rows are filled without a line break.
    Desk desk(repeated("0123456789", 20 * 100'050));
    desk.selection.select(desk.lastRow());
    std::int64_t step = 0;
    for (auto _ : state) desk.selection.dragExtend({0, desk.lastRow() - ++step % 50});
}
BENCHMARK(extendByRows)->Unit(benchmark::kMillisecond);

/// The program writes on the last row, the selection ends in the middle of the screen.
void feedWhileSelected(benchmark::State& state) {
    Desk desk(shortLines);
    desk.selection.selectRows(0, desk.lastRow() - 25);
    // A carriage return without a line feed makes each turn overwrite the same row, so nothing
    // scrolls and the selected rows stay put.
    for (auto _ : state) desk.selection.keepWhileUnchanged([&] { desk.terminal->feed("some text\r"); });
    if (!desk.selection.isActive()) state.SkipWithError("the selection is gone");
}
BENCHMARK(feedWhileSelected)->Unit(benchmark::kMillisecond);

void copyAll(benchmark::State& state) {
    Desk desk(shortLines);
    desk.selection.selectAll();
    for (auto _ : state) benchmark::DoNotOptimize(desk.selection.getSelectedText());
}
BENCHMARK(copyAll)->Unit(benchmark::kMillisecond);

/// What a server can print to make a double click slow.
void doubleClick(benchmark::State& state, std::string_view text, Position fromLast) {
    Desk desk(text);
    for (auto _ : state) desk.selection.selectWordOrExpression({fromLast.col, desk.lastRow() - fromLast.row});
}
// 40,001 characters fill 200 rows and one cell, so a click at column 100, 100 rows above the last,
// hits offset 20,100, among the closing brackets.
const std::string manyURLs = repeated("a://", 5'000) + repeated(")", 20'000) + "(";
const std::string manyAddresses = repeated("a://(", 4'000) + repeated(")]", 10'000);
const std::string manyQuotes = repeated("\"", 20'000) + repeated("\\\"", 10'000);
// Enough to fill the whole buffer. The click goes to the ] in the last cell, and the text has no [
// to be its partner.
const std::string manyBrackets = repeated("(", 200 * 100'050 - 1) + "]";
BENCHMARK_CAPTURE(doubleClick, urls, manyURLs, {100, 100})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(doubleClick, closedURLs, manyAddresses, {100, 100})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(doubleClick, quotes, manyQuotes, {100, 100})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(doubleClick, lostBracket, manyBrackets, {199, 0})->Unit(benchmark::kMillisecond);

} // namespace
