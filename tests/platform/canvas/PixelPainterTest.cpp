#include "platform/canvas/PixelPainter.h"

#include "platform/text/GlyphPicture.h"

#include <gtest/gtest.h>

#include <random>

namespace platform {

namespace {

/// Noise, so that whatever is written where it shouldn't be shows.
Bitmap noise(std::mt19937& random) {
    Bitmap bitmap(37, 23);
    for (std::uint32_t& pixel : bitmap.pixels()) pixel = 0xFF000000 | (random() & 0xFFFFFF);
    return bitmap;
}

TEST(PixelPainter, DrawsThroughAClipWhatItWouldDrawWithoutOne) {
    std::mt19937 random(1);
    const Font font = Font::named("DejaVu Sans Mono", 13).value();
    const auto glyph = rasterise(font, font.glyph(U'W').value(), {1.5, 1.5});
    const auto emoji = Font::named("Noto Color Emoji", 13).value();
    const auto coloured = rasterise(emoji, emoji.glyph(U'😀').value(), {1, 1});
    const auto upTo = [&](int limit) { return int(random() % unsigned(limit)); };
    for (int round = 0; round < 2000; ++round) {
        const Bitmap before = noise(random);
        const PixelRect clip{upTo(40) - 2, upTo(25) - 2, upTo(40), upTo(25)};
        const int x = upTo(50) - 10;
        const int y = upTo(40) - 5;
        const Ink ink({0.2, 0.5, 0.9, round % 3 == 0 ? 0.4 : 1},
                      round % 5 == 0 ? Blend::replace : Blend::over);
        const auto draw = [&](Bitmap bitmap, const PixelRect& within) {
            PixelPainter painter(bitmap);
            painter.setClip(within);
            if (round % 4 == 0)
                painter.fill({x, y, 9, 7}, ink);
            else
                painter.draw(round % 4 == 1 ? *coloured : *glyph, x, y, ink);
            return bitmap;
        };
        const Bitmap whole = draw(before, {0, 0, before.width(), before.height()});
        const Bitmap clipped = draw(before, clip);
        for (int row = 0; row < before.height(); ++row) {
            for (int column = 0; column < before.width(); ++column) {
                const bool isInside = !clip.intersected({column, row, 1, 1}).isEmpty();
                ASSERT_EQ(clipped.row(row)[column], (isInside ? whole : before).row(row)[column])
                    << round << ": " << column << ' ' << row;
            }
        }
    }
}

} // namespace

} // namespace platform
