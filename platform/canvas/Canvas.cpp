#include "platform/canvas/Canvas.h"

#include "platform/Check.h"
#include "platform/PixelGrid.h"
#include "platform/canvas/CairoSurface.h"
#include "platform/canvas/PixelPainter.h"
#include "platform/text/GlyphPicture.h"

#include <algorithm>

namespace platform {

namespace {

/// Pixels along one axis that share a coverage.
struct Span {
    int from;
    int to;
    double coverage;
};

/// The pixels between two edges: the first and the last one may be covered in part.
std::array<Span, 3> spansBetween(double low, double high) {
    const int first = int(std::floor(low));
    const int last = int(std::ceil(high));
    const int innerFirst = int(std::ceil(low));
    const int innerLast = int(std::floor(high));
    if (innerFirst > innerLast) return {{{first, last, high - low}}};
    return {{{first, innerFirst, innerFirst - low},
             {innerFirst, innerLast, 1},
             {innerLast, last, high - innerLast}}};
}

void addTo(cairo_t* cairo, const Path& path) {
    for (const auto& [step, points] : path.elements()) {
        const auto [a, b, c] = points;
        switch (step) {
        case Path::Step::move: cairo_move_to(cairo, a.x, a.y); break;
        case Path::Step::line: cairo_line_to(cairo, a.x, a.y); break;
        case Path::Step::curve: cairo_curve_to(cairo, a.x, a.y, b.x, b.y, c.x, c.y); break;
        case Path::Step::close: cairo_close_path(cairo); break;
        }
    }
}

void setColor(cairo_t* cairo, const Color& color) {
    cairo_set_source_rgba(cairo, color.red, color.green, color.blue, color.alpha);
}

cairo_line_cap_t cairoCap(LineCap cap) {
    switch (cap) {
    case LineCap::butt: return CAIRO_LINE_CAP_BUTT;
    case LineCap::square: return CAIRO_LINE_CAP_SQUARE;
    case LineCap::round: return CAIRO_LINE_CAP_ROUND;
    }
    return CAIRO_LINE_CAP_BUTT;
}

std::uint32_t byteOf(double part) {
    return std::uint32_t(std::lround(std::clamp(part, 0.0, 1.0) * 255));
}

void fillRow(std::uint32_t* pixels, int count, const Ink& ink, std::uint8_t coverage) {
    if (coverage == 255 && ink.isOpaque())
        std::fill_n(pixels, count, ink.color);
    else
        blendColor(pixels, count, ink, coverage);
}

} // namespace

Canvas::Canvas(Bitmap& bitmap, double scale)
    : bitmap_(bitmap),
      state_{.scaleX = scale,
             .scaleY = scale,
             .origin = {},
             .clip = {0, 0, double(bitmap.width()), double(bitmap.height())}} {}

void Canvas::save() {
    saved_.push_back(state_);
}

void Canvas::restore() {
    CHECK(!saved_.empty());
    state_ = saved_.back();
    saved_.pop_back();
}

void Canvas::translate(double x, double y) {
    state_.origin = toDevice({x, y});
}

void Canvas::scale(double x, double y) {
    state_.scaleX *= x;
    state_.scaleY *= y;
}

Point Canvas::toDevice(Point point) const {
    return {state_.origin.x + point.x * state_.scaleX, state_.origin.y + point.y * state_.scaleY};
}

Point Canvas::fromDevice(Point pixel) const {
    return {(pixel.x - state_.origin.x) / state_.scaleX, (pixel.y - state_.origin.y) / state_.scaleY};
}

void Canvas::clip(const Rect& rect) {
    state_.clip = clippedEdges(rect, nearestPixel);
}

void Canvas::setAntialiasing(bool on) {
    state_.antialiasing = on;
}

void Canvas::setBlend(Blend blend) {
    state_.blend = blend;
}

void Canvas::clear(const Rect& rect) {
    fillRect(rect, Ink({.alpha = 0}, Blend::replace));
}

void Canvas::fill(const Rect& rect, const Color& color) {
    fillRect(rect, Ink(color, state_.blend));
}

void Canvas::fillRect(const Rect& rect, const Ink& ink) {
    const auto [left, top, right, bottom] = clippedEdges(rect, state_.antialiasing ? steadied : nearestPixel);
    if (left >= right || top >= bottom) return;
    const PixelRect whole{int(left), int(top), int(right) - int(left), int(bottom) - int(top)};
    if (whole.x == left && whole.y == top && whole.maxX() == right && whole.maxY() == bottom)
        return PixelPainter(bitmap_).fill(whole, ink);
    for (const Span& rows : spansBetween(top, bottom)) {
        for (const Span& columns : spansBetween(left, right)) {
            const auto coverage = std::uint8_t(byteOf(rows.coverage * columns.coverage));
            for (int y = rows.from; y < rows.to; ++y) {
                fillRow(bitmap_.row(y) + columns.from, columns.to - columns.from, ink, coverage);
            }
        }
    }
}

/// Rounds the rectangle's edges in device space, where they are counted upwards, and only then counts from
/// the top.
Canvas::Edges Canvas::clippedEdges(const Rect& rect, double (*round)(double)) const {
    const Point corner = toDevice({rect.x, rect.y});
    const Point opposite = toDevice({rect.maxX(), rect.maxY()});
    const auto [left, right] = std::minmax({round(corner.x), round(opposite.x)});
    const auto [bottom, top] = std::minmax({round(corner.y), round(opposite.y)});
    const Edges& clip = state_.clip;
    const double height = bitmap_.height();
    return {.left = std::clamp(left, clip.left, clip.right),
            .top = std::clamp(height - top, clip.top, clip.bottom),
            .right = std::clamp(right, clip.left, clip.right),
            .bottom = std::clamp(height - bottom, clip.top, clip.bottom)};
}

void Canvas::fill(const Path& path, const Color& color, FillRule rule) {
    drawWithCairo([&](cairo_t* cairo) {
        addTo(cairo, path);
        setColor(cairo, color);
        cairo_set_fill_rule(cairo,
                            rule == FillRule::evenOdd ? CAIRO_FILL_RULE_EVEN_ODD : CAIRO_FILL_RULE_WINDING);
        cairo_fill(cairo);
    });
}

void Canvas::stroke(const Path& path, const Color& color, const Stroke& stroke) {
    drawWithCairo([&](cairo_t* cairo) {
        addTo(cairo, path);
        setColor(cairo, color);
        cairo_set_line_width(cairo, stroke.width);
        cairo_set_line_cap(cairo, cairoCap(stroke.cap));
        cairo_set_line_join(cairo, CAIRO_LINE_JOIN_ROUND);
        const double dashes[] = {stroke.dash, stroke.gap};
        if (stroke.dash > 0) cairo_set_dash(cairo, dashes, 2, 0);
        cairo_stroke(cairo);
    });
}

void Canvas::draw(const Bitmap& image, const Rect& rect) {
    if (image.width() == 0 || image.height() == 0 || rect.isEmpty()) return;
    const CairoSurface source = cairoSurface(image);
    drawWithCairo([&](cairo_t* cairo) {
        cairo_rectangle(cairo, rect.x, rect.y, rect.width, rect.height);
        cairo_translate(cairo, rect.x, rect.maxY());
        cairo_scale(cairo, rect.width / image.width(), -rect.height / image.height());
        cairo_set_source_surface(cairo, source.get(), 0, 0);
        cairo_pattern_set_filter(cairo_get_source(cairo), CAIRO_FILTER_GOOD);
        cairo_pattern_set_extend(cairo_get_source(cairo), CAIRO_EXTEND_PAD);
        cairo_fill(cairo);
    });
}

void Canvas::drawGlyphs(const Font& font, std::span<const PlacedGlyph> glyphs, const Color& color) {
    const Ink ink(color, state_.blend);
    const GlyphScale scale{.x = std::abs(state_.scaleX), .y = std::abs(state_.scaleY)};
    for (const auto& [glyph, position] : glyphs) {
        const auto picture = rasterise(font, glyph, scale);
        if (picture) drawPicture(*picture, toDevice(position), ink);
    }
}

void Canvas::drawPicture(const GlyphPicture& picture, Point origin, const Ink& ink) {
    // Far outside is outside enough; the numbers stay small enough for whole pixels.
    const auto pixel = [](double position) { return int(std::clamp(nearestPixel(position), -1e6, 1e6)); };
    const auto [left, top, right, bottom] = state_.clip;
    PixelPainter painter(bitmap_);
    painter.setClip({int(left), int(top), int(right - left), int(bottom - top)});
    painter.draw(picture, pixel(origin.x), bitmap_.height() - pixel(origin.y), ink);
}

/// A context for each drawing: it costs little, and an error in one leaves the others alone.
template <typename Draw>
void Canvas::drawWithCairo(Draw draw) {
    const auto [left, top, right, bottom] = state_.clip;
    if (left >= right || top >= bottom) return;
    const CairoSurface surface = cairoSurface(bitmap_);
    const CairoContext context(cairo_create(surface.get()));
    cairo_t* const cairo = context.get();
    cairo_rectangle(cairo, left, top, right - left, bottom - top);
    cairo_clip(cairo);
    const cairo_matrix_t matrix{.xx = state_.scaleX,
                                .yx = 0,
                                .xy = 0,
                                .yy = -state_.scaleY,
                                .x0 = state_.origin.x,
                                .y0 = bitmap_.height() - state_.origin.y};
    cairo_set_matrix(cairo, &matrix);
    cairo_set_antialias(cairo, state_.antialiasing ? CAIRO_ANTIALIAS_DEFAULT : CAIRO_ANTIALIAS_NONE);
    cairo_set_operator(cairo, state_.blend == Blend::replace ? CAIRO_OPERATOR_SOURCE : CAIRO_OPERATOR_OVER);
    draw(cairo);
}

} // namespace platform
