#include "engine/view/TerminalViewParts.h"

// What hosts decide about drawing with the GPU.

namespace cobaltine {

std::expected<void, GpuError> TerminalView::setUseGpu(bool on) {
    return parts_->gpu.setUse(on);
}
bool TerminalView::isUsingGpuRenderer() const {
    return parts_->gpu.isUsed();
}

bool TerminalView::usesGpuLayerSurface() const {
    return parts_->gpu.usesLayerSurface();
}
std::expected<void, GpuError> TerminalView::setUsesGpuLayerSurface(bool on) {
    return parts_->gpu.setUsesLayerSurface(on);
}
bool TerminalView::isUsingRenderLoop() const {
    return parts_->gpu.isUsingRenderLoop();
}

GpuBufferingMode TerminalView::gpuBufferingMode() const {
    return parts_->gpu.bufferingMode;
}
void TerminalView::setGpuBufferingMode(GpuBufferingMode mode) {
    parts_->gpu.bufferingMode = mode;
    requestRedraw();
}

GpuTextBlending TerminalView::gpuTextBlending() const {
    return parts_->gpu.textBlending;
}
void TerminalView::setGpuTextBlending(GpuTextBlending blending) {
    parts_->gpu.textBlending = blending;
    requestRedraw();
}

std::optional<double> TerminalView::gpuScaleFactorOverride() const {
    return parts_->gpu.scaleFactorOverride();
}
void TerminalView::setGpuScaleFactorOverride(std::optional<double> scale) {
    parts_->gpu.setScaleFactorOverride(scale);
}

void TerminalView::drawGpuFrameNow() {
    parts_->gpu.drawNow();
}

GpuSurfaceComparison TerminalView::compareGpuSurfaces(double width, double height) {
    return cobaltine::compareGpuSurfaces({.width = width, .height = height});
}

} // namespace cobaltine
