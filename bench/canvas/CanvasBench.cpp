#include "platform/canvas/Canvas.h"

#include <benchmark/benchmark.h>

namespace platform {
namespace {

constexpr int columns = 240;
constexpr int rows = 50;

std::vector<PlacedGlyph> screenOfText(const Font& font) {
    std::vector<PlacedGlyph> glyphs;
    for (int index = 0; index < columns * rows; ++index) {
        const char32_t letter = U'!' + char32_t(index % 94);
        const Point position{double(index % columns) * 8, double(index / columns) * 22 + 5};
        glyphs.push_back({font.glyph(letter).value_or(0), position});
    }
    return glyphs;
}

/// A large window's text on its background, `range(0)` glyphs of one colour at a time.
void paintScreen(benchmark::State& state) {
    const Font font = Font::monospaced(13);
    const auto glyphs = screenOfText(font);
    const auto run = std::size_t(state.range(0));
    Bitmap bitmap(1925, 1140);
    Canvas canvas(bitmap);
    for (auto _ : state) {
        canvas.fill({0, 0, 1925, 1140}, {.red = 0.1, .green = 0.1, .blue = 0.2});
        for (std::size_t start = 0; start < glyphs.size(); start += run) {
            const Color color{.red = 1, .green = double(start) / double(glyphs.size()), .blue = 0.5};
            canvas.drawGlyphs(font, std::span(glyphs).subspan(start, run), color);
        }
        benchmark::DoNotOptimize(bitmap.pixels().data());
    }
}
BENCHMARK(paintScreen)->ArgName("run")->Arg(columns* rows)->Arg(5)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace platform
