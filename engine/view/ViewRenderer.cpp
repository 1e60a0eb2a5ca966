#include "engine/view/ViewRenderer.h"

#include "engine/view/ViewCalls.h"
#include "platform/Log.h"

#include <utility>

namespace cobaltine {

ViewRenderer::ViewRenderer(const std::shared_ptr<FrameDriverSignal>& signal, const Events& events)
    : signal_(signal),
      events_(std::make_shared<const Events>(events)),
      caret_(std::make_shared<GpuCaretBlink>(viewFrameQueue(),
                                             [signal] { signal->signal(FrameEvent::dirty); })) {}

auto ViewRenderer::make(const std::shared_ptr<FrameDriverSignal>& signal, const Events& events) -> Made {
    std::unique_ptr<ViewRenderer> made(new ViewRenderer(signal, events));
    const auto onMainThread = [&](std::function<void()> Events::* event) {
        return [weak = std::weak_ptr(made->events_), event] {
            viewFrameQueue()->async([weak, event] {
                if (const auto held = weak.lock()) (*held.*event)();
            });
        };
    };
    made->surface_->onFinished = onMainThread(&Events::frameFinished);
    auto renderer = FrameRenderer::make(made->surface_);
    if (!renderer) return std::unexpected(std::move(renderer.error()));
    made->frames_ = std::move(*renderer);
    made->frames_->caretBlink = made->caret_;
    made->frames_->redraw()->wanted.set([signal] { signal->signal(FrameEvent::dirty); });
    made->frames_->redraw()->lost.set(onMainThread(&Events::deviceLost));
    return made;
}

auto ViewRenderer::replacement() const -> Made {
    if (!surface_->newest() && !hasForgotten_)
        return std::unexpected(GpuError{GpuError::Kind::deviceUnavailable});
    return make(signal_, *events_);
}

platform::PixelRect ViewRenderer::showNewest(TerminalPicture& picture,
                                             TerminalPicture::DrawnText drawn) const {
    drawn.text = surface_->newest();
    return picture.show(drawn);
}

void ViewRenderer::forgetFrames() {
    if (surface_->newest()) hasForgotten_ = true;
    surface_->forget();
}

void logFallBack(const GpuError& error) {
    platform::log(platform::LogLevel::error, "GPU",
                  "Cobaltine: GPU renderer rebind failed; falling back to the CPU: " + error.description());
}

} // namespace cobaltine
