/*
 * Paints small terminals into bitmaps and checks single pixels, the extent of the ink, or one
 * picture against another. The window keeps its picture from one call of shown() to the next, so
 * later calls also tell whether something painted before was taken away. Rows of pixels count from
 * the top, and y = row * cellHeight() is where a row of text begins. Where two pictures are
 * compared, an empty string from difference() means that they are alike.
 */
#include "tests/engine/glyphs/AnyOutput.h"

#include <gtest/gtest.h>

#include <string>

namespace cobaltine {

namespace {

using platform::Bitmap;

// Pixels are 0xAARRGGBB, so this is an opaque black and not an empty pixel.
constexpr std::uint32_t black = 0xFF000000;

TEST(TerminalPicture, LooksTheSamePaintedInPiecesAsAtOnce) {
    for (const char* const font : {"DejaVu Sans Mono", "Noto Sans Mono"}) {
        for (const double scale : pictureScales) {
            // Seeded from the scale, so a failure comes again in the next run with the same output
            // and at the same step.
            std::mt19937 random(static_cast<unsigned>(scale * 100));
            PaintedTerminal window({.cols = 20, .rows = 8}, scale, font, 11);
            window.caret.emplace();
            std::string output;
            for (int step = 0; step < 150; ++step) {
                const std::string text = anyOutput(random);
                output += text;
                window.feed(text);
                if (random() % 8 == 0) change(window, random);
                // About two steps in three end here, so the output and changes of several steps
                // come together before the next comparison.
                if (random() % 3 != 0) continue;
                const std::string found = difference(window.shown(), window.paintedAtOnce());
                ASSERT_EQ(found, "") << font << ", scale " << scale << ", step " << step << "\n"
                                     << testing::PrintToString(output);
            }
        }
    }
}

/// The first and last row of pixels that aren't black.
struct Extent {
    // Both stay at -1 when all pixels are black, which tests use to ask for an empty picture.
    int top = -1;
    int bottom = -1;

    explicit Extent(const Bitmap& bitmap) {
        for (int y = 0; y < bitmap.height(); ++y)
            for (int x = 0; x < bitmap.width(); ++x)
                if (bitmap.row(y)[x] != black) {
                    // Rows are walked from the top, so the first hit settles the top, while the
                    // bottom moves along with each later one.
                    if (top < 0) top = y;
                    bottom = y;
                }
    }
};

TEST(TerminalPicture, ShowsAccentsAboveTheirCellsAndTakesThemAway) {
    PaintedTerminal window({.cols = 4, .rows = 3}, 1, "DejaVu Sans Mono", 12);
    // The letter is in the second row, whose pixels begin at cellHeight(). A smaller top means
    // that the accent reaches into the row above.
    EXPECT_LT(Extent(window.shown("\x1b[2;1HÉ")).top, window.cellHeight());
    EXPECT_EQ(Extent(window.shown("\x1b[2;1He")).top / window.cellHeight(), 1);
    // Nothing at all may be left, neither in the cell nor above it, where the accent of the first
    // picture was.
    EXPECT_EQ(Extent(window.shown("\x1b[2;1H ")).top, -1);
}

TEST(TerminalPicture, ShowsWholeAccentsInTheFirstRow) {
    for (const double scale : pictureScales) {
        PaintedTerminal window({.cols = 4, .rows = 2}, scale);
        const Bitmap shown = window.shown("ЁЙÉÅ\r\nЁЙÉÅ");
        const platform::PixelRect row{0, 0, shown.width(), window.cellHeight()};
        // Both rows hold the same letters, so an accent cut off at the upper edge of the picture
        // would make the first row differ from the second.
        EXPECT_EQ(difference(cutOut(shown, row), cutOut(shown, {0, row.height, row.width, row.height})), "")
            << scale;
    }
}

TEST(TerminalPicture, KeepsLettersWithSignsBesideThemInTheirCells) {
    for (const char* const letter : {"യാ", "বা", "स्ते", "ण"}) {
        PaintedTerminal window({.cols = 6, .rows = 1}, 2);
        // The cursor goes back to the first cell, so that the caret will stand on the letter. The
        // bitmap is taken before there is a caret and shows the letter alone.
        const Bitmap shown = window.shown(std::string(letter) + "\x1b[1;1H");
        window.caret.emplace(TerminalPicture::Caret{.style = CursorStyle::steadyUnderline});
        window.paint();
        // Taking the layer away returns the pixels it covered. Their width tells how many cells
        // the letter has, without counting them here.
        const int cells = window.picture.setLayer(TerminalPicture::Layer::caret, std::nullopt).width;
        // One column of pixels beyond the cells is let pass for soft edges.
        const Extent beyond(cutOut(shown, {cells + 1, 0, shown.width() - cells - 1, shown.height()}));
        EXPECT_EQ(beyond.top, -1) << letter;
    }
}

TEST(TerminalPicture, LetsNoPileOfMarksReachFurtherThanHalfARow) {
    std::string pile = "a";
    for (int i = 0; i < 15; ++i) pile += "\u0301";
    for (const double scale : pictureScales) {
        PaintedTerminal window({.cols = 4, .rows = 5}, scale, "Noto Sans Mono");
        const Extent ink(window.shown("\x1b[3;1H" + pile));
        // With cells 20 pixels high the third row begins at 40, and the ink has to begin from 30
        // to 34: no higher than half a row, but by more than a quarter, or the marks would have
        // been lost.
        EXPECT_GE(ink.top, 2 * window.cellHeight() - window.cellHeight() / 2) << scale;
        EXPECT_LT(ink.top, 2 * window.cellHeight() - window.cellHeight() / 4) << scale;
        EXPECT_LT(ink.bottom, 3 * window.cellHeight());
    }
}

TEST(TerminalPicture, KeepsTheHalvesOfALineApart) {
    PaintedTerminal window({.cols = 8, .rows = 4}, 1.25);
    // ESC # 3 makes the second row the upper half of a line of double height, and ESC # 4 makes
    // the third row the lower half.
    const Bitmap whole = window.shown("\x1b[2;1H\x1b#3Ég\x1b[3;1H\x1b#4Ég");
    // Empties the third row and gives it back its single width, so that only the upper half is
    // left.
    const Bitmap upper = window.shown("\x1b[3;1H\x1b[2K\x1b#5");
    const int middle = 2 * window.cellHeight();
    EXPECT_EQ(difference(cutOut(whole, {0, 0, whole.width(), middle}),
                         cutOut(upper, {0, 0, whole.width(), middle})),
              "");
    // The upper half has ink down to its last row of pixels, so it was cut at the boundary and
    // doesn't merely end above it.
    EXPECT_EQ(Extent(upper).bottom, middle - 1);
    EXPECT_GT(Extent(whole).bottom, middle);
}

struct GroundCase {
    const char* what;
    const char* text;
    // Counts cells of single width: a blank of double width at the start of a line covers columns
    // 0 and 1.
    std::int64_t column;
    std::uint32_t color;
};

const GroundCase grounds[] = {
    {"the view's own colour", "ab", 1, black},
    {"a colour that was chosen", "\x1b[48;2;255;0;0m \x1b[m", 0, 0xFFFF0000},
    {"only that of its cells", "\x1b[48;2;255;0;0m \x1b[m", 1, black},
    {"both cells of a wide character", "\x1b[48;2;0;0;255m日\x1b[m", 1, 0xFF0000FF},
    {"an inverse blank", "\x1b[7m \x1b[m", 0, 0xFFFFFFFF},
    {"a character without a glyph", "\x1b[48;2;0;255;0m\u00AD\x1b[m", 0, 0xFF00FF00},
    {"a hidden one", "\x1b[8;48;2;0;255;0m█\x1b[m", 0, 0xFF00FF00},
    {"double width", "\x1b#6\x1b[48;2;255;0;0m \x1b[m", 1, 0xFFFF0000},
};

TEST(TerminalPicture, FillsCellsWithTheirColour) {
    for (const GroundCase& ground : grounds) {
        for (const double scale : pictureScales) {
            PaintedTerminal window({.cols = 4, .rows = 2}, scale);
            const Bitmap shown = window.shown(ground.text);
            // The upper left and the lower right pixel of the cell are checked, so a ground that
            // falls short at any edge is noticed.
            const int left = static_cast<int>(ground.column) * window.cellWidth();
            EXPECT_EQ(shown.row(0)[left], ground.color) << ground.what << ", scale " << scale;
            EXPECT_EQ(shown.row(window.cellHeight() - 1)[left + window.cellWidth() - 1], ground.color)
                << ground.what << ", scale " << scale;
        }
    }
}

TEST(TerminalPicture, ReplacesATranslucentGround) {
    PaintedTerminal window({.cols = 4, .rows = 2}, 1);
    window.view.appearance.effectiveBackgroundColor.alpha = 0.5;
    // The chosen colour is opaque even though the view's own ground isn't.
    EXPECT_EQ(window.shown("\x1b[48;2;255;0;0m ").row(0)[0], 0xFFFF0000);
    EXPECT_EQ(window.shown().row(0)[window.cellWidth()], 0x80000000);
    window.view.translucentCellBackgrounds = true;
    // Colours are multiplied by their alpha, so a red of one half is 0x80800000. Laid over the
    // ground instead of replacing it, it would have an alpha of 0.75, which is 0xC0.
    EXPECT_EQ(window.shown().row(0)[0], 0x80800000) << "as translucent as the view, not more so";
}

TEST(TerminalPicture, LaysLayersOverTheTextAndTakesThemAway) {
    using Layer = TerminalPicture::Layer;
    PaintedTerminal window({.cols = 4, .rows = 2}, 2);
    const Bitmap text = window.shown("text");
    const platform::Rect place{.x = 1, .y = 2, .width = 3, .height = 4};
    // Points count from the bottom and pixels from the top. At scale 2 the rectangle ends 2 + 4 =
    // 6 points above the bottom, so its first row of pixels is 12 from the end.
    const platform::PixelRect pixels{2, text.height() - 12, 6, 8};
    // Each call returns the pixels that it changed, also when only the opacity is new or the layer
    // goes away.
    EXPECT_EQ(window.picture.setLayer(Layer::bell, {{place, platform::Color{1, 0, 0}}}), pixels);
    EXPECT_EQ(window.picture.setLayerOpacity(Layer::bell, 0.5), pixels);
    const Bitmap shown = window.shown();
    // Red at half opacity over black gives 0x80. This is the last row of the layer, and the next
    // one down has to be black still.
    EXPECT_EQ(shown.row(pixels.maxY() - 1)[pixels.x], 0xFF800000);
    EXPECT_EQ(shown.row(pixels.maxY())[pixels.x], black);
    EXPECT_EQ(window.picture.setLayer(Layer::bell, std::nullopt), pixels);
    EXPECT_EQ(difference(window.shown(), text), "");
}

/// Pixels that are made large run into each other a little.
bool isNearly(std::uint32_t pixel, std::uint32_t color) {
    for (int shift = 0; shift < 32; shift += 8)
        if (std::abs(int(pixel >> shift & 0xFF) - int(color >> shift & 0xFF)) > 0x20) return false;
    return true;
}

// The picture has two by two pixels, so on two by two cells each pixel fills one cell. The z in
// the keys says how deep it lies: -1 is between the text and its backgrounds, -1073741825 beneath
// both.
struct PlacedPicture {
    const char* what;
    const char* keys;
    const char* text; ///< printed over the picture
    std::int64_t column;
    std::int64_t row;
    std::uint32_t color; ///< in the middle of the cell
};

/// The picture is red above green, and blue beside both.
const PlacedPicture pictures[] = {
    {"fills its cells", "c=2,r=2", "", 0, 0, 0xFFFF0000},
    {"from left to right", "c=2,r=2", "", 1, 0, 0xFF0000FF},
    {"from above", "c=2,r=2", "", 0, 1, 0xFF00FF00},
    {"and no others", "c=2,r=2", "", 2, 0, black},
    {"over the text", "c=2,r=2", "██", 0, 0, 0xFFFF0000},
    {"or under it", "c=2,r=2,z=-1", "██", 0, 0, 0xFFFFFFFF},
    {"but over backgrounds", "c=2,r=2,z=-1", "\x1b[7m  ", 0, 0, 0xFFFF0000},
    {"or under these, too", "c=2,r=2,z=-1073741825", "\x1b[7m  ", 0, 0, 0xFFFFFFFF},
    {"a part shows nothing from beyond its edges", "c=2,r=2,x=1,w=1,y=0,h=1", "", 0, 1, 0xFF0000FF},
};

TEST(TerminalPicture, LaysPicturesOnTheirCells) {
    for (const PlacedPicture& placed : pictures) {
        for (const double scale : pictureScales) {
            PaintedTerminal window({.cols = 4, .rows = 3}, scale);
            // C=1 leaves the cursor where it was, so the text that follows is printed over the
            // picture, and q=2 asks for no reply.
            const std::string command =
                std::string("\x1b_Ga=T,q=2,C=1,f=24,s=2,v=2,") + placed.keys + ";/wAAAAD/AP8AAAD/\x1b\\";
            const Bitmap shown = window.shown(command + placed.text);
            // The middle of a cell is farthest from the seams where the enlarged pixels mix.
            const int x = static_cast<int>(placed.column) * window.cellWidth() + window.cellWidth() / 2;
            const int y = static_cast<int>(placed.row) * window.cellHeight() + window.cellHeight() / 2;
            EXPECT_TRUE(isNearly(shown.row(y)[x], placed.color)) << placed.what << ", scale " << scale;
        }
    }
}

} // namespace

} // namespace cobaltine
