#include "platform/text/GlyphSource.h"

#include "platform/Log.h"

#include <cairo/cairo.h>
#include <cmath>
#include <cstring>
#include <map>

namespace platform {

namespace {

constexpr double largestEm = 4096; ///< in pixels; a picture of this size takes some 16 MB

GlyphPicture blankPicture(GlyphPicture::Format format, int width, int height) {
    GlyphPicture picture;
    picture.format = format;
    picture.width = width;
    picture.height = height;
    picture.stride = (width + 3) & ~3;
    picture.pixels.resize(static_cast<std::size_t>(picture.stride) * static_cast<std::size_t>(height) *
                          picture.bytesPerPixel());
    return picture;
}

GlyphPicture copied(const FT_GlyphSlot slot) {
    const FT_Bitmap& bitmap = slot->bitmap;
    const auto format = bitmap.pixel_mode == FT_PIXEL_MODE_BGRA ? GlyphPicture::Format::color
                                                                : GlyphPicture::Format::coverage;
    GlyphPicture picture =
        blankPicture(format, static_cast<int>(bitmap.width), static_cast<int>(bitmap.rows));
    picture.left = slot->bitmap_left;
    picture.top = slot->bitmap_top;
    const std::size_t rowBytes = static_cast<std::size_t>(picture.width) * picture.bytesPerPixel();
    const std::size_t strideBytes = static_cast<std::size_t>(picture.stride) * picture.bytesPerPixel();
    for (int y = 0; y < picture.height; ++y)
        std::memcpy(picture.pixels.data() + static_cast<std::size_t>(y) * strideBytes,
                    bitmap.buffer + static_cast<std::ptrdiff_t>(y) * bitmap.pitch, rowBytes);
    return picture;
}

FT_Library library() {
    static const FT_Library opened = [] {
        FT_Library fresh = nullptr;
        if (FT_Init_FreeType(&fresh)) log(LogLevel::error, "text", "FreeType does not start");
        return fresh;
    }();
    return opened;
}

} // namespace

GlyphSource& GlyphSource::of(const FontFace& face) {
    static std::mutex mutex; // also guards the library, which is changed by opening a face
    static auto& sources = *new std::map<const FontFace*, GlyphSource*>;
    const std::lock_guard lock(mutex);
    auto& source = sources[&face];
    if (!source) source = new GlyphSource(face);
    return *source;
}

GlyphSource::GlyphSource(const FontFace& face) {
    if (FT_New_Face(library(), face.file().c_str(), face.index(), &face_))
        log(LogLevel::warning, "text", "cannot draw with the font " + face.postScriptName());
}

std::optional<GlyphPicture> GlyphSource::draw(GlyphId glyph, GlyphScale pixelsPerEm) {
    const auto isDrawable = [](double size) { return size > 0 && size <= largestEm; };
    if (!face_ || !isDrawable(pixelsPerEm.x) || !isDrawable(pixelsPerEm.y)) return std::nullopt;
    const std::lock_guard lock(mutex_);
    return FT_IS_SCALABLE(face_) ? drawOutline(glyph, pixelsPerEm) : drawScaledBitmap(glyph, pixelsPerEm);
}

/// Light hinting moves edges only up and down, so that glyphs stay where unhinted advances put them.
std::optional<GlyphPicture> GlyphSource::drawOutline(GlyphId glyph, GlyphScale pixelsPerEm) {
    const auto fixed = [](double pixels) { return static_cast<FT_Long>(std::lround(pixels * 64)); };
    FT_Size_RequestRec size{.type = FT_SIZE_REQUEST_TYPE_NOMINAL,
                            .width = fixed(pixelsPerEm.x),
                            .height = fixed(pixelsPerEm.y),
                            .horiResolution = 0,
                            .vertResolution = 0};
    constexpr FT_Int32 flags = FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT | FT_LOAD_COLOR | FT_LOAD_NO_BITMAP;
    if (FT_Request_Size(face_, &size) || FT_Load_Glyph(face_, glyph, flags)) return std::nullopt;
    return copied(face_->glyph);
}

/// Pictures come in one size only and are scaled from there.
std::optional<GlyphPicture> GlyphSource::drawScaledBitmap(GlyphId glyph, GlyphScale pixelsPerEm) {
    if (face_->num_fixed_sizes == 0 || FT_Select_Size(face_, 0) ||
        FT_Load_Glyph(face_, glyph, FT_LOAD_RENDER | FT_LOAD_COLOR))
        return std::nullopt;
    GlyphPicture strike = copied(face_->glyph);
    if (strike.pixels.empty() || strike.format != GlyphPicture::Format::color) return strike;

    const double scaleX = pixelsPerEm.x * 64 / static_cast<double>(face_->available_sizes[0].x_ppem);
    const double scaleY = pixelsPerEm.y * 64 / static_cast<double>(face_->available_sizes[0].y_ppem);
    const double left = strike.left * scaleX;
    const double top = strike.top * scaleY;
    const double right = left + strike.width * scaleX;
    const double bottom = top - strike.height * scaleY;
    GlyphPicture scaled =
        blankPicture(GlyphPicture::Format::color, static_cast<int>(std::ceil(right) - std::floor(left)),
                     static_cast<int>(std::ceil(top) - std::floor(bottom)));
    scaled.left = static_cast<int>(std::floor(left));
    scaled.top = static_cast<int>(std::ceil(top));

    const auto surface = [](GlyphPicture& picture) {
        return cairo_image_surface_create_for_data(picture.pixels.data(), CAIRO_FORMAT_ARGB32, picture.width,
                                                   picture.height, picture.stride * 4);
    };
    cairo_surface_t* source = surface(strike);
    cairo_surface_t* target = surface(scaled);
    cairo_t* context = cairo_create(target);
    cairo_translate(context, left - scaled.left, scaled.top - top);
    cairo_scale(context, scaleX, scaleY);
    cairo_set_source_surface(context, source, 0, 0);
    cairo_pattern_set_filter(cairo_get_source(context), CAIRO_FILTER_GOOD);
    cairo_paint(context);
    const bool isDrawn = cairo_status(context) == CAIRO_STATUS_SUCCESS;
    cairo_destroy(context);
    cairo_surface_destroy(target);
    cairo_surface_destroy(source);
    if (!isDrawn) return std::nullopt;
    return scaled;
}

} // namespace platform
