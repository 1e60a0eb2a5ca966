#include "platform/canvas/Bitmap.h"

#include "platform/Check.h"
#include "platform/LargePages.h"
#include "platform/canvas/CairoSurface.h"

#include <algorithm>
#include <functional>
#include <numeric>

namespace platform {

namespace {

/// From the bytes red, green, blue, alpha to the number 0xAARRGGBB.
std::uint32_t swapped(std::uint32_t pixel) {
    return (pixel & 0xFF00'FF00) | (pixel & 0xFF) << 16 | (pixel >> 16 & 0xFF);
}

std::uint32_t premultiplied(std::uint32_t pixel) {
    const std::uint32_t alpha = pixel >> 24;
    const auto channel = [&](int shift) { return ((pixel >> shift & 0xFF) * alpha + 127) / 255; };
    return alpha << 24 | channel(0) << 16 | channel(8) << 8 | channel(16);
}

void convertRow(const std::uint32_t* pixels, std::uint32_t* made, std::int64_t count) {
    const std::uint32_t all = std::accumulate(pixels, pixels + count, ~0u, std::bit_and());
    if (all >> 24 == 0xFF)
        std::transform(pixels, pixels + count, made, swapped);
    else
        std::transform(pixels, pixels + count, made, premultiplied);
}

} // namespace

Bitmap::Bitmap(int width, int height) : width_(width), height_(height) {
    CHECK(width >= 0 && height >= 0);
    const std::size_t room = std::size_t(width) * std::size_t(height) + roomBehind;
    pixels_.reserve(room);
    preferLargePages(pixels_.data(), room * sizeof pixels_[0]);
    pixels_.resize(room);
}

Bitmap Bitmap::fromRgba(std::span<const std::uint8_t> rgba, int width, int height) {
    CHECK(rgba.size() == std::size_t(width) * std::size_t(height) * 4);
    return fromRgba(rgba, width, Sampling{.part = {0, 0, width, height}});
}

Bitmap Bitmap::fromRgba(std::span<const std::uint8_t> rgba, int width, const Sampling& sampling) {
    const auto& [part, stepX, stepY] = sampling;
    CHECK(part.x >= 0 && part.y >= 0 && part.maxX() <= width);
    CHECK(rgba.size() >= std::size_t(width) * std::size_t(part.maxY()) * 4);
    Bitmap bitmap(part.width / stepX, part.height / stepY);
    std::vector<std::uint32_t> taken(stepX > 1 ? std::size_t(bitmap.width()) : 0);
    for (int y = 0; y < bitmap.height(); ++y) {
        const std::size_t start = std::size_t(part.y + y * stepY) * std::size_t(width) + std::size_t(part.x);
        const auto* const row = reinterpret_cast<const std::uint32_t*>(rgba.data()) + start;
        for (std::size_t x = 0; x < taken.size(); ++x) taken[x] = row[x * std::size_t(stepX)];
        convertRow(taken.empty() ? row : taken.data(), bitmap.row(y), bitmap.width());
    }
    return bitmap;
}

bool Bitmap::writePng(const std::string& path) const {
    return cairo_surface_write_to_png(cairoSurface(*this).get(), path.c_str()) == CAIRO_STATUS_SUCCESS;
}

} // namespace platform
