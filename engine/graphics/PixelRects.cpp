#include "engine/graphics/PixelRects.h"

#include <algorithm>
#include <cstring>

namespace cobaltine {

namespace {

using Channels [[gnu::vector_size(4)]] = std::uint8_t;
using Numbers [[gnu::vector_size(16)]] = float;

/// A translucent pixel over one that shows, each channel rounded to the nearest. All numbers on the way are
/// whole and small enough for a float, which divides four of them at once.
void blendPixel(std::uint8_t* to, const std::uint8_t* from) {
    const std::uint32_t above = 255u * from[3];
    const std::uint32_t below = (255u - from[3]) * to[3];
    const std::uint32_t total = above + below;
    Channels upper;
    Channels lower;
    std::memcpy(&upper, from, 4);
    std::memcpy(&lower, to, 4);
    const Numbers sum = __builtin_convertvector(upper, Numbers) * static_cast<float>(above) +
                        __builtin_convertvector(lower, Numbers) * static_cast<float>(below) +
                        static_cast<float>(total / 2);
    using Whole [[gnu::vector_size(16)]] = std::int32_t;
    const Whole mixed = __builtin_convertvector(sum / static_cast<float>(total), Whole);
    Channels result = __builtin_convertvector(mixed, Channels);
    result[3] = static_cast<std::uint8_t>((total + 127) / 255);
    std::memcpy(to, &result, 4);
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
