#pragma once

#include "platform/canvas/Bitmap.h"

#include <cairo.h>
#include <memory>

namespace platform {

struct CairoDeleter {
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
    void operator()(cairo_t* context) const { cairo_destroy(context); }
};
using CairoSurface = std::unique_ptr<cairo_surface_t, CairoDeleter>;
using CairoContext = std::unique_ptr<cairo_t, CairoDeleter>;

/// Lends a bitmap's pixels to cairo, which writes them only when the surface is drawn into.
inline CairoSurface cairoSurface(const Bitmap& bitmap) {
    auto* const bytes = reinterpret_cast<unsigned char*>(const_cast<std::uint32_t*>(bitmap.pixels().data()));
    return CairoSurface(cairo_image_surface_create_for_data(bytes, CAIRO_FORMAT_ARGB32, bitmap.width(),
                                                            bitmap.height(), bitmap.width() * 4));
}

} // namespace platform
