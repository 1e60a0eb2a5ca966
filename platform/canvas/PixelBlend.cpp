/*
 * Blends inks, coverage masks and pictures into rows of premultiplied pixels. Four pixels at a
 * time are widened from bytes to 16-bit channels, where a product of two bytes fits, then rounded
 * back to bytes and stored. Single rows go through forFours, which also handles counts that are no
 * multiple of four. Whole masks go through blendRows, which on x86-64 is also compiled for AVX2
 * and chosen at run time.
 */
#include "platform/canvas/PixelBlend.h"

#include <algorithm>
#include <cstring>

// Vectors wider than the machine's are passed around only between functions that are inlined.
#pragma clang diagnostic ignored "-Wpsabi"

namespace platform {

namespace {

/// The channels of four pixels, as bytes and with room for their products.
using Bytes [[gnu::vector_size(16)]] = std::uint8_t;
using Channels [[gnu::vector_size(32)]] = std::uint16_t;
#define INLINED [[gnu::always_inline]] inline

INLINED Channels widened(Bytes bytes) {
    return __builtin_convertvector(bytes, Channels);
}

/// By 255, rounded to the nearest. Machines have one instruction for the upper half of a product.
INLINED Channels divided(Channels product) {
    using Products [[gnu::vector_size(64)]] = std::uint32_t;
    // Fits 16 bits for products of two bytes, as 255 * 255 + 128 = 65153. For 128 * 255 = 32640
    // the sum is 32768, and 32768 * 257 >> 16 gives 128 again.
    const Channels sum = product + 128;
    return __builtin_convertvector((__builtin_convertvector(sum, Products) * 257) >> 16, Channels);
}

INLINED Channels product(Channels a, Channels b) {
    return divided(a * b);
}

INLINED Channels loaded(const void* pixels) {
    Bytes bytes;
    std::memcpy(&bytes, pixels, sizeof bytes);
    return widened(bytes);
}

INLINED void store(std::uint32_t* pixels, Channels channels) {
    // Keeps the low byte of each channel, so a channel must not exceed 255 here.
    const Bytes bytes = __builtin_convertvector(channels, Bytes);
    std::memcpy(pixels, &bytes, sizeof bytes);
}

INLINED Channels repeated(std::uint32_t pixel) {
    const std::uint32_t four[] = {pixel, pixel, pixel, pixel};
    return loaded(four);
}

/// Four coverages, each spread over the channels of its pixel.
INLINED Channels spread(std::uint32_t coverages) {
    Bytes bytes{};
    std::memcpy(&bytes, &coverages, sizeof coverages);
    return widened(__builtin_shufflevector(bytes, bytes, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3));
}

/// An ink, spread once for many pixels.
struct Spread {
    Channels color;
    Channels weight;
    bool isOpaque;

    INLINED explicit Spread(const Ink& ink)
        : color(repeated(ink.color)), weight(repeated(ink.weight)), isOpaque(ink.isOpaque()) {}

    INLINED Channels over(Channels there, Channels part) const {
        // With full weight the two products add up to at most 255 * 255, so they are rounded once,
        // together. Otherwise the sum stays within a byte because a premultiplied colour is not
        // above its weight: colour 100 and weight 128 at part 255 over 255 give 100 + 127 = 227.
        return isOpaque ? divided(color * part + there * (255 - part))
                        : product(color, part) + product(there, 255 - product(weight, part));
    }
};

INLINED void blendRows(std::uint32_t* pixels, std::ptrdiff_t pitch, const Spread& ink, const Mask& mask) {
    const std::uint8_t* coverage = mask.coverage;
    for (int y = 0; y < mask.height; ++y, pixels += pitch) {
        // Coverage runs on from one row into the next without a gap, so the stride has to be a
        // multiple of four.
        for (int x = 0; x < mask.stride; x += 4, coverage += 4) {
            std::uint32_t parts = 0;
            std::memcpy(&parts, coverage, sizeof parts);
            if (parts != 0) store(pixels + x, ink.over(loaded(pixels + x), spread(parts)));
        }
    }
}

#ifdef __x86_64__
/// Nearly all machines have vectors that take four pixels at once, and text is most of what is painted.
[[gnu::target("avx2")]] void blendRowsWide(std::uint32_t* pixels, std::ptrdiff_t pitch, const Ink& ink,
                                           const Mask& mask) {
    // The ink is spread in here so that the inlined functions are compiled with this function's
    // wider instructions.
    blendRows(pixels, pitch, Spread(ink), mask);
}

bool hasWideVectors() {
    static const bool answer = __builtin_cpu_supports("avx2");
    return answer;
}
#endif

/// Calls `blend(four, index, used)` for every four pixels; the rest is blended in a copy with room for four.
template <typename Blend>
void forFours(std::uint32_t* pixels, int count, Blend blend) {
    int index = 0;
    for (; index + 4 <= count; index += 4) blend(pixels + index, index, 4);
    // Of 10 pixels, two fours are blended in place and the last 2, at index 8, in the copy. Its
    // unused pixels are blended too but not written back, so nothing beyond `count` is touched.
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
    // Red at alpha 0.5 becomes 0x80800000: byteOf(0.5) is 128, for the alpha and for the red
    // multiplied by it.
    this->color = alpha << 24 | channel(color.red) << 16 | channel(color.green) << 8 | channel(color.blue);
    // The multiplication repeats the byte four times: 128 becomes 0x80808080. Replacing takes full
    // weight whatever the alpha, so even a transparent colour displaces what was there.
    weight = (blend == Blend::over ? alpha : 255) * 0x01010101U;
}

void blendColor(std::uint32_t* pixels, int count, const Ink& ink, std::uint8_t coverage) {
    const Channels part = Channels{} + coverage;
    // One coverage holds for the whole row, so both terms are worked out once and each four pixels
    // need a single product.
    const Channels color = product(repeated(ink.color), part);
    const Channels kept = 255 - product(repeated(ink.weight), part);
    forFours(pixels, count,
             [&](std::uint32_t* four, int, int) { store(four, color + product(loaded(four), kept)); });
}

void blendMask(std::uint32_t* pixels, int count, const Ink& ink, const std::uint8_t* coverage) {
    const Spread spreadInk(ink);
    forFours(pixels, count, [&](std::uint32_t* four, int index, int used) {
        std::uint32_t parts = 0;
        // Reads no further than the coverages in use; the others stay 0 and leave their pixels as
        // they are.
        std::memcpy(&parts, coverage + index, std::size_t(used));
        if (parts != 0) store(four, spreadInk.over(loaded(four), spread(parts)));
    });
}

void blendMask(std::uint32_t* pixels, std::ptrdiff_t pitch, const Ink& ink, const Mask& mask) {
#ifdef __x86_64__
    if (hasWideVectors()) return blendRowsWide(pixels, pitch, ink, mask);
#endif
    blendRows(pixels, pitch, Spread(ink), mask);
}

void blendPicture(std::uint32_t* pixels, int count, const std::uint8_t* bgra, std::uint8_t opacity) {
    const Channels part = Channels{} + opacity;
    forFours(pixels, count, [&](std::uint32_t* four, int index, int used) {
        std::uint32_t above[4] = {};
        std::memcpy(above, bgra + std::ptrdiff_t(index) * 4, std::size_t(used) * 4);
        const Channels picture = product(loaded(above), part);
        // Copies each pixel's alpha, its fourth channel, over all four. Opacity has scaled it
        // already: alpha 200 at opacity 128 becomes 100, so 155 parts of 255 remain of what was
        // there.
        const Channels alpha =
            __builtin_shufflevector(picture, picture, 3, 3, 3, 3, 7, 7, 7, 7, 11, 11, 11, 11, 15, 15, 15, 15);
        store(four, picture + product(loaded(four), 255 - alpha));
    });
}

} // namespace platform
