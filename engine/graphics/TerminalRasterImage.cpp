#include "engine/graphics/TerminalRasterImage.h"

#include <algorithm>
#include <utility>

namespace cobaltine {

namespace {

constexpr std::int64_t longestSide = 16'384;
constexpr std::int64_t mostPixels = 16'777'216;

bool hasNoGaps(const platform::Bitmap& bitmap) {
    std::uint32_t all = 0xFFFF'FFFF;
    for (const std::uint32_t pixel : bitmap.pixels()) all &= pixel;
    return all >> 24 == 0xFF;
}

} // namespace

std::shared_ptr<TerminalRasterImage> TerminalRasterImage::make(std::uint32_t id, std::int64_t width,
                                                               std::int64_t height,
                                                               std::span<const std::uint8_t> rgba) {
    const auto isSide = [](std::int64_t side) { return side >= 1 && side <= longestSide; };
    if (!isSide(width) || !isSide(height) || width > mostPixels / height) return nullptr;
    if (std::ssize(rgba) != width * height * 4) return nullptr;
    return std::make_shared<TerminalRasterImage>(
        id, platform::Bitmap::fromRgba(rgba, static_cast<int>(width), static_cast<int>(height)));
}

TerminalRasterImage::TerminalRasterImage(std::uint32_t id, platform::Bitmap pixels)
    : TerminalRasterImage(id, std::make_shared<const platform::Bitmap>(std::move(pixels))) {}

TerminalRasterImage::TerminalRasterImage(std::uint32_t id, std::shared_ptr<const platform::Bitmap> pixels)
    : id_(id),
      width_(pixels->width()),
      height_(pixels->height()),
      isOpaque_(hasNoGaps(*pixels)),
      pixels_(std::move(pixels)) {}

TerminalRasterImage::~TerminalRasterImage() {
    discardPixels();
}

std::shared_ptr<const platform::Bitmap> TerminalRasterImage::pixels() const {
    const std::lock_guard lock(mutex_);
    return pixels_;
}

void TerminalRasterImage::discardPixels() {
    const std::lock_guard lock(mutex_);
    if (!std::exchange(pixels_, nullptr)) return;
    if (account_) *account_ -= byteSize();
}

} // namespace cobaltine
