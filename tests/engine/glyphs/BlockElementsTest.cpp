/*
 * Block elements are drawn into a bitmap and checked pixel by pixel. A full block must cover
 * exactly its cells, two matching parts must cover a cell together, and a shade must lower the
 * alpha. Cell sizes are rounded to whole pixels in the same way in each test, so that the expected
 * edges fall where the drawing puts them.
 */
#include "engine/glyphs/BlockElements.h"

#include "tests/engine/glyphs/Screen.h"

#include <gtest/gtest.h>

namespace cobaltine {
namespace {

constexpr platform::Color white{.red = 1, .green = 1, .blue = 1};

BlockElementRenderItem item(char32_t codePoint, std::int64_t column, std::int64_t columnWidth = 1) {
    return {column, columnWidth, codePoint, blockElementRects(codePoint), white};
}

TEST(BlockElementsTest, AFullBlockFillsItsCellsAndNoPixelOutside) {
    for (const double scale : scales) {
        for (int height = 60; height < 72; ++height) {
            for (const bool antialiasing : {false, true}) {
                Screen screen(scale, height);
                screen.metrics.antiAliasCustomBlockGlyphs = antialiasing;
                // Column 3 and a width of 2 cover the pixels from `3 * width` up to, but not
                // including, `5 * width`.
                const auto block = item(U'█', 3, 2);
                drawBlockElements({&block, 1}, screen.canvas, screen.metrics, screen.rowOrigin(1));

                const int width = int(std::lround(screen.metrics.cellSize.width * scale));
                const int rowHeight = int(std::lround(screen.metrics.cellSize.height * scale));
                int filled = 0;
                for (int y = 0; y < screen.bitmap.height(); ++y) {
                    for (int x = 0; x < screen.bitmap.width(); ++x) {
                        const std::uint32_t pixel = screen.bitmap.row(y)[x];
                        // Outside those columns a pixel must be empty. Inside, it may be empty or
                        // fully white, so an edge that is only partly covered fails even with
                        // antialiasing.
                        ASSERT_EQ(pixel, x >= 3 * width && x < 5 * width && pixel != 0 ? 0xFFFFFFFF : 0)
                            << screen;
                        if (pixel != 0) ++filled;
                    }
                }
                // The check above lets empty pixels pass, so the count proves that the block is
                // filled: cells of 8 by 17 pixels would need 2 * 8 * 17 = 272.
                EXPECT_EQ(filled, 2 * width * rowHeight) << screen;
            }
        }
    }
}

TEST(BlockElementsTest, TheHalvesOfACellLeaveNoGap) {
    // The two signs of each pair complete one another, such as the upper eighth and the lower
    // seven eighths. Both go into column 0, and a rounding difference between them would leave a
    // line without ink.
    for (const char32_t* const halves : {U"▀▄", U"▌▐", U"▖▜", U"▞▚", U"▔▇", U"▉▕"}) {
        for (const double scale : scales) {
            Screen screen(scale, 60);
            const BlockElementRenderItem items[] = {item(halves[0], 0), item(halves[1], 0)};
            drawBlockElements(items, screen.canvas, screen.metrics, screen.rowOrigin(0));
            const int width = int(std::lround(screen.metrics.cellSize.width * scale));
            const int height = int(std::lround(screen.metrics.cellSize.height * scale));
            for (int y = 0; y < height; ++y) {
                for (int x = 0; x < width; ++x)
                    ASSERT_TRUE(screen.hasInk(x, y)) << screen << ": " << x << ' ' << y;
            }
        }
    }
}

TEST(BlockElementsTest, ShadesThinTheColour) {
    Screen screen(1, 17);
    auto shade = item(U'▒', 0);
    shade.foregroundColor.alpha = 0.8;
    drawBlockElements({&shade, 1}, screen.canvas, screen.metrics, {});
    // The shade halves the alpha: 0.8 * 0.5 = 0.4, and 0.4 * 255 = 102 in the top byte. The square
    // checked next isn't a block element and has no rectangles.
    EXPECT_EQ(screen.bitmap.row(5)[3] >> 24, 102);
    EXPECT_TRUE(blockElementRects(U'■').empty());
}

} // namespace
} // namespace cobaltine
