#include "engine/gpu/FrameRenderer.h"
#include "tools/vt/ViewOptions.h"
#include "tools/vt/ViewStage.h"
#include "tools/vt/WorkedTime.h"

#include <benchmark/benchmark.h>
#include <string>

using namespace cobaltine;

namespace {

std::string letters(int count) {
    static unsigned next = 0;
    std::string text;
    for (int i = 0; i < count; ++i) text += char('!' + (next = next * 1103515245 + 12345) / 65536 % 90);
    return text;
}

/// What the thread works that draws a frame, at 200x60 and scale 2, however slow the GPU is.
void draw(benchmark::State& state, std::string (*output)()) {
    vt::ViewOptions options;
    options.size = {200, 60};
    options.scale = 2;
    vt::ViewStage stage(options.terminal(), options.view());
    const auto renderer = FrameRenderer::make(std::make_shared<GpuSurface>()).value();
    stage.owner.installRenderer(renderer, TerminalRenderOwner::RendererSurface::layer);
    const auto drawn = [&](const std::string& text) {
        stage.feed(text);
        stage.owner.prepare(*stage.owner.mailbox.takeRequest(stage.view));
        const double start = vt::workedSeconds();
        stage.owner.drawWithRenderer();
        const double seconds = vt::workedSeconds() - start;
        renderer->wait();
        return seconds;
    };
    for (int i = 0; i < 3; ++i) drawn(letters(200 * 60));
    for (auto _ : state) state.SetIterationTime(drawn(output()));
}

std::string nothing() {
    return "";
}
std::string oneRow() {
    return "\x1b[30;1H" + letters(150);
}
std::string oneLine() {
    return "\x1b[60;1H\n" + letters(150);
}
std::string everything() {
    return "\x1b[H" + letters(200 * 60);
}

BENCHMARK_CAPTURE(draw, nothing, nothing)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK_CAPTURE(draw, oneRow, oneRow)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK_CAPTURE(draw, oneLine, oneLine)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK_CAPTURE(draw, everything, everything)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(50);

} // namespace
