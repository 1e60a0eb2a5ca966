/*
 * Box drawing characters are tested in two ways. Whole frames are drawn at several scales and
 * window heights, and the ink is counted into connected pieces, so that a frame falling apart
 * between its cells shows up. Single glyphs are drawn into a bitmap of just one cell and compared
 * with a picture made of characters.
 */
#include "engine/glyphs/BoxDrawing.h"

#include "tests/engine/glyphs/Screen.h"

#include <gtest/gtest.h>
#include <string_view>

namespace cobaltine {
namespace {

constexpr platform::Color white{.red = 1, .green = 1, .blue = 1};

/// How many pieces the ink falls into; touching corners count as joined.
int pieces(const Screen& screen) {
    const int width = screen.bitmap.width();
    const int height = screen.bitmap.height();
    std::vector<bool> seen(std::size_t(width) * std::size_t(height));
    std::vector<std::pair<int, int>> open;
    // Enters a pixel if it lies inside, has ink and wasn't seen. It is marked when it is put on
    // the list, not when it is taken off, so each pixel gets there at most once.
    const auto visit = [&](int x, int y) {
        if (x < 0 || y < 0 || x >= width || y >= height || !screen.hasInk(x, y)) return false;
        const auto index = std::size_t(y) * std::size_t(width) + std::size_t(x);
        if (seen[index]) return false;
        seen[index] = true;
        open.emplace_back(x, y);
        return true;
    };
    int count = 0;
    // A pixel that can still be entered here belongs to no earlier piece. The inner loop then uses
    // up everything connected to it before the search goes on.
    for (int start = 0; start < width * height; ++start) {
        if (visit(start % width, start / width)) ++count;
        while (!open.empty()) {
            const auto [x, y] = open.back();
            open.pop_back();
            // The nine values give offsets from -1 to 1 in both directions: 0 is the upper left
            // neighbour, 8 the lower right one. The value 4 is the pixel itself, which was seen
            // already.
            for (int near = 0; near < 9; ++near) visit(x + near % 3 - 1, y + near / 3 - 1);
        }
    }
    return count;
}

void drawText(Screen& screen, std::span<const std::u32string_view> rows) {
    for (int row = 0; row < int(rows.size()); ++row) {
        std::vector<BoxDrawingRenderItem> items;
        for (const char32_t character : rows[std::size_t(row)]) {
            // The number of items so far is the column, so the first character goes to column 0.
            // Each row is drawn by a call of its own, as in a terminal, and must meet its
            // neighbours without knowing them.
            items.push_back({std::int64_t(items.size()), 1, character, white});
        }
        drawBoxDrawings(items, screen.canvas, screen.metrics, screen.rowOrigin(row));
    }
}

TEST(BoxDrawingTest, FramesHoldTogetherAtEveryScaleAndWindowHeight) {
    // The diagonals in the last frame meet at the corners of their cells, so they need the
    // diagonal steps in `pieces` to count as one.
    constexpr std::u32string_view frames[][3] = {
        {U"┌──┬─┐", U"│  │ │", U"└──┴─┘"},
        {U"╭────╮", U"│    │", U"╰────╯"},
        {U"┏━━┯━┓", U"┠──┼─┨", U"┗━━┷━┛"},
        {U"╱╲╱╲╱╲", U"╲╱╲╱╲╱", U"╱╲╱╲╱╲"},
    };
    for (const auto& frame : frames) {
        for (const double scale : scales) {
            for (int height = 60; height < 72; ++height) {
                Screen screen(scale, height);
                drawText(screen, frame);
                EXPECT_EQ(pieces(screen), 1) << screen;
            }
        }
    }
}

struct GlyphCase {
    char32_t character;
    int width;
    int height;
    int thickness;
    const char* expected; ///< rows from the top
};

// A heavy line is twice as thick as a light one: with a thickness of 1 it takes two of the seven
// rows. Double lines leave one pixel free between their strokes. Three dashes on 12 pixels get 2
// pixels each and half a gap at both ends, so the pattern goes on in the next cell; on 5 pixels
// there is no room for gaps and the line is solid. A letter draws nothing.
const GlyphCase glyphs[] = {
    {U'┼', 7, 7, 1, "...#...|...#...|...#...|#######|...#...|...#...|...#..."},
    // the light arms reach the far edges of the heavy line
    {U'┿', 7, 7, 1, "...#...|...#...|#######|#######|...#...|...#...|...#..."},
    {U'╔', 7, 7, 1, ".......|.......|..#####|..#....|..#.###|..#.#..|..#.#.."},
    {U'╝', 7, 7, 1, "..#.#..|..#.#..|###.#..|....#..|#####..|.......|......."},
    {U'╬', 7, 7, 1, "..#.#..|..#.#..|###.###|.......|###.###|..#.#..|..#.#.."},
    {U'╪', 7, 7, 1, "...#...|...#...|#######|...#...|#######|...#...|...#..."},
    // the arm stops within the upper stroke
    {U'╧', 7, 7, 1, "...#...|...#...|#######|.......|#######|.......|......."},
    {U'╢', 7, 7, 1, "..#.#..|..#.#..|..#.#..|###.#..|..#.#..|..#.#..|..#.#.."},
    {U'╽', 7, 7, 1, "...#...|...#...|...#...|..##...|..##...|..##...|..##..."},
    {U'╸', 7, 7, 1, ".......|.......|####...|####...|.......|.......|......."},
    {U'┄', 12, 2, 2, ".##..##..##.|.##..##..##."},
    {U'┄', 5, 3, 1, ".....|#####|....."},
    {U'╌', 12, 1, 1, "#####.#####."},
    {U'╎', 1, 20, 1, "#|#|#|#|#|#|#|#|.|.|#|#|#|#|#|#|#|#|.|."},
    {U'A', 3, 1, 1, "..."},
};

TEST(BoxDrawingTest, DrawsOnWholePixels) {
    for (const GlyphCase& test : glyphs) {
        platform::Bitmap bitmap(test.width, test.height);
        platform::Canvas canvas(bitmap);
        // Keeps faint edge pixels out, since any pixel that isn't 0 becomes a "#" below.
        canvas.setAntialiasing(false);
        const platform::Size size{double(test.width), double(test.height)};
        drawBoxDrawingGlyph(test.character, canvas, white, {.size = size, .baseThickness = test.thickness});
        std::string drawn;
        for (int y = 0; y < test.height; ++y) {
            if (y > 0) drawn += '|';
            for (int x = 0; x < test.width; ++x) drawn += bitmap.row(y)[x] == 0 ? '.' : '#';
        }
        // The character is turned into a number, as an output stream doesn't print a `char32_t`.
        EXPECT_EQ(drawn, test.expected) << "U+" << std::hex << std::uint32_t(test.character);
    }
}

} // namespace
} // namespace cobaltine
