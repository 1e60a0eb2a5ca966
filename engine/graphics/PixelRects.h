#pragma once

#include <cstdint>
#include <span>

namespace cobaltine {

/// Whether pixels take the place of others, or are laid over them as far as their alpha goes.
enum class PixelMode { blend, replace };

/// Straight RGBA pixels, `width` in a row.
struct PixelRows {
    std::span<const std::uint8_t> rgba;
    std::int64_t width = 0;
};

struct PixelCopy {
    std::int64_t fromX = 0;
    std::int64_t fromY = 0;
    std::int64_t toX = 0;
    std::int64_t toY = 0;
    std::int64_t width = 0;
    std::int64_t height = 0;
    PixelMode mode = PixelMode::blend;
};

/// Both rectangles lie inside their pictures. They may be parts of one picture that don't overlap.
void copyPixels(std::span<std::uint8_t> to, std::int64_t toWidth, const PixelRows& from,
                const PixelCopy& copy);

} // namespace cobaltine
