#include "engine/graphics/PixelRects.h"

#include <algorithm>
#include <cstring>

namespace cobaltine {

namespace {

/// A translucent pixel over one that shows, each channel rounded to the nearest.
void blendPixel(std::uint8_t* to, const std::uint8_t* from) {
    const std::uint32_t above = 255u * from[3];
    const std::uint32_t below = (255u - from[3]) * to[3];
    const std::uint32_t total = above + below;
    for (int channel = 0; channel < 3; ++channel)
        to[channel] =
            static_cast<std::uint8_t>((above * from[channel] + below * to[channel] + total / 2) / total);
    to[3] = static_cast<std::uint8_t>((total + 127) / 255);
}

void blendRow(std::uint8_t* to, const std::uint8_t* from, std::int64_t count) {
    for (; count > 0; --count, to += 4, from += 4) {
        if (from[3] == 0) continue;
        if (from[3] == 255 || to[3] == 0)
            std::memcpy(to, from, 4);
        else
            blendPixel(to, from);
    }
}

} // namespace

void copyPixels(std::span<std::uint8_t> to, std::int64_t toWidth, const PixelRows& from,
                const PixelCopy& copy) {
    for (std::int64_t y = 0; y < copy.height; ++y) {
        std::uint8_t* const target = to.data() + ((copy.toY + y) * toWidth + copy.toX) * 4;
        const std::uint8_t* const source =
            from.rgba.data() + ((copy.fromY + y) * from.width + copy.fromX) * 4;
        if (copy.mode == PixelMode::replace)
            std::copy_n(source, copy.width * 4, target);
        else
            blendRow(target, source, copy.width);
    }
}

} // namespace cobaltine
