#pragma once

#include <cstdint>

namespace platform {

/// A colour that is laid over pixels, or takes their place, as far as a coverage (0 to 255) goes.
/// Both are one formula: color * coverage + there * (1 - weight * coverage).
struct Ink {
    std::uint32_t color;  ///< premultiplied, like the pixels
    std::uint32_t weight; ///< of what is there, in each of the four bytes: the colour's alpha, or all of it
};

/// Four pixels at a time; the compiler turns the operations into vector instructions of any machine.
void blendColor(std::uint32_t* pixels, int count, const Ink& ink, std::uint8_t coverage);
/// A byte of coverage for each pixel.
void blendMask(std::uint32_t* pixels, int count, const Ink& ink, const std::uint8_t* coverage);
/// Lays premultiplied pixels over those that are there.
void blendPicture(std::uint32_t* pixels, int count, const std::uint8_t* bgra);

} // namespace platform
