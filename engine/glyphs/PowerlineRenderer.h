#pragma once

#include "engine/glyphs/CustomGlyphMetrics.h"
#include "engine/model/RenderLineMode.h"

#include "platform/canvas/Canvas.h"

#include <cstdint>
#include <optional>
#include <span>

namespace cobaltine {

/// A separator of status lines (U+E0B0 to U+E0D7) in a row.
struct PowerlineRenderItem {
    std::int64_t column = 0;
    std::int64_t columnWidth = 1;
    char32_t codePoint = 0;
    platform::Color foregroundColor{};
};

enum class PowerlineKind : std::uint8_t {
    solidTriangle,
    thinArrow,
    solidHalfCircle,
    thinHalfCircle,
    lowerTriangle,
    upperTriangle,
    backslash,
    slash,
    solidFlame,
    thinFlame,
    invertedTriangle, ///< the cell without its triangle
};

/// The edge of the cell on which a shape stands; it points to the other one.
enum class PowerlineBase : std::uint8_t { left, right };

struct PowerlineShape {
    PowerlineKind kind;
    PowerlineBase base;

    bool operator==(const PowerlineShape&) const = default;
};

/// Where a shape is drawn, in points; the scales are device pixels in a point.
struct PowerlineCell {
    platform::Rect rect;
    double scaleX = 1;
    double scaleY = 1;
};

/// Separators that fill their cell whatever the font, so that status lines join without gaps.
struct PowerlineRenderer {
    /// None for characters that come from the font.
    static std::optional<PowerlineShape> classify(char32_t codePoint);

    /// The outline, its cell widened to whole device pixels. None without a shape or a positive scale.
    static std::optional<platform::Path> path(char32_t codePoint, const PowerlineCell& cell);

    /// Strokes or fills the shape within its cell. `lineWidth` is in points.
    static void draw(char32_t codePoint, platform::Canvas& canvas, const platform::Color& color,
                     const PowerlineCell& cell, double lineWidth);

    /// The strip beside the cell by which a solid shape's base reaches into its neighbour.
    static std::optional<platform::Rect> joinRect(char32_t codePoint, const platform::Rect& cell,
                                                  double width = 1);
};

/// `origin` is the bottom left corner of the row.
void drawPowerlineGlyphs(std::span<const PowerlineRenderItem> items, RenderLineMode renderMode,
                         platform::Canvas& canvas, const CustomGlyphMetrics& metrics, platform::Point origin);

} // namespace cobaltine
