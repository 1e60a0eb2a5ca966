/*
 * Takes a prepared snapshot through a whole frame: `draw` gets a slot and a picture, lets the
 * builder update and encode the rows, and commits the result without waiting, unless told to. The
 * slot is released when the GPU is done, or at once where a draw ends early, so every path that
 * took it has to give it back exactly once. A draw without a slot leaves a note in `redraw_`
 * instead.
 */
#include "engine/gpu/FrameRenderer.h"

#include "engine/model/Profiling.h"
#include "platform/Log.h"
#include "platform/PixelGrid.h"

#include <optional>
#include <string_view>
#include <utility>

namespace cobaltine {

namespace {

/// A step of a frame as traces name it, and the statistics where they measure it.
class FrameStep {
  public:
    explicit FrameStep(std::string_view name, std::optional<ProfilingEvent> event = {}) : name_(name) {
        mark("begin");
        // Begins after the first mark and ends before the last, so the time for logging isn't
        // measured.
        if (event) interval_ = ProfilingInterval::begin(*event);
    }
    ~FrameStep() {
        interval_.end();
        mark("end");
    }
    // A copy would mark the end a second time.
    FrameStep(const FrameStep&) = delete;
    FrameStep& operator=(const FrameStep&) = delete;

  private:
    void mark(const char* edge) const {
        if (TerminalProfiling::signpostsEnabled())
            platform::log(platform::LogLevel::debug, "GpuProfile",
                          std::string(edge) + " " + std::string(name_));
    }

    // Doesn't own its text, which has to outlive the step, as literals do.
    const std::string_view name_;
    ProfilingInterval interval_;
};

} // namespace

std::expected<std::shared_ptr<FrameRenderer>, GpuError>
FrameRenderer::make(std::shared_ptr<GpuSurface> surface) {
    using Failure = platform::GpuContext::Failure;
    auto gpu = platform::GpuContext::make(gpuPrograms());
    if (!gpu) {
        // Whatever fails other than finding a device is reported as a failure of the programs.
        const bool hasNoDevice = gpu.error().kind == Failure::Kind::noDevice;
        return std::unexpected(GpuError{hasNoDevice ? GpuError::Kind::deviceUnavailable
                                                    : GpuError::Kind::shaderCompilationFailed,
                                        gpu.error().text});
    }
    auto builder = FrameBuilder::make(**gpu);
    if (!builder) return std::unexpected(GpuError{GpuError::Kind::atlasUnavailable});
    // Moving the pointer leaves the context where it is, so the builder's reference to it stays
    // valid. `gpu_` is declared before `builder_`, so the builder is also destroyed first.
    return std::shared_ptr<FrameRenderer>(
        new FrameRenderer(std::move(*gpu), std::move(builder), std::move(surface)));
}

FrameRenderer::FrameRenderer(std::unique_ptr<platform::GpuContext> gpu, std::unique_ptr<FrameBuilder> builder,
                             std::shared_ptr<GpuSurface> surface)
    : surface_(std::move(surface)), gpu_(std::move(gpu)), builder_(std::move(builder)) {}

platform::PixelRect FrameRenderer::pictureSize(const SnapshotRenderContext& context) {
    const CellPixels cell(context);
    const platform::Rect& view = context.viewBounds;
    // A view 800 wide with cells of 8 has 100 columns. At 10 pixels for each, that makes 1000
    // before rounding.
    return {0, 0, int(platform::pixelAbove(view.width / context.cellDimension.width * cell.width)),
            int(platform::pixelAbove(view.height / context.cellDimension.height * cell.height))};
}

void FrameRenderer::draw(GpuDrawableFrame* drawable) {
    const FrameStep step("GPU.Draw", ProfilingEvent::frameDraw);
    if (!takeSlot()) return;
    // Taken only once there is a slot, so a draw that gets none leaves the snapshot for a later
    // one. A second draw without a new snapshot finds null and just gives the slot back.
    const auto snapshot = std::exchange(preparedSnapshot, nullptr);
    if (!snapshot) return frameSlot->release();
    const platform::PixelRect view = pictureSize(*snapshot->renderContext);
    if (view.isEmpty()) {
        // The snapshot is used up without a picture, so a note stays that a frame is still wanted.
        redraw_->isPending = true;
        return frameSlot->release();
    }
    std::shared_ptr<platform::Bitmap> picture = drawable ? drawable->picture : nullptr;
    if (!picture) {
        const FrameStep taking("GPU.CurrentDrawable", ProfilingEvent::gpuDrawable);
        picture = surface_->nextFrame(view.width, view.height).picture;
    }
    drawIn(picture, *snapshot);
}

void FrameRenderer::drawIn(const std::shared_ptr<platform::Bitmap>& picture,
                           const TerminalSnapshot& snapshot) {
    platform::GpuFrame frame;
    frame.picture = picture;
    const TerminalPicture::Caret caret = caretOf(snapshot);
    buildRows(snapshot, frame);
    {
        const FrameStep step("GPU.Encode", ProfilingEvent::gpuEncode);
        builder_->encode(snapshot, caret, frame);
    }
    // Copied here, because `commit` takes the frame away.
    if (capturesDrawData) lastDrawData = {frame.records, frame.draws};
    if (capturesRenderedTexture) lastRenderedTexture = picture;
    commit(std::move(frame));
}

void FrameRenderer::buildRows(const TerminalSnapshot& snapshot, platform::GpuFrame& frame) {
    const FrameStep step("GPU.BuildDrawData", ProfilingEvent::gpuBuildDrawData);
    // The lock isn't held while rows are built. If a reset raises the number from 3 to 4
    // meanwhile, the comparison below fails and the counts of this frame are dropped.
    const std::int64_t resets = totals_.withLock([](const Totals& totals) { return totals.resets; });
    // Starts from zero, so that the totals get each frame's counts just once.
    builder_->counters = {};
    builder_->buildRows(snapshot, pictureSize(*snapshot.renderContext), frame);
    if (!TerminalProfiling::isRecording()) return;
    totals_.withLock([&](Totals& totals) {
        if (totals.resets == resets) totals.counters += builder_->counters;
    });
}

TerminalPicture::Caret FrameRenderer::caretOf(const TerminalSnapshot& snapshot) const {
    const CursorStyle style = snapshot.cursorStyle;
    const bool hasFocus = snapshot.renderContext->cursorHasFocus;
    // False for a steady style, for a hidden or absent cursor, and without focus even if the style
    // blinks.
    const bool blinks = hasFocus && snapshot.cursor && !snapshot.cursor->hidden &&
                        (style == CursorStyle::blinkBlock || style == CursorStyle::blinkUnderline ||
                         style == CursorStyle::blinkBar);
    const bool isSeen = !caretBlink || caretBlink->isSeen(blinks);
    return {.style = style, .hasFocus = hasFocus, .opacity = isSeen ? 1.0 : 0.0};
}

/// A frame may end between the first try and the note that another one is wanted. Then nobody would read it.
bool FrameRenderer::takeSlot() {
    if (frameSlot->try_acquire()) return true;
    // The note comes before the second try. A frame that ended earlier has left its slot for that
    // try, and one that ends later finds the note.
    redraw_->isPending = true;
    if (!frameSlot->try_acquire()) return false;
    redraw_->isPending = false;
    return true;
}

void FrameRenderer::commit(platform::GpuFrame frame) {
    const FrameStep step("GPU.Commit");
    // Captures shared owners and not `this`, so the callback needs nothing of the renderer itself.
    frame.whenDone = [surface = surface_, redraw = redraw_, slot = frameSlot](bool isDrawn) {
        if (isDrawn) surface->finish();
        // Released before `frameEnded`, so that a draw which follows from it can get the slot.
        slot->release();
        redraw->frameEnded();
        if (!isDrawn) redraw->lost.invoke();
    };
    gpu_->commit(std::move(frame));
    // Counts a frame once it is committed, whether or not the GPU is done with it.
    ++completed_;
    if (waitForCompletionAfterCommit) gpu_->wait();
}

GpuCounters FrameRenderer::totalProfileCounters() {
    return totals_.withLock([](const Totals& totals) { return totals.counters; });
}

void FrameRenderer::resetProfileCounters() {
    totals_.withLock([this](Totals& totals) {
        // The number of resets goes on rising, as `buildRows` recognizes a reset by it.
        totals = {.counters = {}, .resets = totals.resets + 1};
        completed_ = 0;
    });
}

} // namespace cobaltine
