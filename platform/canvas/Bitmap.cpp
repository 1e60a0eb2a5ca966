#include "platform/canvas/Bitmap.h"

#include "platform/Check.h"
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
    pixels_.resize(std::size_t(width) * std::size_t(height) + roomBehind);
}

Bitmap Bitmap::fromRgba(std::span<const std::uint8_t> rgba, int width, int height) {
    Bitmap bitmap(width, height);
    CHECK(rgba.size() == bitmap.pixels().size() * 4);
    for (std::size_t index = 0; index < bitmap.pixels().size(); ++index) {
        bitmap.pixels()[index] = premultiplied(&rgba[index * 4]);
    }
    return bitmap;
}

bool Bitmap::writePng(const std::string& path) const {
    return cairo_surface_write_to_png(cairoSurface(*this).get(), path.c_str()) == CAIRO_STATUS_SUCCESS;
}

} // namespace platform
