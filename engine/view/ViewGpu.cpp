#include "engine/view/ViewGpu.h"

#include "engine/view/TerminalViewParts.h"
#include "platform/Log.h"

#include <cstdlib>
#include <string_view>
#include <utility>

namespace cobaltine {

namespace {

using RendererSurface = TerminalRenderOwner::RendererSurface;

bool layerSurfaceDefault() {
    static const bool isOn = [] {
        const char* const variable = std::getenv("COBALTINE_GPU_LAYER");
        return !variable || std::string_view(variable) != "0";
    }();
    return isOn;
}

/// Runs on the main thread with the view's GPU side, if the view is still there.
template <typename Body>
auto onMainThread(const std::shared_ptr<ViewToken>& token, Body body) {
    return [weak = std::weak_ptr<const ViewToken>(token), body] {
        viewFrameQueue()->async([weak, body] {
            const auto held = weak.lock();
            if (held && held->view) body(held->view->parts());
        });
    };
}

} // namespace

ViewGpu::ViewGpu(TerminalView::Parts& parts) : parts_(parts), usesLayerSurface_(layerSurfaceDefault()) {}

ViewGpu::~ViewGpu() {
    shutDown();
}

// ---- On and off

ViewGpu::Result ViewGpu::setUse(bool on) {
    if (on == isUsed_) return {};
    if (on) {
        if (Result attached = attach(); !attached) return attached;
    } else if (!detach()) {
        return std::unexpected(GpuError{GpuError::Kind::rendererBusy});
    }
    isUsed_ = on;
    return {};
}

ViewGpu::Result ViewGpu::setUsesLayerSurface(bool on) {
    if (std::exchange(usesLayerSurface_, on) == on || !isUsed_) return {};
    if (!detach()) return std::unexpected(GpuError{GpuError::Kind::rendererBusy});
    return attach();
}

void ViewGpu::setScaleFactorOverride(std::optional<double> scale) {
    if (std::exchange(scaleOverride_, scale) != scale && isUsed_) parts_.frames.request();
}

ViewGpu::Result ViewGpu::attach() {
    if (surface_) return {};
    if (Result installed = install(); !installed) return installed;
    parts_.frames.caret.leave();
    startLoop();
    parts_.frames.request();
    return {};
}

/// Takes the place of the present renderer, if there is one. What a surface tells later, when it isn't the
/// view's any more, is passed over.
ViewGpu::Result ViewGpu::install() {
    const auto surface = std::make_shared<GpuSurface>();
    const auto tell = [&](void (ViewGpu::*heard)(const GpuSurface*)) {
        return onMainThread(parts_.token, [heard, name = surface.get()](TerminalView::Parts& parts) {
            (parts.gpu.*heard)(name);
        });
    };
    surface->onFinished = tell(&ViewGpu::frameFinished);
    auto renderer = FrameRenderer::make(surface);
    if (!renderer) return std::unexpected(std::move(renderer.error()));
    const auto redraw = [signal = parts_.frameSignal] { signal->signal(FrameEvent::dirty); };
    (*renderer)->redraw()->wanted.set(redraw);
    (*renderer)->redraw()->lost.set(tell(&ViewGpu::deviceLost));
    const auto caret = std::make_shared<GpuCaretBlink>(viewFrameQueue(), redraw);
    (*renderer)->caretBlink = caret;
    const auto kind = usesLayerSurface_ ? RendererSurface::layer : RendererSurface::display;
    if (!parts_.renderOwner->installRenderer(*renderer, kind))
        return std::unexpected(GpuError{GpuError::Kind::rendererBusy});
    surface_ = surface;
    renderer_ = std::move(*renderer);
    caret_ = caret;
    return {};
}

/// The painter goes on with a whole picture: what changed meanwhile was told to the GPU alone.
bool ViewGpu::detach() {
    loop_.reset();
    if (!parts_.renderOwner->removeRenderer()) {
        startLoop();
        return false;
    }
    if (!surface_) return true;
    surface_.reset();
    renderer_.reset();
    caret_.reset();
    if (parts_.isActive()) parts_.frames.request();
    return true;
}

bool ViewGpu::shutDown() {
    if (!detach()) return false;
    isUsed_ = false;
    return true;
}

void ViewGpu::startLoop() {
    if (!surface_ || !usesLayerSurface_ || loop_) return;
    loop_ = std::make_unique<RenderLoop>(
        [owner = parts_.renderOwner, weak = std::weak_ptr<const ViewToken>(parts_.token)] {
            auto effects = owner->renderFrameOnRenderThread();
            if (!effects) return;
            viewCallQueue()->async([weak, effects = std::move(*effects)]() mutable {
                const auto held = weak.lock();
                if (held && held->view) held->view->parts().frames.applyDrawn(std::move(effects));
            });
        });
    loop_->start();
}

// ---- Frames

void ViewGpu::fill(FrameViewState& state) const {
    state.gpuBufferingMode = bufferingMode;
    state.gpuTextBlending = textBlending;
    // The frame has cells of whole pixels at any scale, and is fitted into the view.
    if (surface_ && scaleOverride_) state.renderingScale = state.imageScale = std::max(1.0, *scaleOverride_);
}

void ViewGpu::leaveToRenderLoop(const FrameViewState& state) {
    parts_.renderOwner->mailbox.state.withLock([&](auto& waiting) { waiting.latestViewState = state; });
    loop_->requestFrame();
}

void ViewGpu::display() {
    if (usesLayerSurface_) return parts_.renderOwner->drawWithRenderer();
    if (std::exchange(isDisplayWanted_, true)) return;
    onMainThread(parts_.token, [](TerminalView::Parts& parts) { parts.gpu.drawDisplay(); })();
}

void ViewGpu::drawDisplay() {
    isDisplayWanted_ = false;
    if (!surface_) return;
    TerminalRenderOwner& owner = *parts_.renderOwner;
    if (owner.hasPreparedRendererSnapshot() || owner.prepareRendererSnapshot(parts_.frames.capture()))
        owner.drawWithRenderer();
}

void ViewGpu::drawNow() {
    if (!surface_) return;
    const auto draw = [this] {
        TerminalRenderOwner& owner = *parts_.renderOwner;
        if (!owner.prepareRendererSnapshot(parts_.frames.capture())) return;
        owner.drawWithRenderer();
        owner.discardRendererSnapshot();
    };
    if (loop_)
        loop_->withFrameLock(draw);
    else
        draw();
}

void ViewGpu::frameFinished(const GpuSurface* surface) {
    if (surface_.get() == surface) parts_.frames.showDrawn();
}

platform::PixelRect ViewGpu::showNewest(const FrameViewState& state) {
    return parts_.frames.picture.picture.show({.text = surface_->newest(),
                                               .view = {state.viewBounds.width, state.viewBounds.height},
                                               .scale = parts_.size.geometry().scale,
                                               .ground = state.appearance.effectiveBackgroundColor,
                                               .isFitted = scaleOverride_.has_value()});
}

void ViewGpu::inputCame() {
    if (caret_ && parts_.frames.caret.resetsOnInput) caret_->restart();
}

void ViewGpu::hidden() {
    if (caret_) caret_->rest();
}

// ---- When the driver loses the device

/// A new one that is lost before it drew anything won't do better the next time.
void ViewGpu::deviceLost(const GpuSurface* surface) {
    if (surface_.get() != surface) return;
    if (!surface_->newest()) return fallBack({GpuError::Kind::deviceUnavailable});
    loop_.reset();
    const Result installed = install();
    if (!installed && installed.error().kind != GpuError::Kind::rendererBusy)
        return fallBack(installed.error());
    if (!installed)
        platform::log(platform::LogLevel::error, "GPU",
                      "Cobaltine: kept the current GPU surface because its renderer is busy");
    startLoop();
    parts_.frames.request();
}

void ViewGpu::fallBack(const GpuError& error) {
    if (!detach()) {
        platform::log(platform::LogLevel::error, "GPU",
                      "Cobaltine: could not replace or remove the busy GPU renderer: " + error.description());
        return;
    }
    isUsed_ = false;
    platform::log(platform::LogLevel::error, "GPU",
                  "Cobaltine: GPU renderer rebind failed; falling back to the CPU: " + error.description());
}

} // namespace cobaltine
