#include "platform/canvas/Canvas.h"

#include "platform/PixelGrid.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

constexpr Color white{.red = 1, .green = 1, .blue = 1};

/// The alpha of every pixel as a hexadecimal digit, '.' for none, rows from the top joined by '|'.
std::string picture(const Bitmap& bitmap) {
    std::string text;
    for (int y = 0; y < bitmap.height(); ++y) {
        if (y > 0) text += '|';
        for (int x = 0; x < bitmap.width(); ++x) text += ".123456789ABCDEF"[bitmap.row(y)[x] >> 28];
    }
    return text;
}

TEST(PixelGridTest, ForgivesAHairAndTakesHalvesAwayFromZero) {
    EXPECT_EQ(pixelBelow(2.9999999999), 3);
    EXPECT_EQ(pixelAbove(12.000000000000002), 12);
    EXPECT_EQ(nearestPixel(2.4999999999), 3);
    EXPECT_EQ(nearestPixel(-2.5), -3);
    EXPECT_EQ(pixelAbove(2.01), 3);
}

struct DrawingCase {
    const char* name;
    void (*draw)(Canvas&);
    const char* expected;
};

const DrawingCase drawings[] = {
    {"the origin is the bottom left corner", [](Canvas& canvas) { canvas.fill({0, 0, 2, 1}, white); },
     "....|....|....|FF.."},
    {"an edge between pixels covers in part", [](Canvas& canvas) { canvas.fill({0.5, 1, 2, 1.5}, white); },
     "....|484.|8F8.|...."},
    {"a sliver inside one pixel", [](Canvas& canvas) { canvas.fill({1.25, 1.25, 0.5, 0.5}, white); },
     "....|....|.4..|...."},
    {"without anti-aliasing halves go upwards",
     [](Canvas& canvas) {
         canvas.setAntialiasing(false);
         canvas.fill({0, 0.5, 1, 1}, white);
     },
     "....|....|F...|...."},
    {"points grow with the scale and move with the origin",
     [](Canvas& canvas) {
         canvas.scale(2, 1);
         canvas.translate(1, 1);
         canvas.fill({0, 0, 1, 1}, white);
     },
     "....|....|..FF|...."},
    {"a mirrored axis",
     [](Canvas& canvas) {
         canvas.translate(0, 4);
         canvas.scale(1, -1);
         canvas.fill({0, 0, 1, 2}, white);
     },
     "F...|F...|....|...."},
    {"clips narrow each other and end with restore",
     [](Canvas& canvas) {
         canvas.save();
         canvas.clip({0, 0, 2, 4});
         canvas.clip({1, 1, 3, 1});
         canvas.fill({0, 0, 4, 4}, white);
         canvas.restore();
         canvas.fill({3, 3, 9, 9}, white);
     },
     "...F|....|.F..|...."},
    {"clips that don't meet leave nothing",
     [](Canvas& canvas) {
         canvas.clip({0, 0, 1, 1});
         canvas.clip({2, 2, 1, 1});
         Path all;
         all.addRect({0, 0, 4, 4});
         canvas.fill(all, white);
         canvas.fill({0, 0, 4, 4}, white);
     },
     "....|....|....|...."},
    {"colour is laid over, takes its place, or is cleared",
     [](Canvas& canvas) {
         canvas.fill({0, 0, 4, 3}, {.alpha = 0.5});
         canvas.fill({0, 1, 4, 1}, {.alpha = 0.5});
         canvas.clear({3, 0, 1, 4});
         canvas.setBlend(Blend::replace);
         canvas.fill({0, 0, 2, 1}, {.alpha = 0.25});
     },
     "....|888.|CCC.|448."},
    {"a ring keeps its hole, and clips",
     [](Canvas& canvas) {
         canvas.setAntialiasing(false);
         canvas.clip({0, 0, 3, 4});
         Path ring;
         ring.addRect({0, 0, 4, 4});
         ring.addRect({1, 1, 2, 2});
         canvas.fill(ring, white, FillRule::evenOdd);
     },
     "FFF.|F...|F...|FFF."},
    {"a line is as wide as its axis makes it",
     [](Canvas& canvas) {
         canvas.scale(1, 2);
         Path line;
         line.moveTo({0, 1});
         line.lineTo({3, 1});
         canvas.stroke(line, white, {.width = 1});
     },
     "....|FFF.|FFF.|...."},
    {"dashes",
     [](Canvas& canvas) {
         Path line;
         line.moveTo({0, 0.5});
         line.lineTo({4, 0.5});
         canvas.stroke(line, white, {.width = 1, .dash = 1, .gap = 2});
     },
     "....|....|....|F..F"},
    {"images stand upright and fill their rectangle",
     [](Canvas& canvas) {
         const std::uint8_t rgba[] = {9, 9, 9, 255, 9, 9, 9, 255, 9, 9, 9, 0, 9, 9, 9, 128};
         canvas.draw(Bitmap::fromRgba(rgba, 2, 2), {1, 1, 2, 2});
     },
     "....|.FF.|..8.|...."},
};

TEST(CanvasTest, Draws) {
    for (const DrawingCase& test : drawings) {
        Bitmap bitmap(4, 4);
        Canvas canvas(bitmap);
        test.draw(canvas);
        EXPECT_EQ(picture(bitmap), test.expected) << test.name;
    }
}

TEST(CanvasTest, MixesColours) {
    Bitmap bitmap(5, 1);
    Canvas canvas(bitmap);
    canvas.fill({0, 0, 5, 1}, {.red = 1});
    canvas.fill({0, 0, 5, 1}, {.blue = 1, .alpha = 0.5});
    for (const std::uint32_t pixel : bitmap.pixels()) EXPECT_EQ(pixel, 0xFF7F0080);

    const std::uint8_t halfGreen[] = {0, 255, 0, 128};
    EXPECT_EQ(Bitmap::fromRgba(halfGreen, 1, 1).pixels()[0], 0x80008000);
}

constexpr Rect everything{0, 0, 24, 24};

/// A "g" of 12 pixels per em, cut to a rectangle.
Bitmap drawnLetter(const Rect& clip, double scale = 1) {
    Bitmap bitmap(24, 24);
    Canvas canvas(bitmap, scale);
    canvas.clip(clip);
    const Font font = Font::named("DejaVu Sans Mono", 12 / scale).value();
    const PlacedGlyph letter{font.glyph(U'g').value(), {4 / scale, 8 / scale}};
    canvas.drawGlyphs(font, {&letter, 1}, {.red = 1});
    return bitmap;
}

TEST(CanvasTest, DrawsGlyphsAtTheirFinalSize) {
    EXPECT_EQ(picture(drawnLetter(everything, 2)), picture(drawnLetter(everything)));
    EXPECT_NE(picture(drawnLetter(everything)), picture(Bitmap(24, 24)));
}

TEST(CanvasTest, ClipsGlyphsOnEverySide) {
    const Bitmap whole = drawnLetter(everything);
    for (int left = 0; left < 12; ++left) {
        for (int width = 0; width < 12; ++width) {
            const Bitmap part = drawnLetter({double(left), double(left), double(width), double(width)});
            for (int y = 0; y < 24; ++y) {
                for (int x = 0; x < 24; ++x) {
                    const int up = 23 - y;
                    const bool inside = x >= left && x < left + width && up >= left && up < left + width;
                    ASSERT_EQ(part.row(y)[x], inside ? whole.row(y)[x] : 0) << x << ' ' << y;
                }
            }
        }
    }
}

TEST(CanvasTest, GlyphsAtTheBitmapsEdgeStayInside) {
    Bitmap bitmap(7, 7);
    Canvas canvas(bitmap);
    for (const char* const family : {"DejaVu Sans Mono", "Noto Color Emoji"}) {
        const Font font = Font::named(family, 12).value();
        const GlyphId glyph = font.glyph(U'8').value();
        for (const double at : {-1e12, -9.0, -3.0, 0.0, 4.0, 1e12}) {
            const PlacedGlyph placed{glyph, {at, at}};
            canvas.drawGlyphs(font, {&placed, 1}, {});
        }
    }
    EXPECT_NE(picture(bitmap), picture(Bitmap(7, 7)));
}

TEST(CanvasTest, ALetterTakesTheTextsColourAndAnEmojiKeepsItsOwn) {
    const auto colors = [](const char* family, char32_t character) {
        Bitmap bitmap(40, 40);
        Canvas canvas(bitmap);
        const Font font = Font::named(family, 20).value();
        const PlacedGlyph placed{font.glyph(character).value(), {5, 10}};
        canvas.drawGlyphs(font, {&placed, 1}, {.red = 1});
        std::uint32_t seen = 0;
        for (const std::uint32_t pixel : bitmap.pixels()) seen |= pixel;
        return seen;
    };
    EXPECT_EQ(colors("DejaVu Sans Mono", U'A') & 0xFFFF, 0);
    EXPECT_NE(colors("Noto Color Emoji", U'\U0001F600') & 0xFF00, 0);
}

TEST(CanvasTest, TakesPointsToDevicePixelsAndBack) {
    Bitmap bitmap(10, 10);
    Canvas canvas(bitmap, 1.25);
    canvas.translate(4, 2);
    EXPECT_EQ(canvas.toDevice({4, 0}), (Point{10, 2.5}));
    EXPECT_EQ(canvas.fromDevice({10, 2.5}), (Point{4, 0}));
}

} // namespace
} // namespace platform
