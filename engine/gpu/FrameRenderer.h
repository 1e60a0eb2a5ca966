#pragma once

#include "engine/gpu/FrameBuilder.h"
#include "engine/gpu/GpuCaretBlink.h"
#include "engine/gpu/GpuError.h"
#include "engine/gpu/GpuRedraw.h"
#include "engine/gpu/GpuSurface.h"
#include "engine/gpu/GpuTerminalRenderer.h"
#include "engine/model/Locked.h"
#include "platform/gpu/GpuContext.h"

#include <atomic>
#include <expected>
#include <memory>
#include <string>
#include <vector>

namespace cobaltine {

/// Draws the frames of one view with the GPU. Whoever draws one doesn't wait for it.
class FrameRenderer final : public GpuTerminalRenderer {
  public:
    /// Its frames arrive at the surface.
    static std::expected<std::shared_ptr<FrameRenderer>, GpuError> make(std::shared_ptr<GpuSurface> surface);
    /// As large as the painter's picture. At a scale that isn't the screen's, cells are rounded to whole
    /// pixels, and the picture has as many of them as the view.
    static platform::PixelRect pictureSize(const SnapshotRenderContext& context);
    /// Waits for the frame on the GPU.
    ~FrameRenderer() override = default;

    void draw(GpuDrawableFrame* drawable) override;
    std::int64_t completedRenderCount() const override { return completed_; }

    const std::string& device() const { return gpu_->device(); }
    const std::shared_ptr<GpuRedraw>& redraw() const { return redraw_; }
    GpuCounters totalProfileCounters();
    /// What is counted for a frame that is being built meanwhile is dropped, too.
    void resetProfileCounters();
    /// Until nothing is left to do for the frames so far.
    void wait() { gpu_->wait(); }

    /// Without it the caret is always seen. Set before the first frame.
    std::shared_ptr<GpuCaretBlink> caretBlink;
    /// As if the driver had lost the device.
    void loseDevice() { gpu_->lose(); }

    // For diagnostics and tests, under the lock of those who draw

    bool waitForCompletionAfterCommit = false; ///< every draw returns with its frame finished
    bool capturesRenderedTexture = false;
    std::shared_ptr<const platform::Bitmap> lastRenderedTexture; ///< what the last frame was drawn into
    struct DrawData {
        std::vector<platform::GpuFrame::Records> records; ///< those that the GPU didn't have yet
        std::vector<platform::GpuFrame::Draw> draws;
    };
    bool capturesDrawData = false;
    DrawData lastDrawData;

  private:
    struct Totals {
        GpuCounters counters;
        std::int64_t resets = 0;
    };

    FrameRenderer(std::unique_ptr<platform::GpuContext> gpu, std::unique_ptr<FrameBuilder> builder,
                  std::shared_ptr<GpuSurface> surface);

    bool takeSlot();
    void drawIn(const std::shared_ptr<platform::Bitmap>& picture, const TerminalSnapshot& snapshot);
    void buildRows(const TerminalSnapshot& snapshot, platform::GpuFrame& frame);
    TerminalPicture::Caret caretOf(const TerminalSnapshot& snapshot) const;
    void commit(platform::GpuFrame frame);

    const std::shared_ptr<GpuSurface> surface_;
    const std::shared_ptr<GpuRedraw> redraw_ = std::make_shared<GpuRedraw>();
    std::atomic<std::int64_t> completed_ = 0;
    Locked<Totals> totals_;
    std::unique_ptr<platform::GpuContext> gpu_;
    std::unique_ptr<FrameBuilder> builder_;
};

} // namespace cobaltine
