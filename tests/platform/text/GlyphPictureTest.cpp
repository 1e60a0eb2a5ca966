#include "platform/text/GlyphPicture.h"

#include "platform/text/FontFace.h"

#include <cmath>
#include <filesystem>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

namespace {

using platform::Font;
using platform::GlyphPicture;

std::shared_ptr<const GlyphPicture> picture(const Font& font, char32_t character,
                                            platform::GlyphScale scale = {1, 1}) {
    return rasterise(font, font.glyph(character).value(), scale);
}

/// Alpha or coverage of a pixel.
int ink(const GlyphPicture& picture, int x, int y) {
    const std::uint8_t* row = picture.row(y);
    return picture.format == GlyphPicture::Format::color ? row[x * 4 + 3] : row[x];
}

TEST(GlyphPicture, LiesWhereTheGlyphHasItsInk) {
    for (const char* family : {"DejaVu Sans Mono", "Noto Color Emoji"}) {
        const Font font = *Font::named(family, 20);
        const char32_t character = font.face().hasColorGlyphs() ? U'😀' : U'g';
        for (const double scale : {1., 1.25, 2., 3.}) {
            const auto drawn = picture(font, character, {scale, scale});
            const auto box = font.inkBox(*font.glyph(character));
            SCOPED_TRACE(family + std::to_string(scale));
            EXPECT_NEAR(drawn->left, box.x * scale, 1.01);
            EXPECT_NEAR(drawn->left + drawn->width, box.maxX() * scale, 1.01);
            EXPECT_NEAR(drawn->top, box.maxY() * scale, 1.01);
            EXPECT_NEAR(drawn->top - drawn->height, box.y * scale, 1.01);
        }
    }
}

TEST(GlyphPicture, StartsWithItsTopRowAndEndsRowsInZeros) {
    const Font font = *Font::named("DejaVu Sans Mono", 41);
    const auto drawn = picture(font, U'L');
    EXPECT_EQ(drawn->stride % 4, 0);
    int top = 0;
    int bottom = 0;
    for (int x = 0; x < drawn->width; ++x) {
        top += ink(*drawn, x, 1);
        bottom += ink(*drawn, x, drawn->height - 2);
    }
    EXPECT_GT(bottom, 2 * top);
    for (int y = 0; y < drawn->height; ++y)
        for (int x = drawn->width; x < drawn->stride; ++x) EXPECT_EQ(ink(*drawn, x, y), 0);
}

/// An update of the system's fonts may take a file away before its first letter is drawn.
TEST(GlyphPicture, DrawsWithAFontWhoseFileIsGone) {
    const Font installed = *Font::named("DejaVu Sans Mono", 20);
    const auto file = std::filesystem::temp_directory_path() / ("font-" + std::to_string(getpid()) + ".ttf");
    std::filesystem::copy_file(installed.face().file(), file);
    FcPattern* const pattern =
        FcPatternBuild(nullptr, FC_FILE, FcTypeString, file.c_str(), FC_INDEX, FcTypeInteger, 0, nullptr);
    const Font font = Font::of(platform::FontFace::from(pattern), 20);
    FcPatternDestroy(pattern);
    std::filesystem::remove(file);
    const auto drawn = picture(font, U'g');
    ASSERT_TRUE(drawn);
    EXPECT_EQ(drawn->pixels, picture(installed, U'g')->pixels);
}

TEST(GlyphPicture, ScalesByAxis) {
    for (const char* family : {"DejaVu Sans Mono", "Noto Color Emoji"}) {
        const Font font = *Font::named(family, 20);
        const char32_t character = font.face().hasColorGlyphs() ? U'😀' : U'M';
        const auto plain = picture(font, character);
        const auto wide = picture(font, character, {2, 1});
        EXPECT_NEAR(wide->width, 2 * plain->width, 2);
        EXPECT_EQ(wide->height, plain->height);
    }
}

TEST(GlyphPicture, HasColorOnlyWhereTheFontHas) {
    const auto emoji = picture(*Font::named("Noto Color Emoji", 20), U'🍎');
    ASSERT_EQ(emoji->format, GlyphPicture::Format::color);
    const std::uint8_t* middle = emoji->row(emoji->height * 2 / 3) + emoji->width / 2 * 4;
    EXPECT_GT(middle[2], middle[0] + 50) << "an apple is red";
    EXPECT_EQ(picture(*Font::named("DejaVu Sans", 20), U'a')->format, GlyphPicture::Format::coverage);
}

TEST(GlyphPicture, IsTheSameOnAllThreads) {
    const Font fonts[] = {*Font::named("DejaVu Sans Mono", 17), *Font::named("Noto Color Emoji", 17)};
    std::vector<std::vector<std::uint8_t>> pixels(4);
    std::vector<std::thread> threads;
    for (auto& mine : pixels)
        threads.emplace_back([&] {
            for (platform::GlyphId glyph = 40; glyph < 140; ++glyph)
                for (const Font& font : fonts) {
                    const auto drawn = rasterise(font, glyph, {1, 1});
                    mine.insert(mine.end(), drawn->pixels.begin(), drawn->pixels.end());
                }
        });
    for (std::thread& thread : threads) thread.join();
    for (const auto& other : pixels) EXPECT_EQ(other, pixels[0]);
}

TEST(GlyphPicture, OfABlankHasNoPixelsAndOfAnImpossibleSizeIsAbsent) {
    const Font font = *Font::named("DejaVu Sans Mono", 20);
    EXPECT_EQ(picture(font, U' ')->width, 0);
    EXPECT_EQ(picture(*Font::named("Noto Color Emoji", 20), U' ')->width, 0);
    EXPECT_EQ(picture(font, U'a', {0, 1}), nullptr);
    EXPECT_EQ(picture(font, U'a', {1e9, 1}), nullptr);
    EXPECT_EQ(picture(font, U'a', {std::nan(""), 1}), nullptr);
}

} // namespace
