#include "engine/view/ProgressBar.h"

#include "platform/PixelGrid.h"
#include "platform/canvas/PixelPainter.h"

#include <algorithm>

namespace cobaltine {

namespace {

constexpr double trackOpacity = 0.3;

constexpr platform::Color orange{.red = 1, .green = 149 / 255.0, .blue = 0};
constexpr platform::Color red{.red = 1, .green = 59 / 255.0, .blue = 48 / 255.0};

} // namespace

TerminalPicture::LayerContent ProgressBar::layer() const {
    const auto pixels = [&](double points) {
        return static_cast<int>(platform::nearestPixel(points * scale));
    };
    const auto bar = std::make_shared<platform::Bitmap>(pixels(width), std::max(pixels(height), 1));
    platform::PixelPainter painter(*bar);
    if (motion.slides()) {
        platform::Color track = color;
        track.alpha *= trackOpacity;
        painter.fill({0, 0, bar->width(), bar->height()}, platform::Ink(track));
    }
    const ProgressMotion::Span span = motion.span(now);
    const int left = pixels(span.start * width);
    painter.fill({left, 0, pixels(span.end * width) - left, bar->height()}, platform::Ink(color));
    return {.place = {.x = 0, .y = viewHeight - height, .width = width, .height = height}, .fill = bar};
}

platform::Color ProgressBar::colorOf(ProgressReportState state, const platform::Color& tint) {
    if (state == ProgressReportState::pause) return orange;
    return state == ProgressReportState::error ? red : tint;
}

} // namespace cobaltine
