#pragma once

#include "engine/frames/FrameDriver.h"
#include "engine/frames/FrameViewState.h"
#include "engine/glyphs/TerminalPicture.h"
#include "engine/gpu/FrameRenderer.h"
#include "engine/gpu/GpuCaretBlink.h"
#include "engine/gpu/GpuError.h"
#include "engine/gpu/GpuSurface.h"

#include <expected>
#include <functional>
#include <memory>

namespace cobaltine {

/// What a view has while the GPU draws its text: a renderer, the surface where its frames arrive, and the
/// blinking of the caret in them. On the main thread.
class ViewRenderer {
  public:
    /// On the main thread, and not any more when this is gone.
    struct Events {
        std::function<void()> frameFinished;
        std::function<void()> deviceLost;
    };
    using Made = std::expected<std::unique_ptr<ViewRenderer>, GpuError>;
    /// Asks for frames with the signal.
    static Made make(const std::shared_ptr<FrameDriverSignal>& signal, const Events& events);
    /// The next one when the driver has lost the device. If this one never drew anything, another won't do
    /// better.
    Made replacement() const;

    const std::shared_ptr<FrameRenderer>& frames() const { return frames_; }
    /// Brings the newest frame into a picture, which may have another size by now.
    platform::PixelRect showNewest(TerminalPicture& picture, TerminalPicture::DrawnText drawn) const;
    /// What was drawn so far, and what is still under way, is never shown.
    void forgetFrames();
    void inputCame() { caret_->restart(); }
    void hidden() { caret_->rest(); }

  private:
    ViewRenderer(const std::shared_ptr<FrameDriverSignal>& signal, const Events& events);

    const std::shared_ptr<FrameDriverSignal> signal_;
    const std::shared_ptr<const Events> events_; ///< never outlives this by more than a call
    const std::shared_ptr<GpuSurface> surface_ = std::make_shared<GpuSurface>();
    const std::shared_ptr<GpuCaretBlink> caret_;
    std::shared_ptr<FrameRenderer> frames_;
    bool hasForgotten_ = false; ///< frames that it had drawn
};

/// Tells developers why the painter draws a view that was left to the GPU.
void logFallBack(const GpuError& error);

} // namespace cobaltine
