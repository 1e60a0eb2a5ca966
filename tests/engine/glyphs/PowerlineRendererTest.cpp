/*
 * Checks the separators that PowerlineRenderer draws itself instead of taking them from a font.
 * draw() puts one glyph into the cell at column 2 of a Screen, and the tests then read the ink
 * from its bitmap. They look at the seams between cells, at shapes that complete each other, at
 * line thickness in rows of double height and at code points that are turned down.
 */
#include "engine/glyphs/PowerlineRenderer.h"

#include "tests/engine/glyphs/Screen.h"

#include <gtest/gtest.h>

namespace cobaltine {
namespace {

constexpr platform::Color white{.red = 1, .green = 1, .blue = 1};

constexpr char32_t solidToRight[] = {0xE0B0, 0xE0B4, 0xE0B8, 0xE0BC, 0xE0C0};
constexpr char32_t solidToLeft[] = {0xE0B2, 0xE0B6, 0xE0BA, 0xE0BE, 0xE0C2};

void draw(Screen& screen, char32_t codePoint, RenderLineMode mode = RenderLineMode::single) {
    const PowerlineRenderItem item{2, 1, codePoint, white};
    drawPowerlineGlyphs({&item, 1}, mode, screen.canvas, screen.metrics, screen.rowOrigin(0));
}

/// How many pixels of a column have ink.
int inkInColumn(const Screen& screen, int x) {
    int count = 0;
    for (int y = 0; y < screen.bitmap.height(); ++y) count += screen.bitmap.row(y)[x] != 0;
    return count;
}

TEST(PowerlineRendererTest, SolidShapesReachOnePixelUnderTheirNeighbour) {
    for (const double scale : scales) {
        // The seam is the pixel column just beyond the flat side of the shape and must be inked
        // over the full height, so that no gap shows beside the neighbour. The column inside may
        // lack two pixels, and the one beyond the other side stays empty.
        const auto expectSeam = [&](char32_t codePoint, int seam, int inside, int outside) {
            Screen screen(scale, 18);
            draw(screen, codePoint);
            const int height = int(std::lround(screen.metrics.cellSize.height * scale));
            EXPECT_EQ(inkInColumn(screen, seam), height)
                << std::hex << std::uint32_t(codePoint) << ' ' << screen;
            EXPECT_GE(inkInColumn(screen, inside), height - 2)
                << std::hex << std::uint32_t(codePoint) << ' ' << screen;
            EXPECT_EQ(inkInColumn(screen, outside), 0)
                << std::hex << std::uint32_t(codePoint) << ' ' << screen;
        };
        // At scale 1 this gives 8, so the cell covers 16 to 23. A shape pointing right has its
        // seam at 15 and nothing at 24; one pointing left has them the other way round.
        const int width = int(platform::nearestPixel(7.83 * scale));
        for (const char32_t codePoint : solidToRight)
            expectSeam(codePoint, 2 * width - 1, 2 * width, 3 * width);
        for (const char32_t codePoint : solidToLeft)
            expectSeam(codePoint, 3 * width, 3 * width - 1, 2 * width - 1);
    }
}

TEST(PowerlineRendererTest, ATriangleAndItsInversionFillTheCell) {
    Screen triangle(2, 17);
    Screen inverted(2, 17);
    draw(triangle, 0xE0B0);
    draw(inverted, 0xE0D7);
    for (int y = 0; y < 34; ++y) {
        for (int x = 32; x < 48; ++x) {
            // The top byte is the alpha. Along the slanted edge both shapes cover a part of the
            // pixel, and the parts must add up to a full one, give or take the rounding.
            const int sum = int(triangle.bitmap.row(y)[x] >> 24) + int(inverted.bitmap.row(y)[x] >> 24);
            ASSERT_NEAR(sum, 255, 2) << x << ' ' << y;
        }
    }
}

TEST(PowerlineRendererTest, LinesAreTwiceAsThickInRowsOfDoubleHeight) {
    const auto thickness = [](RenderLineMode mode) {
        Screen screen(1, 34);
        // The canvas is doubled as for such a row, so a cell of 8 by 17 covers 16 by 34 pixels.
        if (mode != RenderLineMode::single) screen.canvas.scale(2, 2);
        screen.metrics.cellSize = {8, 17};
        const PowerlineRenderItem slash{0, 1, 0xE0BB, white};
        drawPowerlineGlyphs({&slash, 1}, mode, screen.canvas, screen.metrics, {});
        double ink = 0;
        // Adds up the alpha down the middle column of the cell, 4 of 8 or 8 of 16, which measures
        // the slash from top to bottom.
        for (int y = 0; y < 34; ++y)
            ink += (screen.bitmap.row(y)[mode == RenderLineMode::single ? 4 : 8] >> 24) / 255.0;
        return ink;
    };
    EXPECT_NEAR(thickness(RenderLineMode::doubledTop), 2 * thickness(RenderLineMode::single), 0.1);
}

TEST(PowerlineRendererTest, LeavesOtherIconsToTheFont) {
    for (const char32_t codePoint : {0xE0AF, 0xE0C4, 0xE0D5, 0xE0D8}) {
        EXPECT_FALSE(PowerlineRenderer::classify(codePoint)) << std::hex << std::uint32_t(codePoint);
    }
    // A scale of 0 leaves no pixels to align to, so there is no path even for a known code point.
    EXPECT_FALSE(PowerlineRenderer::path(0xE0B0, {.rect = {0, 0, 8, 17}, .scaleX = 0}));
}

} // namespace
} // namespace cobaltine
