/*
 * Measures how fast a terminal takes in the contents of files. Each file is repeated to a common
 * size and fed five times to one terminal, and the middle run is printed both in MB/s and relative
 * to a small loop timed on the same bytes. A separate sixth pass looks for the longest call and
 * counts allocations, so that its extra clock readings don't slow the timed runs. Options are read
 * completely before the first file is measured.
 */
#include "tools/vt/Bench.h"

#include "engine/model/CellStores.h"
#include "engine/terminal/Terminal.h"
#include "platform/testing/AllocationCounter.h"
#include "tools/vt/FrameBench.h"
#include "tools/vt/Options.h"
#include "tools/vt/PaintBench.h"
#include "tools/vt/Screen.h"
#include "tools/vt/WorkedTime.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <mutex>

namespace vt {

namespace {

using namespace cobaltine;
constexpr std::size_t fedBytes = 16 << 20;

// Drops what the terminal would send back to a program, so replies cost next to nothing.
struct Silent : TerminalDelegate {
    void send(Terminal&, Bytes) override {}
};

/// This machine's own pace: one dependent step for each byte. It makes noisy machines comparable.
double yardstickSeconds(std::string_view text) {
    // Built once and before the clock starts. The sums wrap at 256: entry 1 is 10, and entry 37 is
    // 262 - 256 = 6. Since 7 is odd, each byte value occurs exactly once.
    static const std::array<std::uint8_t, 256> table = [] {
        std::array<std::uint8_t, 256> steps{};
        for (std::size_t i = 0; i < steps.size(); ++i) steps[i] = static_cast<std::uint8_t>(i * 7 + 3);
        return steps;
    }();
    const double start = workedSeconds();
    std::uint8_t s = 0;
    // Each index needs the previous result, so the processor can't do the steps side by side.
    for (const char byte : text) s = table[s ^ static_cast<std::uint8_t>(byte)];
    [[maybe_unused]] static volatile std::uint8_t result;
    // Writing to a volatile keeps the compiler from removing the loop as useless.
    result = s;
    return workedSeconds() - start;
}

struct Run {
    double seconds = 0;
    double yardsticks = 0;
};

struct Calls {
    double longest = 0; ///< in seconds
    std::uint64_t allocations = 0;
};

Run feed(Terminal& terminal, std::string_view text, std::size_t piece) {
    Run run;
    const double start = workedSeconds();
    for (std::size_t at = 0; at < text.size(); at += piece) terminal.feed(text.substr(at, piece));
    run.seconds = workedSeconds() - start;
    // More is faster: when the yardstick takes 0.02 s and the terminal 0.1 s for the same text,
    // this is 0.2. It is timed right after the feeding, so that both meet the machine in a similar
    // state.
    run.yardsticks = yardstickSeconds(text) / run.seconds;
    return run;
}

/// What a look at each call tells. It takes time itself, and so does not go with the speed.
Calls watchCalls(Terminal& terminal, std::string_view text, std::size_t piece) {
    Calls calls;
    const std::uint64_t allocationsBefore = platform::AllocationCounter::thisThread();
    for (std::size_t at = 0; at < text.size(); at += piece) {
        const double start = workedSeconds();
        terminal.feed(text.substr(at, piece));
        calls.longest = std::max(calls.longest, workedSeconds() - start);
    }
    // The counter is read before and after, so the result covers this pass and this thread alone.
    calls.allocations = platform::AllocationCounter::thisThread() - allocationsBefore;
    return calls;
}

void measure(const std::string& path, GridSize size, std::size_t piece) {
    const std::string once = readFile(path);
    // An empty file would also keep the loop below running for ever, as nothing would be added.
    if (once.empty()) throw BadArguments("'" + path + "' is empty");
    // Only whole copies are added: a file of 5 MiB is repeated to 15 MiB, and one of 20 MiB is fed
    // once as it is.
    std::string text = once;
    while (text.size() + once.size() <= fedBytes) text += once;

    Silent host;
    TerminalOptions options;
    options.cols = size.cols;
    options.rows = size.rows;
    options.scrollback = 500;
    const auto terminal = std::make_shared<Terminal>(&host, options);
    const std::lock_guard lock(terminal->terminalLock);
    // Fills the history first, so that the runs don't differ by its growth. With 25 rows these are
    // 525 line feeds: 24 reach the bottom and 501 scroll, enough for the 500 lines kept.
    terminal->feed(std::string(static_cast<std::size_t>(options.scrollback + options.rows), '\n'));

    std::array<Run, 5> runs;
    for (Run& run : runs) run = feed(*terminal, text, piece);
    const Calls calls = watchCalls(*terminal, text, piece);
    std::ranges::sort(runs, {}, &Run::yardsticks);
    // The third of five, so single outliers on either side don't count. Both printed speeds come
    // from this same run.
    const Run& middle = runs[runs.size() / 2];
    std::printf("%s %.1f MB/s %.2f yardsticks longest %.2f ms allocations %llu\n",
                std::filesystem::path(path).filename().c_str(),
                static_cast<double>(text.size()) / middle.seconds / 1e6, middle.yardsticks,
                calls.longest * 1e3, static_cast<unsigned long long>(calls.allocations));
    std::fflush(stdout);
}

CellStores storesCalled(std::string_view name) {
    std::string names;
    for (const CellStores& stores : CellStores::all()) {
        if (stores.name == name) return stores;
        names += (names.empty() ? "" : ", ") + std::string(stores.name);
    }
    throw BadArguments("this machine has no stores '" + std::string(name) + "', but " + names);
}

int run(Arguments arguments) {
    // These two count only as the first argument; what follows them is read by the other
    // benchmark.
    if (!arguments.empty() && arguments[0] == "--paint") return benchPainting(arguments.subspan(1));
    if (!arguments.empty() && arguments[0] == "--frames") return benchFrames(arguments.subspan(1));
    GridSize size{.cols = 80, .rows = 25};
    std::int64_t piece = 64 << 10;
    OptionReader reader(arguments);
    while (const auto name = reader.next()) {
        if (*name == "--size") {
            size = parseSize(reader.value());
        } else if (*name == "--piece") {
            piece = reader.number(1, 1 << 30);
        } else if (*name == "--stores") {
            // This setting holds for the whole process, and no terminal has been made yet when it
            // changes.
            CellStores::current = storesCalled(reader.value());
        } else {
            reader.refuse();
        }
    }
    if (reader.rest().empty()) throw BadArguments("which file?");
    for (const std::string_view path : reader.rest())
        measure(std::string(path), size, static_cast<std::size_t>(piece));
    return 0;
}

} // namespace

const Command bench{
    "bench",
    "[--frames | --paint [--font NAME] [--points P] [--scale S]] [--size COLSxROWS] [--piece BYTES] "
    "[--stores NAME] FILE...",
    run};

} // namespace vt
