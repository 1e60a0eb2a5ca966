#include "engine/gpu/FrameRenderer.h"

#include "engine/model/Profiling.h"
#include "platform/PixelGrid.h"

#include <utility>

namespace cobaltine {

namespace {

/// As large as the painter's picture.
platform::PixelRect viewOf(const SnapshotRenderContext& context) {
    const double scale = context.imageScale;
    return {0, 0, int(platform::pixelAbove(context.viewBounds.width * scale)),
            int(platform::pixelAbove(context.viewBounds.height * scale))};
}

} // namespace

std::expected<std::shared_ptr<FrameRenderer>, GpuError>
FrameRenderer::make(std::shared_ptr<GpuSurface> surface) {
    using Failure = platform::GpuContext::Failure;
    auto gpu = platform::GpuContext::make(gpuPrograms());
    if (!gpu) {
        const bool hasNoDevice = gpu.error().kind == Failure::Kind::noDevice;
        return std::unexpected(GpuError{hasNoDevice ? GpuError::Kind::deviceUnavailable
                                                    : GpuError::Kind::shaderCompilationFailed,
                                        gpu.error().text});
    }
    auto builder = FrameBuilder::make(**gpu);
    if (!builder) return std::unexpected(GpuError{GpuError::Kind::atlasUnavailable});
    return std::shared_ptr<FrameRenderer>(
        new FrameRenderer(std::move(*gpu), std::move(builder), std::move(surface)));
}

FrameRenderer::FrameRenderer(std::unique_ptr<platform::GpuContext> gpu, std::unique_ptr<FrameBuilder> builder,
                             std::shared_ptr<GpuSurface> surface)
    : surface_(std::move(surface)), gpu_(std::move(gpu)), builder_(std::move(builder)) {}

/// The frame's end touches the slot, so it comes before the slot goes.
FrameRenderer::~FrameRenderer() {
    builder_.reset();
    gpu_.reset();
}

void FrameRenderer::draw(GpuDrawableFrame* drawable) {
    if (!takeSlot()) return;
    const auto snapshot = std::exchange(preparedSnapshot, nullptr);
    if (!snapshot) return frameSlot.release();
    const ProfilingInterval interval = ProfilingInterval::begin(ProfilingEvent::frameDraw);
    const SnapshotRenderContext& context = *snapshot->renderContext;
    const platform::PixelRect view = viewOf(context);
    if (view.isEmpty()) {
        redraw_->isPending = true;
        return frameSlot.release();
    }
    const TerminalPicture::Caret caret{.style = snapshot->cursorStyle, .hasFocus = context.cursorHasFocus};
    platform::GpuFrame frame = builder_->build(*snapshot, view, caret);
    frame.picture = (drawable ? *drawable : surface_->nextFrame(view.width, view.height)).picture;
    commit(std::move(frame));
    interval.end();
}

/// A frame may end between the first try and the note that another one is wanted. Then nobody would read it.
bool FrameRenderer::takeSlot() {
    if (frameSlot.try_acquire()) return true;
    redraw_->isPending = true;
    if (!frameSlot.try_acquire()) return false;
    redraw_->isPending = false;
    return true;
}

void FrameRenderer::commit(platform::GpuFrame frame) {
    frame.whenDone = [surface = surface_, redraw = redraw_, &slot = frameSlot](bool isDrawn) {
        if (isDrawn) surface->finish();
        slot.release();
        redraw->frameEnded();
    };
    gpu_->commit(std::move(frame));
    ++completed_;
    if (TerminalProfiling::isRecording())
        total_.withLock([&](GpuCounters& total) { total += std::exchange(builder_->counters, {}); });
    if (waitForCompletionAfterCommit) gpu_->wait();
}

GpuCounters FrameRenderer::totalProfileCounters() {
    return total_.withLock([](const GpuCounters& total) { return total; });
}

void FrameRenderer::resetProfileCounters() {
    total_.withLock([this](GpuCounters& total) {
        total = {};
        completed_ = 0;
    });
}

} // namespace cobaltine
