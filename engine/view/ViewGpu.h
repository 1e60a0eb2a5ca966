#pragma once

#include "engine/frames/FrameViewState.h"
#include "engine/frames/RenderLoop.h"
#include "engine/view/TerminalView.h"
#include "engine/view/ViewRenderer.h"
#include "platform/PixelRect.h"

#include <expected>
#include <memory>
#include <optional>

namespace cobaltine {

/// Lets the GPU draw the text of a view. Its frames take the place of what the painter would paint; the
/// layers above it stay as they are.
class ViewGpu {
  public:
    using Result = std::expected<void, GpuError>;

    explicit ViewGpu(TerminalView::Parts& parts);
    ~ViewGpu();

    GpuBufferingMode bufferingMode = GpuBufferingMode::perRowPersistent;
    GpuTextBlending textBlending = GpuTextBlending::native;

    bool isUsed() const { return isUsed_; }
    Result setUse(bool on);
    /// Whether a thread of its own draws the frames. Else the main thread does, when it has time.
    bool usesLayerSurface() const { return usesLayerSurface_; }
    Result setUsesLayerSurface(bool on);
    const std::optional<double>& scaleFactorOverride() const { return scaleOverride_; }
    void setScaleFactorOverride(std::optional<double> scale);
    bool isUsingRenderLoop() const { return loop_ != nullptr; }
    /// Draws the terminal as it is now.
    void drawNow();
    std::shared_ptr<FrameRenderer> renderer() const { return renderer_ ? renderer_->frames() : nullptr; }
    RenderLoop* renderLoop() const { return loop_.get(); }

    // For the view's frames

    bool hasSurface() const { return renderer_ != nullptr; }
    void fill(FrameViewState& state) const;
    void leaveToRenderLoop(const FrameViewState& state);
    /// Draws what was prepared, or has it drawn soon.
    void display();
    /// Brings the newest picture into the view, which may have another size by now.
    platform::PixelRect showNewest(const FrameViewState& state);
    void inputCame();
    void hidden();
    bool shutDown();

  private:
    Result attach();
    bool detach();
    bool install(std::unique_ptr<ViewRenderer> renderer);
    void startLoop();
    void drawDisplay();
    void deviceLost();
    void fallBack(const GpuError& error);

    TerminalView::Parts& parts_;
    bool isUsed_ = false;
    bool usesLayerSurface_;
    std::optional<double> scaleOverride_;
    std::unique_ptr<ViewRenderer> renderer_;
    std::unique_ptr<RenderLoop> loop_;
    bool isDisplayWanted_ = false;
};

} // namespace cobaltine
