/*
 * Renders single glyphs with FreeType into coverage or color pictures. `GlyphSource::of` keeps one
 * source for each face; its `draw` checks the size, tries a stored color bitmap first and
 * otherwise has the outline rendered. Both ways leave their result in the face's one glyph slot,
 * from which `copied` takes it, so the source's mutex is held from the choice of size until the
 * pixels are copied. Color bitmaps then go through Cairo to reach the requested size.
 */
#include "platform/text/GlyphSource.h"

#include "platform/Log.h"
#include "platform/canvas/CairoSurface.h"

#include <cmath>
#include <cstring>
#include <map>
#include <span>

namespace platform {

namespace {

constexpr double largestEm = 4096; ///< in pixels; a picture of this size takes some 16 MB

GlyphPicture blankPicture(GlyphPicture::Format format, int width, int height) {
    GlyphPicture picture;
    picture.format = format;
    picture.width = width;
    picture.height = height;
    // Counted in pixels and rounded up to a multiple of four: a width of 5 gives 8.
    picture.stride = (width + 3) & ~3;
    picture.pixels.resize(static_cast<std::size_t>(picture.stride) * static_cast<std::size_t>(height) *
                          picture.bytesPerPixel());
    return picture;
}

std::optional<GlyphPicture> copied(const FT_GlyphSlot slot) {
    const FT_Bitmap& bitmap = slot->bitmap;
    // A glyph without ink, such as a space, is a success with an empty picture; a pixel mode that
    // fits neither format is a failure.
    if (bitmap.width == 0 || bitmap.rows == 0) return GlyphPicture{};
    const bool isColor = bitmap.pixel_mode == FT_PIXEL_MODE_BGRA;
    if (!isColor && bitmap.pixel_mode != FT_PIXEL_MODE_GRAY) return std::nullopt;
    const auto format = isColor ? GlyphPicture::Format::color : GlyphPicture::Format::coverage;
    GlyphPicture picture =
        blankPicture(format, static_cast<int>(bitmap.width), static_cast<int>(bitmap.rows));
    picture.left = slot->bitmap_left;
    picture.top = slot->bitmap_top;
    const std::size_t rowBytes = static_cast<std::size_t>(picture.width) * picture.bytesPerPixel();
    const std::size_t strideBytes = static_cast<std::size_t>(picture.stride) * picture.bytesPerPixel();
    // Row by row, since the two sides pad their rows differently. The source offset is signed
    // because FreeType's pitch is.
    for (int y = 0; y < picture.height; ++y)
        std::memcpy(picture.pixels.data() + static_cast<std::size_t>(y) * strideBytes,
                    bitmap.buffer + static_cast<std::ptrdiff_t>(y) * bitmap.pitch, rowBytes);
    return picture;
}

CairoSurface surface(GlyphPicture& picture) {
    // Cairo borrows these pixels, so the picture must outlive the surface and its buffer must not
    // be resized meanwhile.
    return CairoSurface(cairo_image_surface_create_for_data(
        picture.pixels.data(), CAIRO_FORMAT_ARGB32, picture.width, picture.height, picture.stride * 4));
}

std::optional<GlyphPicture> scaled(GlyphPicture& original, GlyphScale scale) {
    const double left = original.left * scale.x;
    const double top = original.top * scale.y;
    const double right = left + original.width * scale.x;
    const double bottom = top - original.height * scale.y;
    // Edges are rounded outwards to make room for partly covered pixels. With left 3, width 10 and
    // scale 0.5 the ink spans 1.5 to 6.5, so the picture starts at 1 and is 6 wide.
    GlyphPicture picture =
        blankPicture(original.format, static_cast<int>(std::ceil(right) - std::floor(left)),
                     static_cast<int>(std::ceil(top) - std::floor(bottom)));
    picture.left = static_cast<int>(std::floor(left));
    picture.top = static_cast<int>(std::ceil(top));

    const CairoSurface source = surface(original);
    const CairoSurface target = surface(picture);
    const CairoContext context(cairo_create(target.get()));
    // Puts back the fraction that rounding took, 0.5 in that example. It comes before the scaling
    // because it is measured in target pixels.
    cairo_translate(context.get(), left - picture.left, picture.top - top);
    cairo_scale(context.get(), scale.x, scale.y);
    cairo_set_source_surface(context.get(), source.get(), 0, 0);
    cairo_pattern_set_filter(cairo_get_source(context.get()), CAIRO_FILTER_GOOD);
    cairo_paint(context.get());
    // Cairo keeps the first error of a context, so this one check covers the steps above.
    if (cairo_status(context.get()) != CAIRO_STATUS_SUCCESS) return std::nullopt;
    return picture;
}

FT_Library library() {
    // Runs once; a failed start is remembered as null and not tried again.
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
    // Keyed by address, so a face must stay where it is. The map is not destroyed at exit, which
    // keeps the returned references valid.
    static auto& sources = *new std::map<const FontFace*, GlyphSource*>;
    const std::lock_guard lock(mutex);
    auto& source = sources[&face];
    if (!source) source = new GlyphSource(face);
    return *source;
}

/// Draws from the bytes that text is shaped with: another version of the file may have taken its place since.
GlyphSource::GlyphSource(const FontFace& face) {
    const std::span<const std::uint8_t> font = face.bytes();
    // FreeType reads from these bytes later on and does not copy them: they must live as long as
    // `face_`. On failure `face_` stays null and `draw` returns nothing.
    if (FT_New_Memory_Face(library(), font.data(), static_cast<FT_Long>(font.size()), face.index(), &face_))
        log(LogLevel::warning, "text", "cannot draw with the font " + face.postScriptName());
}

std::optional<GlyphPicture> GlyphSource::draw(GlyphId glyph, GlyphScale pixelsPerEm) {
    // Also turns away NaN, for which both comparisons are false.
    const auto isDrawable = [](double size) { return size > 0 && size <= largestEm; };
    if (!face_ || !isDrawable(pixelsPerEm.x) || !isDrawable(pixelsPerEm.y)) return std::nullopt;
    const std::lock_guard lock(mutex_);
    if (FT_HAS_COLOR(face_) && FT_HAS_FIXED_SIZES(face_))
        if (auto picture = drawColorBitmap(glyph, pixelsPerEm)) return picture;
    if (!FT_IS_SCALABLE(face_)) return GlyphPicture{}; // a font of pictures has none for its blanks
    return drawOutline(glyph, pixelsPerEm);
}

/// Light hinting moves edges only up and down, so that glyphs stay where unhinted advances put them.
std::optional<GlyphPicture> GlyphSource::drawOutline(GlyphId glyph, GlyphScale pixelsPerEm) {
    // FreeType counts in 64ths of a pixel: 12.5 becomes 800.
    const auto fixed = [](double pixels) { return static_cast<FT_Long>(std::lround(pixels * 64)); };
    FT_Size_RequestRec size{.type = FT_SIZE_REQUEST_TYPE_NOMINAL,
                            .width = fixed(pixelsPerEm.x),
                            .height = fixed(pixelsPerEm.y),
                            .horiResolution = 0,
                            .vertResolution = 0};
    // Embedded bitmaps are skipped to get at the outline, but layered color glyphs may still come
    // out in color; `copied` takes both.
    constexpr FT_Int32 flags = FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT | FT_LOAD_COLOR | FT_LOAD_NO_BITMAP;
    if (FT_Request_Size(face_, &size) || FT_Load_Glyph(face_, glyph, flags)) return std::nullopt;
    return copied(face_->glyph);
}

/// These come in one size only and are scaled from there. None when the font has no such picture of the
/// glyph.
std::optional<GlyphPicture> GlyphSource::drawColorBitmap(GlyphId glyph, GlyphScale pixelsPerEm) {
    // There is a first size because `draw` has checked FT_HAS_FIXED_SIZES.
    const FT_Bitmap_Size& size = face_->available_sizes[0];
    if (size.x_ppem <= 0 || size.y_ppem <= 0 || FT_Select_Size(face_, 0) ||
        FT_Load_Glyph(face_, glyph, FT_LOAD_COLOR) || face_->glyph->format != FT_GLYPH_FORMAT_BITMAP)
        return std::nullopt;
    auto picture = copied(face_->glyph);
    if (!picture || picture->format != GlyphPicture::Format::color) return std::nullopt;
    // The sizes of the bitmaps are in 64ths too: at 128 pixels per em `x_ppem` is 8192, so a
    // request for 32 gives 32 * 64 / 8192 = 0.25.
    return scaled(*picture, {.x = pixelsPerEm.x * 64 / static_cast<double>(size.x_ppem),
                             .y = pixelsPerEm.y * 64 / static_cast<double>(size.y_ppem)});
}

} // namespace platform
