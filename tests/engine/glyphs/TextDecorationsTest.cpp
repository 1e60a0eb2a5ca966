/*
 * Paints lines of every style under blanks, or under letters, and measures their ink pixel by
 * pixel. Most tests hand a check to forLines(), which runs it for two fonts at each scale; the
 * check gets the finished bitmap with the edges of the decorated cells and asks for inked rows or
 * for the lengths of strokes. The text is small, so a line has few pixels to be sharp, even or
 * double in.
 */
#include "tests/engine/glyphs/PaintedTerminal.h"

#include <gtest/gtest.h>

#include <set>
#include <vector>

namespace cobaltine {

namespace {

using platform::Bitmap;

/// Lines under four blanks from the second column on, at sizes and fonts where they would be lost.
struct Lines {
    // Seven columns and three rows leave an empty cell or row on each side of the blanks, where
    // ink that strays would show.
    Lines(const char* sgr, double scale, const char* font)
        : window({.cols = 7, .rows = 3}, scale, font, 9),
          left(window.cellWidth()),
          right(5 * window.cellWidth()),
          top(window.cellHeight()),
          bottom(2 * window.cellHeight()),
          bitmap(window.shown(std::string("\x1b[2;2H\x1b[") + sgr + "m    \x1b[m")) {}

    // Alpha is left out, since the black ground is opaque and would count as ink.
    bool hasInk(int x, int y) const { return (bitmap.row(y)[x] & 0xFFFFFF) != 0; }

    /// Rows of pixels with any ink.
    std::vector<int> inkedRows() const {
        std::vector<int> rows;
        for (int y = 0; y < bitmap.height(); ++y)
            for (int x = 0; x < bitmap.width(); ++x)
                if (hasInk(x, y)) {
                    rows.push_back(y);
                    break;
                }
        return rows;
    }
    /// How long the strokes and gaps of a row are, the last one left out.
    std::vector<int> lengths(int y) const {
        // Starts with the pixel at the left edge as a run of one. Strokes and gaps take turns, but
        // which comes first isn't told: two inked pixels, two blank and two inked give {2, 2}.
        std::vector<int> found{1};
        for (int x = left + 1; x < right; ++x) {
            if (hasInk(x, y) == hasInk(x - 1, y))
                ++found.back();
            else
                found.push_back(1);
        }
        // The last run is cut off by the right edge, so its length says nothing.
        found.pop_back();
        return found;
    }

    // Members are initialized in the order they are declared in, and all below are measured or
    // painted with the window, so it has to stay first.
    PaintedTerminal window;
    int left;
    int right;
    int top;
    int bottom;
    Bitmap bitmap;
};

template <typename Check>
void forLines(const char* sgr, Check check) {
    for (const char* const font : {"DejaVu Sans Mono", "Noto Sans Mono"}) {
        for (const double scale : pictureScales) {
            SCOPED_TRACE(std::string(sgr) + ", " + font + ", scale " + std::to_string(scale));
            check(Lines(sgr, scale, font));
        }
    }
}

TEST(TextDecorations, StayWithinTheirCells) {
    for (const char* const sgr : {"4", "4:2", "4:3", "4:4", "4:5", "9"}) {
        forLines(sgr, [](const Lines& lines) {
            const std::vector<int> rows = lines.inkedRows();
            ASSERT_FALSE(rows.empty());
            EXPECT_GE(rows.front(), lines.top);
            EXPECT_LT(rows.back(), lines.bottom);
            for (const int y : rows) {
                // Looks at one pixel on either side: right is the first column beyond the last
                // blank.
                EXPECT_FALSE(lines.hasInk(lines.left - 1, y));
                EXPECT_FALSE(lines.hasInk(lines.right, y));
            }
        });
    }
}

TEST(TextDecorations, StraightLinesAreWholeAndSharp) {
    for (const char* const sgr : {"4", "4:2", "9"}) {
        forLines(sgr, [](const Lines& lines) {
            for (const int y : lines.inkedRows())
                for (int x = lines.left; x < lines.right; ++x)
                    ASSERT_EQ(lines.bitmap.row(y)[x], 0xFFFFFFFF) << x << ' ' << y;
        });
    }
}

TEST(TextDecorations, AnUnderlineDoesntTouchTheLetters) {
    for (const double scale : pictureScales) {
        PaintedTerminal window({.cols = 3, .rows = 1}, scale);
        const Bitmap shown = window.shown("\x1b[4mHHH");
        const auto isFull = [&](int y) {
            return std::ranges::all_of(std::span(shown.row(y), std::size_t(shown.width())),
                                       [](std::uint32_t pixel) { return pixel == 0xFFFFFFFF; });
        };
        // The letters have gaps between them, so the first row that is white from edge to edge is
        // the underline.
        int line = 0;
        while (line < shown.height() && !isFull(line)) ++line;
        ASSERT_LT(line, shown.height());
        // H has nothing below the baseline, so an entirely black row right above the line proves a
        // gap.
        for (int x = 0; x < shown.width(); ++x) EXPECT_EQ(shown.row(line - 1)[x], 0xFF000000) << scale;
    }
}

TEST(TextDecorations, ADoubleLineStaysTwo) {
    forLines("4:2", [](const Lines& lines) {
        const std::vector<int> rows = lines.inkedRows();
        // From first to last there are more rows than have ink, so some between them are empty:
        // rows 10 and 12 span three but are two.
        EXPECT_GT(rows.back() - rows.front() + 1, std::ssize(rows));
        // Two lines of the same thickness have an even number of rows.
        EXPECT_EQ(rows.size() % 2, 0U);
    });
}

TEST(TextDecorations, DotsAndDashesAreAsLongAsTheirGaps) {
    forLines("4:4", [](const Lines& lines) {
        const std::vector<int> found = lines.lengths(lines.inkedRows().front());
        // The first one may have begun in the cell before.
        EXPECT_EQ(std::set(found.begin() + 1, found.end()).size(), 1U);
        // Without this a line with hardly any gaps would pass, as a single length is equal to
        // itself.
        EXPECT_GT(found.size(), 8U);
    });
    forLines("4:5", [](const Lines& lines) {
        const std::vector<int> found = lines.lengths(lines.inkedRows().front());
        EXPECT_EQ(std::set(found.begin() + 1, found.end()).size(), 1U);
        // A dash of one pixel would look like a dot.
        EXPECT_GE(found.back(), 2);
    });
}

TEST(TextDecorations, AWaveHasNoGapAndMoreThanOneHeight) {
    forLines("4:3", [](const Lines& lines) {
        const std::vector<int> rows = lines.inkedRows();
        EXPECT_GE(rows.size(), 3U);
        // Each column needs ink in some row, though not in the same one.
        for (int x = lines.left; x < lines.right; ++x)
            EXPECT_TRUE(std::ranges::any_of(rows, [&](int y) { return lines.hasInk(x, y); })) << x;
        // More than two whole runs in the top row mean at least two strokes there: the wave comes
        // up again and isn't a single bump.
        EXPECT_GT(lines.lengths(rows.front()).size(), 2U);
    });
}

} // namespace

} // namespace cobaltine
