/*
 * Compares the forms of the cell-writing routines that CellStores::all() offers. A static
 * initializer registers three benchmarks per form before main runs, and each of them goes through
 * writeRuns, which draws the run lengths up front and then times one write per turn.
 */
#include "engine/model/CellStores.h"

#include <benchmark/benchmark.h>
#include <random>
#include <string>
#include <vector>

using namespace cobaltine;

namespace {

/// Runs of random lengths, as words and lines have them.
struct Lengths {
    std::size_t shortest;
    std::size_t longest;
};
constexpr Lengths words{2, 9};
constexpr Lengths lines{10, 70};

template <typename Write>
void writeRuns(benchmark::State& state, Lengths lengths, Write write) {
    // The generator keeps its default seed, so each form gets the same lengths; words give 2 +
    // random() % 8, that is 2 to 9.
    std::mt19937 random;
    std::vector<std::size_t> runs(1 << 14);
    for (std::size_t& run : runs)
        run = lengths.shortest + random() % (lengths.longest - lengths.shortest + 1);
    // Has to hold the longest run, 70 cells; the source text is 80 bytes for the same reason.
    std::vector<PackedCell> cells(80);
    std::size_t next = 0;
    std::int64_t written = 0;
    for (auto _ : state) {
        const std::size_t count = runs[next++ % runs.size()];
        write(cells.data(), count);
        written += static_cast<std::int64_t>(count);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(written);
}

/// Each form that this machine can run, side by side.
const int registered = [] {
    static const std::string text(80, 'x');
    const auto* const bytes = reinterpret_cast<const std::uint8_t*>(text.data());
    for (const CellStores& stores : CellStores::all()) {
        const auto measure = [&](const std::string& what, Lengths lengths, auto write) {
            // The inner lambda copies lengths and write, since it runs long after this loop is
            // over.
            benchmark::RegisterBenchmark((what + "/" + std::string(stores.name)).c_str(),
                                         [=](benchmark::State& state) { writeRuns(state, lengths, write); });
        };
        const auto print = [=](PackedCell* cells, std::size_t count) {
            stores.printBytes(cells, bytes, count, {});
        };
        measure("printWords", words, print);
        measure("printLines", lines, print);
        measure("fillLines", lines,
                [=](PackedCell* cells, std::size_t count) { stores.fill(cells, count, {}); });
    }
    return 0;
}();

} // namespace
