#pragma once

#include "platform/PixelRect.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace platform {

/// Pixels in memory, the top row first. A pixel is premultiplied BGRA: 0xAARRGGBB as a number.
class Bitmap {
  public:
    /// Transparent pixels.
    Bitmap(int width, int height);

    /// A picture from straight (not premultiplied) RGBA bytes, `width * height * 4` of them.
    static Bitmap fromRgba(std::span<const std::uint8_t> rgba, int width, int height);
    /// Every so many pixels of a part, across and down.
    struct Sampling {
        PixelRect part;
        int stepX = 1;
        int stepY = 1;
    };
    /// The same for some pixels of a picture of this width.
    static Bitmap fromRgba(std::span<const std::uint8_t> rgba, int width, const Sampling& sampling);

    int width() const { return width_; }
    int height() const { return height_; }

    std::span<std::uint32_t> pixels() { return {pixels_.data(), pixels_.size() - roomBehind}; }
    std::span<const std::uint32_t> pixels() const { return {pixels_.data(), pixels_.size() - roomBehind}; }
    std::uint32_t* row(int y) { return pixels_.data() + std::size_t(y) * std::size_t(width_); }
    const std::uint32_t* row(int y) const { return pixels_.data() + std::size_t(y) * std::size_t(width_); }

    /// False when the file can't be written.
    bool writePng(const std::string& path) const;

  private:
    /// Whoever draws four pixels at a time may do so in the last row, too.
    static constexpr std::size_t roomBehind = 4;

    int width_;
    int height_;
    std::vector<std::uint32_t> pixels_;
};

} // namespace platform
