/*
 * Times shaping of words that are new with each iteration, shaping of the same words again and
 * again, and repeated requests for glyph pictures. The first two differ only in whether the words
 * recur.
 */
#include "platform/text/GlyphPicture.h"
#include "platform/text/ShapedText.h"

#include <benchmark/benchmark.h>
#include <string>
#include <vector>

using namespace platform;

namespace {

const Font font = *Font::named("DejaVu Sans Mono", 12);

/// 10,000 words of four characters out of `alphabet`, other ones with each call.
std::vector<std::u16string> nextWords(char16_t first, unsigned alphabet) {
    // Shared by all calls, so that a later benchmark doesn't get the words of an earlier one in
    // the same alphabet.
    static unsigned counter = 0;
    std::vector<std::u16string> words(10'000);
    for (std::u16string& word : words) {
        unsigned number = counter++;
        // The counter's digits in base `alphabet`, each shifted by its place: from 'A' with 58, 0
        // gives "ABCD" and 1 gives "BBCD".
        for (int i = 0; i < 4; ++i, number /= alphabet)
            word += static_cast<char16_t>(first + (number + static_cast<unsigned>(i)) % alphabet);
    }
    return words;
}

void shapeNewWords(benchmark::State& state, char16_t first, unsigned alphabet) {
    for (auto _ : state) {
        // Making the words is not to be counted.
        state.PauseTiming();
        const auto words = nextWords(first, alphabet);
        state.ResumeTiming();
        for (const std::u16string& word : words) benchmark::DoNotOptimize(shape(word, font));
    }
}
BENCHMARK_CAPTURE(shapeNewWords, latin, u'A', 58)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(shapeNewWords, chinese, u'\u4E00', 3000)->Unit(benchmark::kMillisecond);

void shapeKnownWords(benchmark::State& state) {
    const auto words = nextWords(u'A', 58);
    for (auto _ : state)
        for (const std::u16string& word : words) benchmark::DoNotOptimize(shape(word, font));
}
BENCHMARK(shapeKnownWords)->Unit(benchmark::kMillisecond);

// Only 90 different glyphs, 36 to 125, are asked for, each 133 or 134 times.
void findPicturesOf12000Glyphs(benchmark::State& state) {
    for (auto _ : state)
        for (unsigned i = 0; i < 12'000; ++i)
            benchmark::DoNotOptimize(rasterise(font, static_cast<GlyphId>(36 + i % 90), {1, 1}));
}
BENCHMARK(findPicturesOf12000Glyphs)->Unit(benchmark::kMillisecond);

} // namespace
