#include "engine/view/TerminalViewParts.h"

// The counters of a view, gathered from all who count, one lock after another.

namespace cobaltine {

static void take(TerminalViewDiagnostics& counted, const GpuCounters& gpu) {
    // Both name them in the same order.
    const auto fields = TerminalViewDiagnostics::fields().last(GpuCounters::names().size());
    for (std::size_t i = 0; i < fields.size(); ++i)
        counted.*fields[i].counter = gpu.*GpuCounters::names()[i].counter;
}

TerminalViewDiagnostics TerminalView::diagnostics() const {
    TerminalViewDiagnostics counted = parts_->counters->read();
    const FrameDriverCounters& driver = parts_->frames.driver().counters();
    counted.ticks = driver.ticks;
    counted.frames = driver.frames;
    counted.idleTicks = driver.idleTicks;
    counted.pauses = driver.pauses;
    counted.immediateTicks = driver.immediateTicks;
    if (const auto& renderer = parts_->gpu.renderer()) {
        counted.renders += renderer->completedRenderCount();
        take(counted, renderer->totalProfileCounters());
    }
    if (const RenderLoop* const loop = parts_->gpu.renderLoop()) {
        const RenderLoopCounters frames = loop->counters();
        counted.renderLoopFrames = frames.frames;
        counted.renderLoopCoalesced = frames.coalesced;
    }
    return counted;
}

void TerminalView::resetDiagnostics() {
    parts_->counters->reset();
    parts_->frames.driver().resetCounters();
    if (const auto& renderer = parts_->gpu.renderer()) renderer->resetProfileCounters();
    if (RenderLoop* const loop = parts_->gpu.renderLoop()) loop->resetCounters();
}

} // namespace cobaltine
