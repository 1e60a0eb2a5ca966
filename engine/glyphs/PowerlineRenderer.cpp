/*
 * Draws the separators of status lines as vector shapes that fill their cell. A code point is
 * looked up as a kind and a base edge, its cell is widened to whole device pixels, and the outline
 * is laid out from the base towards the opposite edge, so one description serves both directions.
 * The kind then decides whether the outline is filled, stroked or filled with a hole. For a row,
 * each solid shape first gets a strip one pixel wide beside its base, since the shape itself is
 * clipped to its cell.
 */
#include "engine/glyphs/PowerlineRenderer.h"

#include "platform/PixelGrid.h"

namespace cobaltine {

namespace {

using platform::Canvas;
using platform::Color;
using platform::nearestPixel;
using platform::Path;
using platform::pixelAbove;
using platform::pixelBelow;
using platform::Point;
using platform::Rect;
using enum PowerlineKind;

constexpr PowerlineBase left = PowerlineBase::left;
constexpr PowerlineBase right = PowerlineBase::right;

/// From U+E0B0 on.
constexpr PowerlineShape shapes[] = {
    {solidTriangle, left},   {thinArrow, left},      {solidTriangle, right},   {thinArrow, right},
    {solidHalfCircle, left}, {thinHalfCircle, left}, {solidHalfCircle, right}, {thinHalfCircle, right},
    {lowerTriangle, left},   {backslash, left},      {lowerTriangle, right},   {slash, right},
    {upperTriangle, left},   {slash, right},         {upperTriangle, right},   {backslash, left},
    {solidFlame, left},      {thinFlame, left},      {solidFlame, right},      {thinFlame, right},
};

using Step = Path::Step;

/// The flame in the units of its outline: its lower edge from the tip to the base, the base, and the upper
/// edge back to the tip.
constexpr Rect flameBox{.x = -200.971, .y = -496.67, .width = 2923.131, .height = 2342.33};
// Begins with the only move of the three flame pieces. The others continue from the current point,
// so each has to follow the piece that ends where it starts. This one ends at the lower left
// corner of `flameBox`.
constexpr Path::Element flameBottom[] = {
    {Step::move, {{{2157.17, 445.633}}}},
    {Step::curve, {{{1962.06, 357.672}, {1714.88, 239.342}, {1616.59, 239.101}}}},
    {Step::curve, {{{1569.17, 238.987}, {1486.07, 221.028}, {1392.25, 253.274}}}},
    {Step::curve, {{{1245.91, 303.555}, {1063.72, 418.728}, {994.192, 362.44}}}},
    {Step::curve, {{{917.992, 300.784}, {905.246, 278.838}, {805.399, 247.271}}}},
    {Step::line, {{{821.927, 233.929}}}},
    {Step::curve, {{{905.483, 166.467}, {922.354, 77.4551}, {1054.89, 54.7725}}}},
    {Step::curve, {{{1136.74, 40.7676}, {1238.29, 55.0156}, {1319.64, 78.1855}}}},
    {Step::curve, {{{1191.88, 3.97754}, {1007.37, -17.9238}, {879.504, -16.3516}}}},
    {Step::curve, {{{715.842, -14.3398}, {525.757, 162.711}, {345.399, 94.4902}}}},
    {Step::curve, {{{263.871, 63.6289}, {161.86, -26.9697}, {167.859, -138.188}}}},
    {Step::line, {{{168.824, -156.082}}}},
    {Step::curve, {{{279.217, -97.0234}, {345.249, -108.88}, {450.019, -166.715}}}},
    {Step::curve, {{{527.24, -209.336}, {617.42, -210.514}, {702.477, -230.545}}}},
    {Step::curve, {{{556.852, -255.031}, {423.041, -327.984}, {281.979, -294.123}}}},
    {Step::curve, {{{125.055, -256.453}, {-49.3613, -525.24}, {-200.971, -496.67}}}},
};
// Runs up the base edge from the end of `flameBottom` to the upper left corner of the box. It is a
// piece of its own so that the thin flame can leave it out.
constexpr Path::Element flameBase[] = {
    {Step::curve, {{{-196.96, -279.114}, {-194.395, 1058.37}, {-194.519, 1348.09}}}},
    {Step::curve, {{{-194.58, 1490.43}, {-204.668, 1676.29}, {-201.389, 1845.66}}}},
};
// Ends on the very point where `flameBottom` begins, so the two can be joined there in either
// order without a gap. Its furthest point, at x = 2722.16, is what gives `flameBox` its width.
constexpr Path::Element flameTop[] = {
    {Step::curve, {{{-144.492, 1843.4}, {-150.387, 1833.88}, {-99.2002, 1775.53}}}},
    {Step::curve, {{{10.9062, 1660.2}, {148.43, 1731.66}, {260.156, 1801.83}}}},
    {Step::curve, {{{367.912, 1869.49}, {476.387, 1879.91}, {579.878, 1828.5}}}},
    {Step::curve, {{{449.878, 1832.89}, {410.693, 1760.81}, {323.836, 1658.59}}}},
    {Step::curve, {{{297.757, 1627.91}, {198.798, 1596.31}, {145.898, 1557.81}}}},
    {Step::curve, {{{118.434, 1537.83}, {98.5342, 1508.98}, {122.329, 1477.18}}}},
    {Step::curve, {{{225.405, 1339.43}, {472.99, 1536.32}, {547.34, 1588.14}}}},
    {Step::curve, {{{688.859, 1686.77}, {792.757, 1714.67}, {944.408, 1646.55}}}},
    {Step::curve, {{{1089.46, 1581.41}, {1195.5, 1618.08}, {1312.36, 1685.85}}}},
    {Step::curve, {{{1205.44, 1586.31}, {1098.31, 1565.83}, {951.386, 1512.45}}}},
    {Step::curve, {{{870.913, 1483.21}, {825.922, 1436.71}, {816.5, 1386.12}}}},
    {Step::curve, {{{802.2, 1309.32}, {870.771, 1236.25}, {988.992, 1214.43}}}},
    {Step::curve, {{{1193.33, 1176.71}, {1353.72, 1342.82}, {1529.92, 1396.21}}}},
    {Step::curve, {{{1749.13, 1462.64}, {1961.54, 1426.49}, {2166.16, 1319.97}}}},
    {Step::curve, {{{2362.82, 1217.6}, {2533.46, 1146.58}, {2722.16, 1245.58}}}},
    {Step::curve, {{{2419.64, 979.899}, {2025.04, 1300.62}, {1690.26, 1076.74}}}},
    {Step::curve, {{{1589.48, 1009.34}, {1525.91, 960.363}, {1407, 929.312}}}},
    {Step::line, {{{1423.18, 915.136}}}},
    {Step::curve, {{{1494.92, 852.272}, {1625.93, 848.675}, {1704.8, 832.277}}}},
    {Step::curve, {{{1757.12, 821.396}, {1813.92, 824.847}, {1861.32, 833.605}}}},
    {Step::curve, {{{1765.17, 788.387}, {1679.65, 755.136}, {1564.7, 748.968}}}},
    {Step::curve, {{{1401.42, 740.213}, {1281.46, 759.489}, {1151.41, 619.893}}}},
    {Step::line, {{{1128.74, 595.568}}}},
    {Step::line, {{{1161.56, 600.862}}}},
    {Step::curve, {{{1224.16, 610.959}, {1343.92, 511.806}, {1460.6, 444.534}}}},
    {Step::curve, {{{1534.25, 402.074}, {1609.84, 390.877}, {1649.74, 379.385}}}},
    {Step::curve, {{{1727.55, 356.962}, {1966.83, 400.936}, {2157.17, 445.633}}}},
};

// `hollow` needs an outline of two nested contours and the even-odd rule; the other two work on a
// single contour.
enum class Style : std::uint8_t { filled, stroked, hollow };

Style styleOf(PowerlineKind kind) {
    switch (kind) {
    case solidTriangle:
    case solidHalfCircle:
    case lowerTriangle:
    case upperTriangle:
    case solidFlame: return Style::filled;
    case thinArrow:
    case thinHalfCircle:
    case backslash:
    case slash:
    case thinFlame: return Style::stroked;
    case invertedTriangle: return Style::hollow;
    }
    // Reached only by a value that is no enumerator; without it such a value would run off the end
    // of the function.
    return Style::filled;
}

// Rounds the edges outwards rather than the size, so the result covers the whole cell. With 2
// pixels in a point, an extent from 10.3 to 15.3 is 20.6 to 30.6 in pixels, becomes 20 to 31, and
// returns as 10 to 15.5. The scales are divisors and must not be zero.
Rect onWholePixels(const PowerlineCell& cell) {
    const auto& [rect, scaleX, scaleY] = cell;
    const double x = pixelBelow(scaleX * rect.x) / scaleX;
    const double y = pixelBelow(scaleY * rect.y) / scaleY;
    return {.x = x,
            .y = y,
            .width = pixelAbove(scaleX * rect.maxX()) / scaleX - x,
            .height = pixelAbove(scaleY * rect.maxY()) / scaleY - y};
}

/// `base` is the edge on which the shape stands, `across` the way to the other one.
struct Frame {
    double base;
    // Negative for a right base. Code that needs a true left edge or width has to take the minimum
    // or the absolute value.
    double across;
    // y grows upwards, so `bottom` is the smaller value.
    double bottom;
    double middle;
    double top;
    double pixel; ///< the height of one, in points

    double apex() const { return base + across; }
    double height() const { return top - bottom; }
};

// Mirrors a shape by its signs alone: a box from 10 to 18 gives base 10 and across 8 on the left,
// base 18 and across -8 on the right. The middle is rounded to a whole pixel too, because a box
// with an odd number of pixels would otherwise put the apex halfway through one.
Frame frameOf(const PowerlineCell& cell, PowerlineBase side) {
    const Rect box = onWholePixels(cell);
    const bool fromLeft = side == PowerlineBase::left;
    return {.base = fromLeft ? box.x : box.maxX(),
            .across = fromLeft ? box.width : -box.width,
            .bottom = box.y,
            .middle = nearestPixel((box.y + box.maxY()) * cell.scaleY / 2) / cell.scaleY,
            .top = box.maxY(),
            .pixel = 1 / cell.scaleY};
}

// Needs at least one point. It starts a new contour and leaves it open, so callers close it for a
// solid shape, and it can follow another contour in the same path.
void addLines(Path& path, std::initializer_list<Point> points) {
    path.moveTo(*points.begin());
    for (const Point& point : std::span(points).subspan(1)) path.lineTo(point);
}

/// Reaches a pixel beyond the cell at the top and the bottom, so that the clipped flame touches both edges.
void addFlame(Path& path, const Frame& frame, std::span<const Path::Element> elements) {
    // Turns outline units into fractions of `flameBox` and those into points; a negative `across`
    // mirrors the flame. For a cell from 0 to 20 with pixels of 0.5, the fractions 0 and 1 of the
    // height land on -0.5 and 20.5.
    const auto place = [&](Point point) {
        const double x = (point.x - flameBox.x) / flameBox.width;
        const double y = (point.y - flameBox.y) / flameBox.height;
        return Point{frame.base + frame.across * x,
                     frame.bottom - frame.pixel + (frame.height() + 2 * frame.pixel) * y};
    };
    for (const auto& [step, points] : elements) {
        switch (step) {
        case Step::move: path.moveTo(place(points[0])); break;
        case Step::line: path.lineTo(place(points[0])); break;
        case Step::curve: path.curveTo(place(points[0]), place(points[1]), place(points[2])); break;
        case Step::close: path.close(); break;
        }
    }
}

Path outlineOf(PowerlineKind kind, const Frame& frame) {
    const auto& [base, across, bottom, middle, top, pixel] = frame;
    const double apex = frame.apex();
    Path path;
    switch (kind) {
    case solidTriangle:
        addLines(path, {{base, bottom}, {apex, middle}, {base, top}});
        path.close();
        break;
    case thinArrow: addLines(path, {{base, bottom}, {apex, middle}, {base, top}}); break;
    case solidHalfCircle: {
        // A cubic curve covers three quarters of the way to its control points, so four thirds
        // bring its middle exactly to the opposite edge: for a width of 9 the control points lie
        // at 12 and the curve reaches 9.
        const double reach = base + across * 4 / 3;
        path.moveTo({base, bottom});
        path.curveTo({reach, bottom}, {reach, top}, {base, top});
        path.close();
        break;
    }
    case thinHalfCircle: {
        const double start = base - across / 4; // its ends lie outside the cell
        path.moveTo({start, bottom - frame.height() / 3});
        // The control point pulls the curve halfway from its ends: for a width of 8 they lie at
        // -2, the control point at 14, and the bulge reaches 6. That leaves a quarter of the cell
        // for the thickness of the line.
        path.quadTo({base + across * 7 / 4, bottom + frame.height() / 2},
                    {start, bottom + frame.height() * 4 / 3});
        break;
    }
    case lowerTriangle:
        addLines(path, {{base, bottom}, {apex, bottom}, {base, top}});
        path.close();
        break;
    case upperTriangle:
        addLines(path, {{base, top}, {apex, top}, {base, bottom}});
        path.close();
        break;
    // Minimum and maximum undo the sign of `across`, so the slant depends on the kind alone and
    // not on the base.
    case backslash: addLines(path, {{std::min(base, apex), top}, {std::max(base, apex), bottom}}); break;
    case slash: addLines(path, {{std::min(base, apex), bottom}, {std::max(base, apex), top}}); break;
    case solidFlame:
        // Order matters: only the first piece moves, and each next one starts where the last
        // ended, which makes a single closed contour.
        addFlame(path, frame, flameBottom);
        addFlame(path, frame, flameBase);
        addFlame(path, frame, flameTop);
        path.close();
        break;
    case thinFlame: {
        // Starts at the upper end of the base, goes over the top edge to the tip and back along
        // the lower edge. The base is skipped and the path stays open, so no line is stroked along
        // the cell's edge.
        const Path::Element start{Step::move, {flameBase[1].points[2]}};
        addFlame(path, frame, {&start, 1});
        addFlame(path, frame, flameTop);
        // Without its move, which would begin a new contour and break the line at the tip.
        addFlame(path, frame, std::span(flameBottom).subspan(1));
        break;
    }
    case invertedTriangle:
        // The full cell comes first and the triangle lies within it as a second contour; the
        // even-odd fill in `draw` turns the overlap into the hole.
        path.addRect(
            {.x = std::min(base, apex), .y = bottom, .width = std::abs(across), .height = frame.height()});
        addLines(path, {{base, bottom}, {apex, middle}, {base, top}});
        path.close();
        break;
    }
    return path;
}

} // namespace

// The table covers U+E0B0 to U+E0C3, and U+E0C4 to U+E0D5 yield nothing. U+E0B2, for example, has
// index 2, a solid triangle on the right edge. The lower bound is tested first because the
// subtraction is unsigned and would wrap.
std::optional<PowerlineShape> PowerlineRenderer::classify(char32_t codePoint) {
    if (codePoint >= 0xE0B0 && codePoint < 0xE0B0 + std::size(shapes)) return shapes[codePoint - 0xE0B0];
    if (codePoint == 0xE0D6) return PowerlineShape{invertedTriangle, right};
    if (codePoint == 0xE0D7) return PowerlineShape{invertedTriangle, left};
    return std::nullopt;
}

std::optional<Path> PowerlineRenderer::path(char32_t codePoint, const PowerlineCell& cell) {
    const auto shape = classify(codePoint);
    // Written as a negation so that a scale that is not a number is refused as well. It has to
    // come before `frameOf`, which divides by both scales.
    if (!shape || !(cell.scaleX > 0 && cell.scaleY > 0)) return std::nullopt;
    return outlineOf(shape->kind, frameOf(cell, shape->base));
}

void PowerlineRenderer::draw(char32_t codePoint, Canvas& canvas, const Color& color,
                             const PowerlineCell& cell, double lineWidth) {
    const auto shape = classify(codePoint);
    const auto outline = path(codePoint, cell);
    if (!shape || !outline) return;
    // The saved state keeps the clip and the antialiasing of one shape from reaching the next; the
    // row's loop relies on antialiasing being off again for its strips.
    canvas.save();
    canvas.setAntialiasing(true);
    // The same widened cell that the outline was laid out in. It cuts off the flame's extra
    // pixels, the ends of the thin half circle and whatever a stroke's thickness adds outside.
    canvas.clip(onWholePixels(cell));
    switch (styleOf(shape->kind)) {
    case Style::filled: canvas.fill(*outline, color); break;
    case Style::stroked: canvas.stroke(*outline, color, {.width = lineWidth}); break;
    case Style::hollow: canvas.fill(*outline, color, platform::FillRule::evenOdd); break;
    }
    canvas.restore();
}

std::optional<Rect> PowerlineRenderer::joinRect(char32_t codePoint, const Rect& cell, double width) {
    const auto shape = classify(codePoint);
    if (!shape || styleOf(shape->kind) != Style::filled) return std::nullopt;
    const double x = shape->base == PowerlineBase::left ? cell.x - width : cell.maxX();
    return Rect{.x = x, .y = cell.y, .width = width, .height = cell.height};
}

void drawPowerlineGlyphs(std::span<const PowerlineRenderItem> items, RenderLineMode renderMode,
                         Canvas& canvas, const CustomGlyphMetrics& metrics, Point origin) {
    const bool wide = renderMode != RenderLineMode::single;
    const bool high = renderMode == RenderLineMode::doubledTop || renderMode == RenderLineMode::doubledDown;
    const double scaleX = metrics.scale * (wide ? 2 : 1);
    const double scaleY = metrics.scale * (high ? 2 : 1);
    // The doubling cancels out, so the width in points is the same in every mode: a thickness of 2
    // at scale 2 gives 2 / 2 = 1, and 4 / 4 = 1 in a line of double height, where that point spans
    // twice the pixels.
    const double lineWidth = metrics.baseThickness() * (high ? 2 : 1) / scaleY;
    const auto [width, height] = metrics.cellSize;
    const Point row = metrics.onPixel(origin);
    canvas.save();
    canvas.setAntialiasing(false);
    for (const auto& [column, columnWidth, codePoint, color] : items) {
        const PowerlineCell cell{.rect = {.x = row.x + width * double(column),
                                          .y = row.y,
                                          .width = width * double(columnWidth),
                                          .height = height},
                                 .scaleX = scaleX,
                                 .scaleY = scaleY};
        // One device pixel wide, measured from the widened cell so that it meets the shape's base
        // without a gap. It has to be filled here, since the clip in `draw` would cut it away.
        // Characters without a shape get neither strip nor outline.
        const auto seam = PowerlineRenderer::joinRect(codePoint, onWholePixels(cell), 1 / scaleX);
        if (seam) canvas.fill(*seam, color);
        PowerlineRenderer::draw(codePoint, canvas, color, cell, lineWidth);
    }
    canvas.restore();
}

} // namespace cobaltine
