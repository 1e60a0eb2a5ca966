#pragma once

#include "engine/glyphs/CustomGlyphMetrics.h"

#include "platform/canvas/Canvas.h"

#include <cstdint>
#include <span>

namespace cobaltine {

/// How densely a block is filled, in quarters.
enum class BlockAlpha : std::uint8_t { light = 1, medium = 2, dark = 3, full = 4 };

/// A part of a cell, in eighths of it: from the left, and from the top.
struct BlockElementRect {
    std::uint8_t x0 = 0;
    std::uint8_t x1 = 0;
    std::uint8_t y0 = 0;
    std::uint8_t y1 = 0;
    BlockAlpha alpha = BlockAlpha::full;

    bool operator==(const BlockElementRect&) const = default;
};

/// The parts of a block element (U+2580 to U+259F); none for other characters.
std::span<const BlockElementRect> blockElementRects(char32_t codePoint);

/// A block element of a row.
struct BlockElementRenderItem {
    std::int64_t column = 0;
    std::int64_t columnWidth = 1;
    char32_t codePoint = 0;
    std::span<const BlockElementRect> rects;
    platform::Color foregroundColor{};
};

/// Fills parts of a cell given in points. Without anti-aliasing they are widened to whole device pixels, so
/// that no gap is left between neighbours.
void drawBlockElement(std::span<const BlockElementRect> rects, platform::Canvas& canvas,
                      const platform::Color& color, const platform::Rect& cell,
                      const CustomGlyphMetrics& metrics);

/// `origin` is the bottom left corner of the row.
void drawBlockElements(std::span<const BlockElementRenderItem> items, platform::Canvas& canvas,
                       const CustomGlyphMetrics& metrics, platform::Point origin);

} // namespace cobaltine
