/*
 * Draws the characters U+2500 to U+257F as shapes that meet those of neighbouring cells.
 * `drawBoxDrawings` rounds the cell size and row origin to device pixels, and
 * `drawBoxDrawingGlyph` picks a rule for each item: dashes, an arc, diagonals, or the four arms of
 * a solid line from a table. A `CellPainter` made for that one cell works out where light, heavy
 * and double lines lie, and the rules share these bands. Straight parts go through `fill` in whole
 * pixels; arcs and diagonals add anti-aliased shapes of their own.
 */
#include "engine/glyphs/BoxDrawing.h"

#include <array>
#include <cmath>

namespace cobaltine {

namespace {

using platform::Canvas;
using platform::Color;
using platform::nearestPixel;
using platform::Path;
using platform::Point;

enum class Weight : std::uint8_t { none, light, heavy, doubled };

/// The lines from a cell's middle to its edges.
struct Arms {
    // The table rows and the unpacking in `CellPainter::draw` rely on this order: up, right, down,
    // left.
    Weight up;
    Weight right;
    Weight down;
    Weight left;
};

constexpr Weight o = Weight::none;
constexpr Weight L = Weight::light;
constexpr Weight H = Weight::heavy;
constexpr Weight D = Weight::doubled;

/// From U+2500 on; dashes, arcs and diagonals are drawn by other rules.
constexpr Arms solidLines[] = {
    {o, L, o, L}, // ─
    {o, H, o, H}, // ━
    {L, o, L, o}, // │
    {H, o, H, o}, // ┃
    {o, o, o, o}, // ┄
    {o, o, o, o}, // ┅
    {o, o, o, o}, // ┆
    {o, o, o, o}, // ┇
    {o, o, o, o}, // ┈
    {o, o, o, o}, // ┉
    {o, o, o, o}, // ┊
    {o, o, o, o}, // ┋
    {o, L, L, o}, // ┌
    {o, H, L, o}, // ┍
    {o, L, H, o}, // ┎
    {o, H, H, o}, // ┏
    {o, o, L, L}, // ┐
    {o, o, L, H}, // ┑
    {o, o, H, L}, // ┒
    {o, o, H, H}, // ┓
    {L, L, o, o}, // └
    {L, H, o, o}, // ┕
    {H, L, o, o}, // ┖
    {H, H, o, o}, // ┗
    {L, o, o, L}, // ┘
    {L, o, o, H}, // ┙
    {H, o, o, L}, // ┚
    {H, o, o, H}, // ┛
    {L, L, L, o}, // ├
    {L, H, L, o}, // ┝
    {H, L, L, o}, // ┞
    {L, L, H, o}, // ┟
    {H, L, H, o}, // ┠
    {H, H, L, o}, // ┡
    {L, H, H, o}, // ┢
    {H, H, H, o}, // ┣
    {L, o, L, L}, // ┤
    {L, o, L, H}, // ┥
    {H, o, L, L}, // ┦
    {L, o, H, L}, // ┧
    {H, o, H, L}, // ┨
    {H, o, L, H}, // ┩
    {L, o, H, H}, // ┪
    {H, o, H, H}, // ┫
    {o, L, L, L}, // ┬
    {o, L, L, H}, // ┭
    {o, H, L, L}, // ┮
    {o, H, L, H}, // ┯
    {o, L, H, L}, // ┰
    {o, L, H, H}, // ┱
    {o, H, H, L}, // ┲
    {o, H, H, H}, // ┳
    {L, L, o, L}, // ┴
    {L, L, o, H}, // ┵
    {L, H, o, L}, // ┶
    {L, H, o, H}, // ┷
    {H, L, o, L}, // ┸
    {H, L, o, H}, // ┹
    {H, H, o, L}, // ┺
    {H, H, o, H}, // ┻
    {L, L, L, L}, // ┼
    {L, L, L, H}, // ┽
    {L, H, L, L}, // ┾
    {L, H, L, H}, // ┿
    {H, L, L, L}, // ╀
    {L, L, H, L}, // ╁
    {H, L, H, L}, // ╂
    {H, L, L, H}, // ╃
    {H, H, L, L}, // ╄
    {L, L, H, H}, // ╅
    {L, H, H, L}, // ╆
    {H, H, L, H}, // ╇
    {L, H, H, H}, // ╈
    {H, L, H, H}, // ╉
    {H, H, H, L}, // ╊
    {H, H, H, H}, // ╋
    {o, o, o, o}, // ╌
    {o, o, o, o}, // ╍
    {o, o, o, o}, // ╎
    {o, o, o, o}, // ╏
    {o, D, o, D}, // ═
    {D, o, D, o}, // ║
    {o, D, L, o}, // ╒
    {o, L, D, o}, // ╓
    {o, D, D, o}, // ╔
    {o, o, L, D}, // ╕
    {o, o, D, L}, // ╖
    {o, o, D, D}, // ╗
    {L, D, o, o}, // ╘
    {D, L, o, o}, // ╙
    {D, D, o, o}, // ╚
    {L, o, o, D}, // ╛
    {D, o, o, L}, // ╜
    {D, o, o, D}, // ╝
    {L, D, L, o}, // ╞
    {D, L, D, o}, // ╟
    {D, D, D, o}, // ╠
    {L, o, L, D}, // ╡
    {D, o, D, L}, // ╢
    {D, o, D, D}, // ╣
    {o, D, L, D}, // ╤
    {o, L, D, L}, // ╥
    {o, D, D, D}, // ╦
    {L, D, o, D}, // ╧
    {D, L, o, L}, // ╨
    {D, D, o, D}, // ╩
    {L, D, L, D}, // ╪
    {D, L, D, L}, // ╫
    {D, D, D, D}, // ╬
    {o, o, o, o}, // ╭
    {o, o, o, o}, // ╮
    {o, o, o, o}, // ╯
    {o, o, o, o}, // ╰
    {o, o, o, o}, // ╱
    {o, o, o, o}, // ╲
    {o, o, o, o}, // ╳
    {o, o, o, L}, // ╴
    {L, o, o, o}, // ╵
    {o, L, o, o}, // ╶
    {o, o, L, o}, // ╷
    {o, o, o, H}, // ╸
    {H, o, o, o}, // ╹
    {o, H, o, o}, // ╺
    {o, o, H, o}, // ╻
    {o, H, o, L}, // ╼
    {L, o, H, o}, // ╽
    {o, L, o, H}, // ╾
    {H, o, L, o}, // ╿
};

enum class Direction : std::uint8_t { horizontal, vertical };

// Splits a cell into `count` dashes and as many gaps, so that the pattern goes on evenly in the
// next cell.
struct Dashes {
    char32_t codePoint;
    Direction direction;
    int count;
    int thickness; ///< in light lines
    int widestGap; ///< in light lines; 0 stands for one light line, but 4 pixels at least
};

constexpr Dashes dashedLines[] = {
    {U'┄', Direction::horizontal, 3, 1, 0}, {U'┅', Direction::horizontal, 3, 2, 0},
    {U'┆', Direction::vertical, 3, 1, 0},   {U'┇', Direction::vertical, 3, 2, 0},
    {U'┈', Direction::horizontal, 4, 1, 0}, {U'┉', Direction::horizontal, 4, 2, 0},
    {U'┊', Direction::vertical, 4, 1, 0},   {U'┋', Direction::vertical, 4, 2, 0},
    {U'╌', Direction::horizontal, 2, 1, 1}, {U'╍', Direction::horizontal, 2, 2, 2},
    {U'╎', Direction::vertical, 2, 1, 2},   {U'╏', Direction::vertical, 2, 2, 2},
};

/// Device pixels from `start` up to, but not including, `end`.
struct Band {
    int start;
    int end;
};

// An odd pixel left over goes to the far side: 2 in 11 gives 4 to 6, with 4 pixels before and 5
// after. A thickness above the length gives the whole length.
Band centered(int length, int thickness) {
    const int start = std::max(0, length - thickness) / 2;
    return {start, std::min(start + thickness, length)};
}

/// Where lines of each weight lie across a cell. A double line is a light one's gap between two strokes.
struct Lines {
    // For a length of 10 and a thickness of 2, light is 4 to 6, heavy 3 to 7, and the double
    // strokes are 2 to 4 and 6 to 8. In a very small cell the outer strokes shrink, down to
    // nothing.
    Lines(int length, int thickness)
        : light(centered(length, thickness)),
          heavy(centered(length, 2 * thickness)),
          first{std::max(0, light.start - thickness), light.start},
          second{light.end, std::min(light.end + thickness, length)} {}

    // Has to stay declared before `first` and `second`, which are initialised from it.
    Band light;
    Band heavy;
    Band first;
    Band second;
};

/// How far the two arms along one axis reach into the middle, where they meet the lines across.
struct Junction {
    // May lie beyond `secondStart`, in which case the two arms overlap in the middle. With a light
    // line across at 4 to 6, the first arm ends at 6 and the second starts at 4.
    int firstEnd;    ///< of the arm from the left or top edge
    int secondStart; ///< of the arm to the right or bottom edge
};

// `across` holds the bands of the lines at right angles to the arms, and the two weights are those
// of the lines on either side. The cases go from the strongest line across to the weakest, so
// their order matters.
Junction junction(const Lines& across, Weight firstAcross, Weight secondAcross, bool armsDiffer) {
    const auto either = [&](Weight weight) { return firstAcross == weight || secondAcross == weight; };
    // Both arms run through the full breadth of the heavy line, which fills the corner of ┏ out to
    // its outer edge.
    if (either(Weight::heavy)) return {across.heavy.end, across.heavy.start};
    const bool throughLine = firstAcross == secondAcross && firstAcross != Weight::none;
    // The line across goes straight through and closes the middle itself, so each arm stops at the
    // near side of the light band. In ╤ the lower arm thus begins at the lower stroke and leaves
    // the gap open; in ╀ the heavy upper arm doesn't stick out below the light line.
    if (throughLine && armsDiffer) return {across.light.start, across.light.end};
    // Arms reach the far stroke of the double line: in ╪ the vertical line crosses both strokes,
    // and in ╒ the lower arm starts at the top of the upper one.
    if (either(Weight::doubled)) return {across.second.end, across.first.start};
    // With a light line or none across, arms cover the light band in the middle. So the halves of
    // ─ join up, and ┌ has a full corner.
    return {across.light.end, across.light.start};
}

/// One cell in whole device pixels: columns counted from the left, rows from the top.
class CellPainter {
  public:
    CellPainter(Canvas& canvas, const Color& color, const BoxDrawingCell& cell)
        : canvas_(canvas),
          color_(color),
          cell_(cell),
          width_(pixels(cell.size.width)),
          height_(pixels(cell.size.height)),
          thickness_(std::max(cell.baseThickness, pixels(1))),
          columns_(width_, thickness_),
          rows_(height_, thickness_) {}

    void draw(const Arms& arms);
    void draw(const Dashes& dashes);
    void drawArc(char32_t codePoint);
    void drawRising();
    void drawFalling();

  private:
    // At least 1, since the diagonals divide by the width and the height.
    int pixels(double points) const { return int(std::max(1.0, nearestPixel(points * cell_.scale))); }
    void fill(Band columns, Band rows);
    void strokeDiagonal(Point from, Point to);

    Canvas& canvas_;
    const Color& color_;
    // The fields below are initialised in the order of their declaration: `pixels` reads `cell_`,
    // and the two `Lines` need the width, height and thickness.
    const BoxDrawingCell& cell_;
    int width_;
    int height_;
    int thickness_; ///< of a light line
    Lines columns_; ///< of vertical lines
    Lines rows_;    ///< of horizontal lines
};

// Cuts the bands to the cell and turns rows from the top into points from the bottom. In a cell of
// 20 points at scale 2, rows 18 to 22 become a strip that begins 9 points above the origin and is
// 2 high. Bands that are empty after the cut draw nothing.
void CellPainter::fill(Band columns, Band rows) {
    const auto [left, right] = Band{std::max(0, columns.start), std::min(columns.end, width_)};
    const auto [top, bottom] = Band{std::max(0, rows.start), std::min(rows.end, height_)};
    if (left >= right || top >= bottom) return;
    canvas_.fill({.x = cell_.origin.x + left / cell_.scale,
                  .y = cell_.origin.y + cell_.size.height - bottom / cell_.scale,
                  .width = (right - left) / cell_.scale,
                  .height = (bottom - top) / cell_.scale},
                 color_);
}

/// Calls `stroke(band, end)` for each stroke of an arm. A double arm's stroke ends at the `corner` where it
/// turns into a double arm on its own side, and otherwise with the junction.
template <typename Stroke>
void forStrokes(Weight arm, const Lines& lines, Weight firstSide, Weight secondSide, int end, int corner,
                Stroke stroke) {
    switch (arm) {
    case Weight::none: break;
    case Weight::light: stroke(lines.light, end); break;
    case Weight::heavy: stroke(lines.heavy, end); break;
    case Weight::doubled:
        // `firstSide` is the arm on the side of the first stroke, left or up, and `secondSide` the
        // one by the second. Stopping at the corner keeps the middle of ╬ open.
        stroke(lines.first, firstSide == Weight::doubled ? corner : end);
        stroke(lines.second, secondSide == Weight::doubled ? corner : end);
        break;
    }
}

void CellPainter::draw(const Arms& arms) {
    const auto [up, right, down, left] = arms;
    // Up and down arms end at horizontal lines, so they are measured against the rows and the
    // weights to the left and right; the other axis is the reverse.
    const Junction vertical = junction(rows_, left, right, up != down);
    const Junction horizontal = junction(columns_, up, down, left != right);
    forStrokes(up, columns_, left, right, vertical.firstEnd, rows_.light.start,
               [&](Band columns, int end) { fill(columns, {0, end}); });
    forStrokes(right, rows_, up, down, horizontal.secondStart, columns_.light.end,
               [&](Band rows, int start) { fill({start, width_}, rows); });
    // Take ╔ in 10 by 20 pixels with a thickness of 2. The left stroke, columns 2 to 4, has no
    // double arm beside it and starts at row 7, the top of the upper stroke. The right one,
    // columns 6 to 8, turns into the right arm and starts at row 11, the top of the lower stroke.
    forStrokes(down, columns_, left, right, vertical.secondStart, rows_.light.end,
               [&](Band columns, int start) { fill(columns, {start, height_}); });
    forStrokes(left, rows_, up, down, horizontal.firstEnd, columns_.light.start,
               [&](Band rows, int end) { fill({0, end}, rows); });
}

void CellPainter::draw(const Dashes& dashes) {
    const bool horizontal = dashes.direction == Direction::horizontal;
    const int length = horizontal ? width_ : height_;
    const int breadth = horizontal ? height_ : width_;
    const auto fillAlong = [&](Band along, int thickness) {
        // Negative when the line is thicker than the cell is broad; `fill` cuts off what lies
        // outside.
        const int start = (breadth - thickness) / 2;
        const Band across{start, start + thickness};
        if (horizontal)
            fill(along, across);
        else
            fill(across, along);
    };
    const int count = dashes.count;
    // Too short for a pixel of ink and one of gap per dash, as with three dashes in fewer than 6
    // pixels, so the line is drawn solid.
    if (length < 2 * count) return fillAlong({0, length}, std::max(cell_.baseThickness, 1));

    const int widestGap = dashes.widestGap == 0 ? std::max(thickness_, 4) : dashes.widestGap * thickness_;
    // The gaps take up at most half of the length.
    const int gap = std::min(length / (2 * count), widestGap);
    const int inked = length - count * gap;
    // Horizontal lines begin with half a gap and end with the rest of it, while vertical ones
    // begin with ink at the top and have a whole gap at the bottom.
    int position = horizontal ? gap / 2 : 0;
    for (int dash = 0; dash < count; ++dash) {
        // The first dashes take the pixels that don't divide evenly. For ┄ in 20 pixels with a
        // thickness of 1, the gap is 3 and the ink 11, which gives dashes at 1 to 5, 8 to 12 and
        // 15 to 18.
        const int end = position + inked / count + (dash < inked % count ? 1 : 0);
        fillAlong({position, end}, dashes.thickness * thickness_);
        position = end + gap;
    }
}

void CellPainter::drawArc(char32_t codePoint) {
    const bool toRight = codePoint == U'╭' || codePoint == U'╰';
    const bool toBottom = codePoint == U'╭' || codePoint == U'╮';
    const double half = thickness_ / 2.0;
    const double shorter = std::min(width_, height_);
    // The second bound keeps the outer edge of the ring, `radius + half` from its centre, within
    // half the shorter side. At 10 by 20 pixels and a thickness of 2, the radius is 3.
    const double radius = std::min(0.3 * shorter, std::max(0.0, 0.5 * shorter - half));
    // In that example the middle is (5, 10), and ╭ has its centre at (8, 13). The ring's left side
    // then covers columns 4 to 6, just where the straight part below it lies.
    const Point middle{columns_.light.start + half, rows_.light.start + half};
    const Point center{middle.x + (toRight ? radius : -radius), middle.y + (toBottom ? radius : -radius)};

    // Rounded towards the curve, so that no gap opens between the straight part and the ring when
    // the centre falls inside a pixel.
    fill(columns_.light,
         toBottom ? Band{int(std::floor(center.y)), height_} : Band{0, int(std::ceil(center.y))});
    fill(toRight ? Band{int(std::floor(center.x)), width_} : Band{0, int(std::ceil(center.x))}, rows_.light);

    canvas_.save();
    // From here on, units are device pixels from the cell's top left corner with y downwards, like
    // the bands. `restore` undoes this together with the clip and the anti-aliasing.
    canvas_.translate(cell_.origin.x, cell_.origin.y + cell_.size.height);
    canvas_.scale(1 / cell_.scale, -1 / cell_.scale);
    canvas_.setAntialiasing(true);
    // Leaves only the quarter of the ring that faces away from the open sides; for ╭ that is above
    // and to the left of the centre.
    canvas_.clip({.x = toRight ? 0 : center.x,
                  .y = toBottom ? 0 : center.y,
                  .width = toRight ? center.x : width_ - center.x,
                  .height = toBottom ? center.y : height_ - center.y});
    Path ring;
    ring.addCircle(center, radius + half);
    // The even-odd rule makes the inner circle a hole. With a radius of no more than half the
    // thickness there is no room for one, and the disc stays full.
    if (radius > half) ring.addCircle(center, radius - half);
    canvas_.fill(ring, color_, platform::FillRule::evenOdd);
    canvas_.restore();
}

/// From the bottom left to the top right corner.
void CellPainter::drawRising() {
    strokeDiagonal({0, 0}, {double(width_), double(height_)});
}

void CellPainter::drawFalling() {
    strokeDiagonal({0, double(height_)}, {double(width_), 0});
}

/// In pixels from the bottom left corner. Both ends run on by half a step into the neighbouring cells.
void CellPainter::strokeDiagonal(Point from, Point to) {
    // The steps keep the slope of the diagonal, so the longer line has the same direction: 10 by
    // 20 pixels give 0.25 across and 0.5 up. The sign of `stepY` follows the stroke, downwards for
    // ╲.
    const double stepX = std::min(1.0, double(width_) / height_) / 2;
    const double stepY = std::copysign(std::min(1.0, double(height_) / width_) / 2, to.y - from.y);
    const auto place = [&](double x, double y) {
        return Point{cell_.origin.x + x / cell_.scale, cell_.origin.y + y / cell_.scale};
    };
    Path line;
    line.moveTo(place(from.x - stepX, from.y - stepY));
    line.lineTo(place(to.x + stepX, to.y + stepY));
    const int width = thickness_ > 1 ? thickness_ + 1 : 1;
    canvas_.setAntialiasing(true);
    canvas_.stroke(line, color_, {.width = width / cell_.scale});
    // Goes back to the setting that `drawBoxDrawings` makes for its whole row, which straight
    // lines of later items count on.
    canvas_.setAntialiasing(false);
}

} // namespace

void drawBoxDrawingGlyph(char32_t codePoint, Canvas& canvas, const Color& color, const BoxDrawingCell& cell) {
    if (codePoint < 0x2500 || codePoint > 0x257F) return;
    CellPainter painter(canvas, color, cell);
    // Dashes, like arcs and diagonals, have only empty arms in `solidLines`, so they must be
    // caught before the default case, which would draw nothing for them.
    for (const Dashes& line : dashedLines) {
        if (line.codePoint == codePoint) return painter.draw(line);
    }
    switch (codePoint) {
    case U'╭':
    case U'╮':
    case U'╯':
    case U'╰': return painter.drawArc(codePoint);
    case U'╱': return painter.drawRising();
    case U'╲': return painter.drawFalling();
    case U'╳': painter.drawRising(); return painter.drawFalling();
    default: return painter.draw(solidLines[codePoint - 0x2500]);
    }
}

void drawBoxDrawings(std::span<const BoxDrawingRenderItem> items, Canvas& canvas,
                     const CustomGlyphMetrics& metrics, Point origin) {
    if (items.empty()) return;
    const double scale = metrics.scale;
    // A rounded width puts each column on a whole pixel: 8.3 points at scale 2 are 17 pixels or
    // 8.5 points, and column 3 begins 51 pixels from the row's start. Unrounded, neighbouring
    // cells could leave a gap or overlap.
    const double width = std::max(1.0, nearestPixel(scale * metrics.cellSize.width)) / scale;
    const double height = std::max(1.0, nearestPixel(scale * metrics.cellSize.height)) / scale;
    const Point row = metrics.onPixel(origin);
    canvas.save();
    canvas.setAntialiasing(false);
    for (const BoxDrawingRenderItem& item : items) {
        drawBoxDrawingGlyph(item.codePoint, canvas, item.foregroundColor,
                            {.origin = {row.x + width * double(item.column), row.y},
                             .size = {width * double(item.columnWidth), height},
                             .scale = scale,
                             .baseThickness = metrics.baseThickness()});
    }
    canvas.restore();
}

} // namespace cobaltine
