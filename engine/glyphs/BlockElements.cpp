/*
 * Draws block elements as filled rectangles looked up in a table of eighths of a cell.
 * `blockElementRects` gives the parts of a character as a view into that static table, so render
 * items can keep it without owning anything. `drawBlockElements` works out the cell of each item
 * and leaves the filling to `drawBlockElement`.
 */
#include "engine/glyphs/BlockElements.h"

#include <algorithm>

namespace cobaltine {

namespace {

using platform::pixelAbove;
using platform::pixelBelow;

constexpr BlockElementRect upperLeft{0, 4, 0, 4};
constexpr BlockElementRect upperRight{4, 8, 0, 4};
constexpr BlockElementRect lowerLeft{0, 4, 4, 8};
constexpr BlockElementRect lowerRight{4, 8, 4, 8};

/// From U+2580 on. An element has up to three parts; the rest is empty.
constexpr BlockElementRect elements[][3] = {
    {{0, 8, 0, 4}},                      // ▀
    {{0, 8, 7, 8}},                      // ▁
    {{0, 8, 6, 8}},                      // ▂
    {{0, 8, 5, 8}},                      // ▃
    {{0, 8, 4, 8}},                      // ▄
    {{0, 8, 3, 8}},                      // ▅
    {{0, 8, 2, 8}},                      // ▆
    {{0, 8, 1, 8}},                      // ▇
    {{0, 8, 0, 8}},                      // █
    {{0, 7, 0, 8}},                      // ▉
    {{0, 6, 0, 8}},                      // ▊
    {{0, 5, 0, 8}},                      // ▋
    {{0, 4, 0, 8}},                      // ▌
    {{0, 3, 0, 8}},                      // ▍
    {{0, 2, 0, 8}},                      // ▎
    {{0, 1, 0, 8}},                      // ▏
    {{4, 8, 0, 8}},                      // ▐
    {{0, 8, 0, 8, BlockAlpha::light}},   // ░
    {{0, 8, 0, 8, BlockAlpha::medium}},  // ▒
    {{0, 8, 0, 8, BlockAlpha::dark}},    // ▓
    {{0, 8, 0, 1}},                      // ▔
    {{7, 8, 0, 8}},                      // ▕
    {lowerLeft},                         // ▖
    {lowerRight},                        // ▗
    {upperLeft},                         // ▘
    {upperLeft, lowerLeft, lowerRight},  // ▙
    {upperLeft, lowerRight},             // ▚
    {upperLeft, upperRight, lowerLeft},  // ▛
    {upperLeft, upperRight, lowerRight}, // ▜
    {upperRight},                        // ▝
    {upperRight, lowerLeft},             // ▞
    {upperRight, lowerLeft, lowerRight}, // ▟
};

} // namespace

std::span<const BlockElementRect> blockElementRects(char32_t codePoint) {
    // Keeps the table index within 0 to 31.
    if (codePoint < 0x2580 || codePoint > 0x259F) return {};
    const auto& parts = elements[codePoint - 0x2580];
    // Unused parts are all zero, while each real part has an `x1` above 0, so the first zero marks
    // the end. ▚ gives two parts; ▙ has no zero and gives all three.
    return {parts, std::ranges::find(parts, 0, &BlockElementRect::x1)};
}

void drawBlockElement(std::span<const BlockElementRect> rects, platform::Canvas& canvas,
                      const platform::Color& color, const platform::Rect& cell,
                      const CustomGlyphMetrics& metrics) {
    const bool antialiasing = metrics.antiAliasCustomBlockGlyphs;
    const double scale = metrics.scale;
    // Lower edges go down and upper edges up to a whole device pixel. At scale 2, an edge at 3.3
    // points is pixel 6.6 and becomes 3.0 as a lower edge or 3.5 as an upper one.
    const auto below = [&](double edge) { return antialiasing ? edge : pixelBelow(scale * edge) / scale; };
    const auto above = [&](double edge) { return antialiasing ? edge : pixelAbove(scale * edge) / scale; };
    canvas.save();
    canvas.setAntialiasing(antialiasing);
    for (const auto& [x0, x1, y0, y1, alpha] : rects) {
        const double left = below(cell.x + cell.width * x0 / 8);
        const double right = above(cell.x + cell.width * x1 / 8);
        // The table counts from the top but the canvas from the bottom, so `y1` gives the lower
        // edge. For ▁ (7 to 8) in a cell 16 high at y 0, the part goes from 0 to 2.
        const double bottom = below(cell.maxY() - cell.height * y1 / 8);
        const double top = above(cell.maxY() - cell.height * y0 / 8);
        platform::Color shade = color;
        // Scales the colour's own opacity: 0.8 with a light shade gives 0.2.
        shade.alpha *= double(alpha) / 4;
        canvas.fill({.x = left, .y = bottom, .width = right - left, .height = top - bottom}, shade);
    }
    canvas.restore();
}

void drawBlockElements(std::span<const BlockElementRenderItem> items, platform::Canvas& canvas,
                       const CustomGlyphMetrics& metrics, platform::Point origin) {
    const auto [width, height] = metrics.cellSize;
    const platform::Point row = metrics.onPixel(origin);
    for (const BlockElementRenderItem& item : items) {
        // Each cell is placed from the row's start, not from the cell before it, so rounding in
        // one cell doesn't shift the next.
        const platform::Rect cell{.x = row.x + width * double(item.column),
                                  .y = row.y,
                                  .width = width * double(item.columnWidth),
                                  .height = height};
        drawBlockElement(item.rects, canvas, item.foregroundColor, cell, metrics);
    }
}

} // namespace cobaltine
