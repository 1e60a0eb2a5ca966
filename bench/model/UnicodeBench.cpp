/*
 * Times the lookups of width and grapheme properties and the search for character breaks, over the
 * same 4096 mixed scalars. Each loop folds its results into a number handed to DoNotOptimize, so
 * the work can't be dropped.
 */
#include "engine/model/GraphemeBreaker.h"
#include "engine/model/UnicodeUtil.h"

#include <array>
#include <benchmark/benchmark.h>

namespace cobaltine {
namespace {

/// What a terminal prints beyond ASCII: Cyrillic, box drawing, ideographs, emoji, combining marks.
std::array<char32_t, 4096> mixedText() {
    constexpr char32_t starts[] = {0x0410, 0x2500, 0x4E00, 0x1F600, 0x0300, 0x0915, 0xAC00, 0x00C0};
    std::array<char32_t, 4096> scalars;
    for (std::size_t i = 0; i < scalars.size(); i++) {
        // Four scalars in a row come from one block, then the next block follows: i = 5 gives
        // 0x2500 + 35. After 32 scalars the first block is back.
        scalars[i] = starts[i / 4 % 8] + static_cast<char32_t>(i * 7 % 48);
    }
    return scalars;
}

// The function is a template argument, so the call is fixed at compile time.
template <auto lookUp>
void lookUps(benchmark::State& state) {
    const auto text = mixedText();
    for (auto _ : state) {
        unsigned sum = 0;
        for (const char32_t scalar : text) sum += lookUp(scalar);
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * static_cast<std::int64_t>(text.size()));
}

constexpr auto width = [](char32_t scalar) { return static_cast<unsigned>(UnicodeUtil::widthClass(scalar)); };
constexpr auto properties = [](char32_t scalar) -> unsigned {
    return UnicodeUtil::graphemeProperties(scalar).bits;
};

BENCHMARK(lookUps<width>)->Name("widthLookUps");
BENCHMARK(lookUps<properties>)->Name("propertyLookUps");

void characterBreaks(benchmark::State& state) {
    const auto text = mixedText();
    for (auto _ : state) {
        // A new breaker each turn, as it carries what it has seen from scalar to scalar.
        GraphemeBreaker breaker;
        int characters = 0;
        for (const char32_t scalar : text) characters += breaker.breaksBefore(scalar) ? 1 : 0;
        benchmark::DoNotOptimize(characters);
    }
    state.SetItemsProcessed(state.iterations() * static_cast<std::int64_t>(text.size()));
}
BENCHMARK(characterBreaks);

} // namespace
} // namespace cobaltine
