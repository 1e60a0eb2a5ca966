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
    if (renderer_) return {};
    auto made =
        ViewRenderer::make(parts_.frameSignal, {.frameFinished = [this] { parts_.frames.showDrawn(); },
                                                .deviceLost = [this] { deviceLost(); }});
    if (!made) return std::unexpected(std::move(made.error()));
    if (!install(std::move(*made))) return std::unexpected(GpuError{GpuError::Kind::rendererBusy});
    parts_.frames.caret.leave();
    parts_.frames.picture.picture.leaveTextToGpu();
    startLoop();
    parts_.frames.request();
    return {};
}

/// Takes the place of the present renderer, if there is one. False when that is busy.
bool ViewGpu::install(std::unique_ptr<ViewRenderer> renderer) {
    const auto kind = usesLayerSurface_ ? RendererSurface::layer : RendererSurface::display;
    if (!parts_.renderOwner->installRenderer(renderer->frames(), kind)) return false;
    renderer_ = std::move(renderer);
    return true;
}

/// The painter goes on with a whole picture: what changed meanwhile was told to the GPU alone.
bool ViewGpu::detach() {
    loop_.reset();
    if (!parts_.renderOwner->removeRenderer()) {
        startLoop();
        return false;
    }
    if (!renderer_) return true;
    renderer_.reset();
    if (parts_.isActive()) parts_.frames.request();
    return true;
}

bool ViewGpu::shutDown() {
    if (!detach()) return false;
    isUsed_ = false;
    return true;
}

void ViewGpu::startLoop() {
    if (!renderer_ || !usesLayerSurface_ || loop_) return;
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
    if (!loop_->isRunning()) loop_.reset(); // the main thread draws
}

// ---- Frames

void ViewGpu::fill(FrameViewState& state) const {
    state.gpuBufferingMode = bufferingMode;
    state.gpuTextBlending = textBlending;
    // The frame has cells of whole pixels at any scale, and is fitted into the view.
    if (renderer_ && scaleOverride_) state.renderingScale = state.imageScale = std::max(1.0, *scaleOverride_);
}

void ViewGpu::leaveToRenderLoop(const FrameViewState& state) {
    parts_.renderOwner->mailbox.state.withLock([&](auto& waiting) { waiting.latestViewState = state; });
    loop_->requestFrame();
}

void ViewGpu::display() {
    if (usesLayerSurface_) return parts_.renderOwner->drawWithRenderer();
    if (std::exchange(isDisplayWanted_, true)) return;
    viewFrameQueue()->async([weak = std::weak_ptr<const ViewToken>(parts_.token)] {
        const auto held = weak.lock();
        if (held && held->view) held->view->parts().gpu.drawDisplay();
    });
}

void ViewGpu::drawDisplay() {
    isDisplayWanted_ = false;
    if (!renderer_) return;
    TerminalRenderOwner& owner = *parts_.renderOwner;
    if (owner.hasPreparedRendererSnapshot() || owner.prepareRendererSnapshot(parts_.frames.capture()))
        owner.drawWithRenderer();
}

void ViewGpu::drawNow() {
    if (!renderer_) return;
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

platform::PixelRect ViewGpu::showNewest(const FrameViewState& state) {
    return renderer_->showNewest(parts_.frames.picture.picture,
                                 {.text = {},
                                  .view = {state.viewBounds.width, state.viewBounds.height},
                                  .scale = parts_.size.geometry().scale,
                                  .ground = state.appearance.effectiveBackgroundColor,
                                  .isFitted = scaleOverride_.has_value()});
}

void ViewGpu::inputCame() {
    if (renderer_ && parts_.frames.caret.resetsOnInput) renderer_->inputCame();
}

void ViewGpu::hidden() {
    if (renderer_) renderer_->hidden();
}

// ---- When the driver loses the device

void ViewGpu::deviceLost() {
    auto next = renderer_->replacement();
    if (!next) return fallBack(next.error());
    loop_.reset();
    if (!install(std::move(*next)))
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
    logFallBack(error);
}

} // namespace cobaltine
