#include "platform/canvas/PixelBlend.h"

#include <algorithm>
#include <cstring>

namespace platform {

namespace {

/// The channels of two pixels, with room for their products.
using Pair [[gnu::vector_size(16)]] = std::uint16_t;
using PairBytes [[gnu::vector_size(8)]] = std::uint8_t;
using Bytes [[gnu::vector_size(16)]] = std::uint8_t;

Pair widened(PairBytes bytes) {
    return __builtin_convertvector(bytes, Pair);
}

/// By 255, rounded to the nearest. Machines have one instruction for the upper half of a product.
Pair divided(Pair product) {
    using WidePair [[gnu::vector_size(32)]] = std::uint32_t;
    const Pair sum = product + 128;
    return __builtin_convertvector(__builtin_convertvector(sum, WidePair) * 257 >> 16, Pair);
}

Pair product(Pair a, Pair b) {
    return divided(a * b);
}

struct Quad {
    Pair low;
    Pair high;
};

Quad quadOf(Bytes bytes) {
    return {widened(__builtin_shufflevector(bytes, bytes, 0, 1, 2, 3, 4, 5, 6, 7)),
            widened(__builtin_shufflevector(bytes, bytes, 8, 9, 10, 11, 12, 13, 14, 15))};
}

Quad loaded(const std::uint32_t* pixels) {
    Bytes bytes;
    std::memcpy(&bytes, pixels, sizeof bytes);
    return quadOf(bytes);
}

void store(std::uint32_t* pixels, const Quad& quad) {
    const PairBytes halves[] = {__builtin_convertvector(quad.low, PairBytes),
                                __builtin_convertvector(quad.high, PairBytes)};
    std::memcpy(pixels, halves, sizeof halves);
}

Pair repeated(std::uint32_t pixel) {
    PairBytes bytes;
    const std::uint32_t both[] = {pixel, pixel};
    std::memcpy(&bytes, both, sizeof bytes);
    return widened(bytes);
}

/// Four coverages, each spread over the channels of its pixel.
Quad spread(std::uint32_t coverages) {
    Bytes bytes{};
    std::memcpy(&bytes, &coverages, sizeof coverages);
    return quadOf(__builtin_shufflevector(bytes, bytes, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3));
}

/// Calls `blend(four, index, used)` for every four pixels; the rest is blended in a copy with room for four.
template <typename Blend>
void forFours(std::uint32_t* pixels, int count, Blend blend) {
    int index = 0;
    for (; index + 4 <= count; index += 4) blend(pixels + index, index, 4);
    if (const int rest = count - index; rest > 0) {
        std::uint32_t copy[4] = {};
        std::copy_n(pixels + index, rest, copy);
        blend(copy, index, rest);
        std::copy_n(copy, rest, pixels + index);
    }
}

std::uint32_t byteOf(double part) {
    return static_cast<std::uint32_t>(std::clamp(part, 0.0, 1.0) * 255 + 0.5);
}

} // namespace

Ink::Ink(const Color& color, Blend blend) {
    const double opacity = std::clamp(color.alpha, 0.0, 1.0);
    const auto channel = [&](double part) { return byteOf(std::clamp(part, 0.0, 1.0) * opacity); };
    const std::uint32_t alpha = byteOf(opacity);
    this->color = alpha << 24 | channel(color.red) << 16 | channel(color.green) << 8 | channel(color.blue);
    weight = (blend == Blend::over ? alpha : 255) * 0x01010101U;
}

void blendColor(std::uint32_t* pixels, int count, const Ink& ink, std::uint8_t coverage) {
    const Pair part = Pair{} + coverage;
    const Pair color = product(repeated(ink.color), part);
    const Pair kept = 255 - product(repeated(ink.weight), part);
    forFours(pixels, count, [&](std::uint32_t* four, int, int) {
        const auto [low, high] = loaded(four);
        store(four, {color + product(low, kept), color + product(high, kept)});
    });
}

void blendMask(std::uint32_t* pixels, int count, const Ink& ink, const std::uint8_t* coverage) {
    const Pair color = repeated(ink.color);
    const Pair weight = repeated(ink.weight);
    const bool isOpaque = ink.isOpaque();
    const auto mixed = [&](Pair there, Pair part) {
        return isOpaque ? divided(color * part + there * (255 - part))
                        : product(color, part) + product(there, 255 - product(weight, part));
    };
    forFours(pixels, count, [&](std::uint32_t* four, int index, int used) {
        std::uint32_t parts = 0;
        std::memcpy(&parts, coverage + index, std::size_t(used));
        if (parts == 0) return;
        const Quad there = loaded(four);
        const Quad part = spread(parts);
        store(four, {mixed(there.low, part.low), mixed(there.high, part.high)});
    });
}

void blendMask(std::uint32_t* pixels, std::ptrdiff_t pitch, const Ink& ink, const Mask& mask) {
    const Pair color = repeated(ink.color);
    const Pair weight = repeated(ink.weight);
    const auto forCovered = [&](auto mixed) {
        const std::uint8_t* coverage = mask.coverage;
        for (int y = 0; y < mask.height; ++y, pixels += pitch) {
            for (int x = 0; x < mask.stride; x += 4, coverage += 4) {
                std::uint32_t parts = 0;
                std::memcpy(&parts, coverage, sizeof parts);
                if (parts == 0) continue;
                const Quad there = loaded(pixels + x);
                const Quad part = spread(parts);
                store(pixels + x, {mixed(there.low, part.low), mixed(there.high, part.high)});
            }
        }
    };
    if (ink.isOpaque()) {
        forCovered([&](Pair there, Pair part) { return divided(color * part + there * (255 - part)); });
    } else {
        forCovered([&](Pair there, Pair part) {
            return product(color, part) + product(there, 255 - product(weight, part));
        });
    }
}

void blendPicture(std::uint32_t* pixels, int count, const std::uint8_t* bgra, std::uint8_t opacity) {
    const Pair part = Pair{} + opacity;
    const auto mixed = [](Pair there, Pair above) {
        return above + product(there, 255 - __builtin_shufflevector(above, above, 3, 3, 3, 3, 7, 7, 7, 7));
    };
    forFours(pixels, count, [&](std::uint32_t* four, int index, int used) {
        std::uint32_t above[4] = {};
        std::memcpy(above, bgra + std::ptrdiff_t(index) * 4, std::size_t(used) * 4);
        const Quad there = loaded(four);
        const Quad picture = loaded(above);
        store(four,
              {mixed(there.low, product(picture.low, part)), mixed(there.high, product(picture.high, part))});
    });
}

} // namespace platform
