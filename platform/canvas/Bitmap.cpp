#include "platform/canvas/Bitmap.h"

#include "platform/Check.h"
#include "platform/LargePages.h"
#include "platform/canvas/CairoSurface.h"

namespace platform {

namespace {

std::uint32_t premultiplied(const std::uint8_t* rgba) {
    const std::uint32_t alpha = rgba[3];
    const auto channel = [&](int index) { return (rgba[index] * alpha + 127) / 255; };
    return alpha << 24 | channel(0) << 16 | channel(1) << 8 | channel(2);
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
    for (int y = 0; y < bitmap.height(); ++y) {
        const std::size_t start = std::size_t(part.y + y * stepY) * std::size_t(width) + std::size_t(part.x);
        const std::uint8_t* from = rgba.data() + start * 4;
        for (int x = 0; x < bitmap.width(); ++x, from += std::ptrdiff_t{stepX} * 4)
            bitmap.row(y)[x] = premultiplied(from);
    }
    return bitmap;
}

bool Bitmap::writePng(const std::string& path) const {
    return cairo_surface_write_to_png(cairoSurface(*this).get(), path.c_str()) == CAIRO_STATUS_SUCCESS;
}

} // namespace platform
