#include "engine/gpu/FrameRenderer.h"

#include "engine/model/Profiling.h"
#include "platform/PixelGrid.h"

#include <utility>

namespace cobaltine {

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

platform::PixelRect FrameRenderer::pictureSize(const SnapshotRenderContext& context) {
    const CellPixels cell(context);
    const platform::Rect& view = context.viewBounds;
    return {0, 0, int(platform::pixelAbove(view.width / context.cellDimension.width * cell.width)),
            int(platform::pixelAbove(view.height / context.cellDimension.height * cell.height))};
}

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
    const platform::PixelRect view = pictureSize(context);
    if (view.isEmpty()) {
        redraw_->isPending = true;
        return frameSlot.release();
    }
    const ProfilingInterval building = ProfilingInterval::begin(ProfilingEvent::gpuBuildDrawData);
    platform::GpuFrame frame = builder_->build(*snapshot, view, caretOf(*snapshot));
    building.end();
    frame.picture = (drawable ? *drawable : surface_->nextFrame(view.width, view.height)).picture;
    commit(std::move(frame));
    interval.end();
}

TerminalPicture::Caret FrameRenderer::caretOf(const TerminalSnapshot& snapshot) const {
    const CursorStyle style = snapshot.cursorStyle;
    const bool hasFocus = snapshot.renderContext->cursorHasFocus;
    const bool blinks = hasFocus && snapshot.cursor && !snapshot.cursor->hidden &&
                        (style == CursorStyle::blinkBlock || style == CursorStyle::blinkUnderline ||
                         style == CursorStyle::blinkBar);
    const bool isSeen = !caretBlink || caretBlink->isSeen(blinks);
    return {.style = style, .hasFocus = hasFocus, .opacity = isSeen ? 1.0 : 0.0};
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
        if (!isDrawn) redraw->lost.invoke();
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
