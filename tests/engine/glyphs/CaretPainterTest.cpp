/*
 * The caret is checked in painted windows, on the pixels it leaves. A block caret must look like
 * the same cell written inverse, so two windows are painted and the cell is cut out of both.
 * Further tests look at single pixels: where the caret stands on a line of double width, which
 * colour it takes on an inverse cell, and how thick its strokes are at different scales.
 */
#include "tests/engine/glyphs/PaintedTerminal.h"

#include <gtest/gtest.h>

namespace cobaltine {

namespace {

using platform::Bitmap;

struct CaretCase {
    const char* what;
    const char* before; ///< sets the line up
    const char* character;
    // How many ordinary cells the caret covers; a letter on a line of double size takes two.
    int columns;
};

const CaretCase characters[] = {
    {"a letter", "", "g", 1},
    {"a letter with its mark", "", "а́", 1},
    {"a sign that could be a coloured picture", "", "☺", 1},
    {"a coloured picture", "", "😀", 2},
    {"a wide character", "", "日", 2},
    {"a box line", "", "┼", 1},
    {"a separator", "", "\uE0B0", 1},
    {"a letter of double width", "\x1b#6", "g", 2},
    {"the upper half of a letter", "\x1b#3", "É", 2},
    {"the lower half", "\x1b#4", "g", 2},
    {"bold and struck out", "\x1b[1;4;9m", "x", 1},
};

/// A white block with black text is what an inverse cell looks like.
TEST(CaretPainter, ABlockShowsWhatTheRowShows) {
    for (const CaretCase& test : characters) {
        for (const double scale : pictureScales) {
            const std::string start = std::string("\x1b[2;1H") + test.before;
            PaintedTerminal plain({.cols = 8, .rows = 3}, scale);
            // Only this window gets a caret. The other one has to reach the same picture with
            // style sequences alone.
            plain.caret.emplace();
            const Bitmap shown = plain.shown(start + "  " + test.character + "\x1b[2;3H");

            PaintedTerminal inverse({.cols = 8, .rows = 3}, scale);
            // The character is written inverse, but without underline and strikethrough, because
            // the block doesn't show those lines. Bold stays on.
            const Bitmap expected =
                inverse.shown(start + "  \x1b[24;29;7m" + test.character + "\x1b[27m\x1b[2;3H");
            // Sets line attributes apart from the style sequence of the last case, which starts
            // with a bracket. On such a line the two spaces before the character are twice as
            // wide, so the "g" lies between 4 and 6 cell widths instead of starting at 2.
            const bool isWide = std::string_view(test.before).starts_with("\x1b#");
            const platform::PixelRect cell{2 * plain.cellWidth() * (isWide ? 2 : 1), plain.cellHeight(),
                                           test.columns * plain.cellWidth(), plain.cellHeight()};
            EXPECT_EQ(difference(cutOut(shown, cell), cutOut(expected, cell)), "")
                << test.what << ", scale " << scale;
        }
    }
}

TEST(CaretPainter, StaysInSightBehindTheEndOfALargeLine) {
    PaintedTerminal window({.cols = 8, .rows = 2}, 1);
    window.caret.emplace();
    // A line of double width has room for four letters in eight columns, so column 7 lies behind
    // its end. The caret must stay on the last letter: the last two cell widths are white, and the
    // pixel before them is black.
    const Bitmap shown = window.shown("\x1b#6\x1b[1;7H");
    EXPECT_EQ(shown.row(0)[shown.width() - 1], 0xFFFFFFFF);
    EXPECT_EQ(shown.row(0)[shown.width() - 2 * window.cellWidth() - 1], 0xFF000000);
}

TEST(CaretPainter, TurnsItsColoursAroundOnAnInverseCell) {
    using enum CursorStyle;
    for (const CursorStyle style : {steadyBlock, steadyUnderline, steadyBar}) {
        PaintedTerminal window({.cols = 4, .rows = 2}, 1);
        window.caret = TerminalPicture::Caret{.style = style};
        const Bitmap shown = window.shown("\x1b[7m \x1b[m\x1b[1;1H");
        // The lower left pixel belongs to the block, the underline and the bar alike, so one look
        // serves all three. The cell itself is white here, so the caret must be black.
        EXPECT_EQ(shown.row(window.cellHeight() - 1)[0], 0xFF000000);
    }
}

struct ShapeCase {
    CursorStyle style;
    bool hasFocus;
    double scale;
    int thickness;
};

/// How many white pixels there are from the cell's lower left corner to the right and upwards.
TEST(CaretPainter, DrawsWholePixels) {
    using enum CursorStyle;
    // The thickness is in whole pixels of the screen. A bar of 2 at scale 1 would be 2.5 at 1.25
    // and becomes 3, while the outline without focus stays at 2 there.
    const ShapeCase shapes[] = {
        {steadyBar, true, 1, 2},       {steadyBar, true, 1.25, 3},      {steadyBar, true, 2, 4},
        {steadyUnderline, true, 1, 2}, {steadyUnderline, true, 1.5, 3}, {steadyBlock, false, 1, 2},
        {steadyBlock, false, 1.25, 2}, {steadyBar, false, 2, 3},
    };
    for (const ShapeCase& shape : shapes) {
        PaintedTerminal window({.cols = 4, .rows = 2}, shape.scale);
        window.caret = TerminalPicture::Caret{.style = shape.style, .hasFocus = shape.hasFocus};
        const Bitmap shown = window.shown("\x1b[1;2H");
        // The cursor is in the second column, so its cell starts one cell width from the left.
        // Counting to the right at half height and upwards at half width keeps each count clear of
        // the other stroke.
        const int left = window.cellWidth();
        const int middle = window.cellHeight() / 2;
        const auto white = [&](int x, int y) { return shown.row(y)[x] == 0xFFFFFFFF; };
        int right = 0;
        while (white(left + right, middle)) ++right;
        int up = 0;
        while (white(left + window.cellWidth() / 2, window.cellHeight() - 1 - up)) ++up;
        // Without focus, any style becomes an outline, which has both a side and a foot. With
        // focus, the bar has only the side and the underline only the foot.
        const bool hasSide = !shape.hasFocus || shape.style == steadyBar;
        const bool hasFoot = !shape.hasFocus || shape.style == steadyUnderline;
        EXPECT_EQ(right, hasSide ? shape.thickness : 0) << int(shape.style) << ' ' << shape.scale;
        EXPECT_EQ(up, hasFoot ? shape.thickness : 0) << int(shape.style) << ' ' << shape.scale;
    }
}

} // namespace

} // namespace cobaltine
