/*
 * Checks that GlyphRasterizer turns a glyph into a bitmap with four bytes per pixel, a bearing and
 * a flag that tells colour pictures from masks. draw() looks the glyph up, passes its ink box as
 * the bounds and hands back either the bitmap or the reason why there is none.
 */
#include "engine/glyphs/GlyphRasterizer.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>

namespace {

using cobaltine::GlyphBitmap;
using cobaltine::GlyphRasterizer;
using cobaltine::MissingGlyphBitmap;
using platform::Font;

const Font letters = *Font::named("DejaVu Sans Mono", 24);
const Font emoji = *Font::named("Noto Color Emoji", 24);

cobaltine::GlyphRasterizationResult draw(const Font& font, char32_t character, bool smoothing = true,
                                         bool darkOnLight = true) {
    const auto glyph = font.glyph(character).value();
    return GlyphRasterizer{smoothing}.rasterize(font, glyph, font.inkBox(glyph), darkOnLight);
}

TEST(GlyphRasterizer, LettersAreMasksInEveryCase) {
    const GlyphBitmap first = draw(letters, U'g').value();
    EXPECT_FALSE(first.isColor);
    // The tail of the g hangs below the baseline, which gives a negative bearing.
    EXPECT_LT(first.bearing.y, 0);
    int ink = 0;
    for (std::size_t i = 0; i < first.pixels.size(); i += 4) {
        ink += first.pixels[i];
        // In a mask all four bytes of a pixel hold the same coverage, so the caller can tint it.
        for (std::size_t k = 1; k < 4; ++k) ASSERT_EQ(first.pixels[i + k], first.pixels[i]);
    }
    EXPECT_GT(ink, 0);
    // Neither smoothing nor the shade of the background may change a pixel of the mask.
    for (const auto& [smoothing, darkOnLight] : {std::pair{false, true}, {true, false}, {false, false}}) {
        const GlyphBitmap other = draw(letters, U'g', smoothing, darkOnLight).value();
        EXPECT_FALSE(other.isColor);
        EXPECT_EQ(other.pixels, first.pixels);
    }
}

TEST(GlyphRasterizer, EmojiHaveColorAlsoWhenTheyAreGrey) {
    // Some of these pictures are black, white or grey, so the flag cannot be judged by whether the
    // pixels look coloured.
    for (const char32_t character : {U'😀', U'🖤', U'⬛', U'⬜', U'🐑', U'📰'})
        EXPECT_TRUE(draw(emoji, character).value().isColor) << static_cast<unsigned>(character);
    EXPECT_TRUE(GlyphRasterizer::isColorFont(emoji));
    EXPECT_FALSE(GlyphRasterizer::isColorFont(letters));
}

TEST(GlyphRasterizer, TheBitmapHoldsTheInkBoxAndTheWholePicture) {
    const auto glyph = letters.glyph(U'i').value();
    const GlyphBitmap wide =
        GlyphRasterizer()
            .rasterize(letters, glyph, {.x = -0.5, .y = 0, .width = 20, .height = 30}, true)
            .value();
    // The bounds grow to whole pixels: -0.5 goes down to -1 and the right edge 19.5 up to 20,
    // which makes 21 columns.
    EXPECT_EQ(wide.bearing, (platform::Point{-1, 0}));
    EXPECT_EQ(wide.width, 21);
    EXPECT_EQ(wide.height, 30);

    const auto inkIn = [](const GlyphBitmap& bitmap) {
        int sum = 0;
        for (const std::uint8_t byte : bitmap.pixels) sum += byte;
        return sum;
    };
    // The bounds are only a minimum. One pixel in the middle is asked for, yet the bitmap must
    // hold as much ink as the wide one.
    const GlyphBitmap tight =
        GlyphRasterizer().rasterize(letters, glyph, {.x = 6, .y = 3, .width = 1, .height = 1}, true).value();
    EXPECT_EQ(inkIn(tight), inkIn(wide));
}

TEST(GlyphRasterizer, RefusesWhatHasNoSize) {
    const auto glyph = letters.glyph(U'a').value();
    constexpr double infinity = std::numeric_limits<double>::infinity();
    // No width, an endless one, a place that is not a number, and a finite width too large for a
    // bitmap.
    for (const platform::Rect& bounds :
         {platform::Rect{0, 0, 0, 5}, {0, 0, infinity, 5}, {0, std::nan(""), 5, 5}, {0, 0, 1e12, 5}}) {
        const auto result = GlyphRasterizer().rasterize(letters, glyph, bounds, true);
        ASSERT_FALSE(result);
        EXPECT_EQ(result.error(), MissingGlyphBitmap::empty);
    }
    // A space has a glyph but no ink, which is reported in the same way.
    EXPECT_EQ(draw(letters, U' ').error(), MissingGlyphBitmap::empty);
}

} // namespace
