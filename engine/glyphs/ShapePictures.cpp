/*
 * Draws box lines, blocks and separators on a small bitmap, keeps their opacity alone, and stores
 * the result in a table that fills up as characters are asked for. prepare has to run before of,
 * because drawing takes its sizes from the cell and the metrics stored there. When either changes
 * the whole table is emptied, so a reference that of returned is good only until then.
 */
#include "engine/glyphs/ShapePictures.h"

#include <algorithm>

namespace cobaltine {

namespace {

using platform::Bitmap;
using platform::GlyphPicture;

/// The opacity of what was drawn, without the empty pixels around it.
GlyphPicture maskOf(const Bitmap& drawn, int originX, int originY) {
    int left = drawn.width();
    int right = 0;
    int top = drawn.height();
    int bottom = 0;
    for (int y = 0; y < drawn.height(); ++y) {
        for (int x = 0; x < drawn.width(); ++x) {
            if (drawn.row(y)[x] >> 24 == 0) continue;
            left = std::min(left, x);
            right = std::max(right, x + 1);
            top = std::min(top, y);
            bottom = y + 1;
        }
    }
    // Nothing was drawn: left still holds the width and right is still 0.
    if (left >= right) return {};
    GlyphPicture mask;
    mask.width = right - left;
    mask.height = bottom - top;
    // Rows are padded to a multiple of four bytes, so a width of 5 gets a stride of 8.
    mask.stride = (mask.width + 3) & ~3;
    // left counts rightwards and top upwards from the origin: ink that starts 2 pixels above and 2
    // to the left of the cell gives left -2 and top 2.
    mask.left = left - originX;
    mask.top = originY - top;
    mask.pixels.resize(std::size_t(mask.stride) * std::size_t(mask.height));
    for (int y = 0; y < mask.height; ++y)
        for (int x = 0; x < mask.width; ++x)
            mask.pixels[std::size_t(y) * std::size_t(mask.stride) + std::size_t(x)] =
                std::uint8_t(drawn.row(top + y)[left + x] >> 24);
    return mask;
}

} // namespace

void ShapePictures::prepare(const SnapshotRenderContext& context) {
    const CellPixels cell(context);
    const CustomGlyphMetrics metrics{.cellSize = {cell.width / cell.scale, cell.height / cell.scale},
                                     .scale = cell.scale,
                                     .underlineThickness = context.fonts.normal.metrics().underlineThickness,
                                     .antiAliasCustomBlockGlyphs = context.antiAliasCustomBlockGlyphs};
    if (cell == cell_ && metrics == metrics_) return;
    cell_ = cell;
    metrics_ = metrics;
    pictures_ = {};
}

const GlyphPicture& ShapePictures::of(char32_t codePoint, int columnWidth, Stretch stretch) {
    // Takes U+2500 to U+259F and U+E0B0 to U+E0D7; the second range follows the first in the
    // table. U+E0B0 in one column without stretching lands at 160 * 6 = 960, and in two columns,
    // doubled both ways, at 965.
    const std::size_t character =
        codePoint < 0xE000 ? codePoint - 0x2500 : boxesAndBlocks + (codePoint - 0xE0B0);
    const std::size_t size = std::size_t(stretch.x - 1 + stretch.y - 1) * 2 + std::size_t(columnWidth - 1);
    auto& picture = pictures_.at(character * sizes + size);
    if (!picture) picture = drawn(codePoint, columnWidth, stretch);
    return *picture;
}

std::shared_ptr<const GlyphPicture> ShapePictures::drawn(char32_t codePoint, int columnWidth,
                                                         Stretch stretch) const {
    // Diagonals and the seams of separators run on into the neighbouring cells.
    const int margin = stretch.x * (metrics_.baseThickness() + 2);
    const int width = cell_.width * columnWidth * stretch.x;
    const int height = cell_.height * stretch.y;
    Bitmap bitmap(width + 2 * margin, height + 2 * margin);
    platform::Canvas canvas(bitmap, cell_.scale);
    // The margin is in pixels and is moved over before the scaling, so that the stretch doesn't
    // apply to it a second time.
    canvas.translate(margin / cell_.scale, margin / cell_.scale);
    canvas.scale(stretch.x, stretch.y);

    // The colour doesn't matter as long as it is opaque, since maskOf reads nothing but alpha.
    const platform::Color ink{1, 1, 1};
    if (codePoint >= 0xE000) {
        const auto mode = stretch.x == 1   ? RenderLineMode::single
                          : stretch.y == 1 ? RenderLineMode::doubleWidth
                                           : RenderLineMode::doubledTop;
        const PowerlineRenderItem item{0, columnWidth, codePoint, ink};
        drawPowerlineGlyphs({&item, 1}, mode, canvas, metrics_, {});
    } else if (codePoint >= 0x2580) {
        const BlockElementRenderItem item{0, columnWidth, codePoint, blockElementRects(codePoint), ink};
        drawBlockElements({&item, 1}, canvas, metrics_, {});
    } else {
        const BoxDrawingRenderItem item{0, columnWidth, codePoint, ink};
        drawBoxDrawings({&item, 1}, canvas, metrics_, {});
    }
    return std::make_shared<const GlyphPicture>(maskOf(bitmap, margin, margin));
}

} // namespace cobaltine
