#pragma once

#include "platform/Color.h"

#include <cstddef>
#include <cstdint>

namespace platform {

/// Whether a colour is laid over what is there or takes its place, alpha included.
enum class Blend { over, replace };

/// A colour that is laid over pixels, or takes their place, as far as a coverage (0 to 255) goes.
/// Both are one formula: color * coverage + there * (1 - weight * coverage).
struct Ink {
    std::uint32_t color = 0; ///< premultiplied, like the pixels
    std::uint32_t weight =
        0; ///< of what is there, in each of the four bytes: the colour's alpha, or all of it

    Ink() = default;
    explicit Ink(const Color& color, Blend blend = Blend::over);

    bool isOpaque() const { return weight == 0xFFFFFFFF; }
    bool isVisible() const { return weight != 0; }
    bool operator==(const Ink&) const = default;
};

/// Rows of coverage, a byte for each pixel. A row is a multiple of four bytes long; the rest of it is 0.
struct Mask {
    const std::uint8_t* coverage = nullptr;
    int stride = 0;
    int height = 0;
};

// All of these take four pixels at a time; the compiler turns the operations into vector instructions of any
// machine.

void blendColor(std::uint32_t* pixels, int count, const Ink& ink, std::uint8_t coverage);
/// A byte of coverage for each pixel.
void blendMask(std::uint32_t* pixels, int count, const Ink& ink, const std::uint8_t* coverage);
/// A whole mask in one call. `pitch` pixels lie between two rows. Pixels below the rest of a row are written,
/// too, though with what they hold.
void blendMask(std::uint32_t* pixels, std::ptrdiff_t pitch, const Ink& ink, const Mask& mask);
/// Lays premultiplied pixels over those that are there.
void blendPicture(std::uint32_t* pixels, int count, const std::uint8_t* bgra, std::uint8_t opacity = 255);

} // namespace platform
