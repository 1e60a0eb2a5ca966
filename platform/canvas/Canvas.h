#pragma once

#include "platform/Color.h"
#include "platform/Geometry.h"
#include "platform/canvas/Bitmap.h"
#include "platform/canvas/Path.h"
#include "platform/canvas/PixelBlend.h"
#include "platform/text/Font.h"

#include <span>
#include <vector>

namespace platform {

struct GlyphPicture;

enum class FillRule { winding, evenOdd };

enum class LineCap { butt, square, round };

/// How a path is stroked. Joins are round. Without a dash the line is solid.
struct Stroke {
    double width = 1;
    LineCap cap = LineCap::butt;
    double dash = 0;
    double gap = 0;
};

/// A glyph with its origin on the baseline.
struct PlacedGlyph {
    GlyphId glyph = 0;
    Point position;
};

/// Draws into a bitmap, in points: the origin is the bottom left corner and y grows upwards. Device pixels
/// are counted the same way.
class Canvas {
  public:
    /// `scale` is the number of device pixels in a point.
    explicit Canvas(Bitmap& bitmap, double scale = 1);

    /// Transformation, clip, anti-aliasing and blending are kept and brought back together.
    void save();
    void restore();

    void translate(double x, double y);
    void scale(double x, double y);
    Point toDevice(Point point) const;
    Point fromDevice(Point pixel) const;

    /// Narrows the clip to the rectangle, its edges taken to the nearest device pixels.
    void clip(const Rect& rect);
    void setAntialiasing(bool on);
    void setBlend(Blend blend);

    void clear(const Rect& rect);
    void fill(const Rect& rect, const Color& color);
    void fill(const Path& path, const Color& color, FillRule rule = FillRule::winding);
    void stroke(const Path& path, const Color& color, const Stroke& stroke);
    void draw(const Bitmap& image, const Rect& rect);
    /// Each glyph upright, at the size that the scale gives it and at the nearest device pixel.
    void drawGlyphs(const Font& font, std::span<const PlacedGlyph> glyphs, const Color& color);

  private:
    /// Device pixels, rows counted from the top as in the bitmap.
    struct Edges {
        double left;
        double top;
        double right;
        double bottom;
    };

    struct State {
        double scaleX;
        double scaleY;
        Point origin; // in device pixels
        Edges clip;   // whole pixels
        bool antialiasing = true;
        Blend blend = Blend::over;
    };

    Edges clippedEdges(const Rect& rect, double (*round)(double)) const;
    void fillRect(const Rect& rect, const Ink& ink);
    void drawPicture(const GlyphPicture& picture, Point origin, const Ink& ink);
    template <typename Draw>
    void drawWithCairo(Draw draw);

    Bitmap& bitmap_;
    State state_;
    std::vector<State> saved_;
};

} // namespace platform
