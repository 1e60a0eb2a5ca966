/*
 * Checks sixel images from their data to their place in the text. The first test calls the decoder
 * directly and looks at size and last pixel. The others feed whole sequences to a PictureHost and
 * read back the bands, the strips of a picture that belong to one text row each, after scrolling,
 * repainting and resizing.
 */
#include "engine/graphics/SixelDcsHandler.h"
#include "tests/engine/graphics/PictureHost.h"

#include <gtest/gtest.h>

using namespace cobaltine;

namespace {

std::optional<platform::Picture> decoded(std::string_view text, const SixelLimits& limits = {}) {
    // All 16 colours are the same, so a pixel in any other colour must come from a definition in
    // the data.
    const std::vector<std::uint32_t> colors(16, 0xFF334455);
    return decodeSixel({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}, colors, limits);
}

} // namespace

TEST(Sixel, hasASizeAndColours) {
    struct SixelCase {
        std::string_view data;
        std::int64_t width;
        std::int64_t height;
        std::uint32_t lastPixel; ///< alpha, blue, green, red
    };
    // A width of 0 means that no picture is expected. Hues start at blue: 0 is blue, 120 red and
    // 240 green. Grey of 40 percent gives 0.4 * 255 = 102, or 0x66. The backslash in "?\?-@" keeps
    // the compiler from reading a trigraph; its two empty columns and one pixel below make 2 by 7.
    const SixelCase cases[] = {
        {"#1;2;100;0;0", 0, 0, 0},
        {"#1;2;100;0;0#1~", 1, 6, 0xFF0000FF},
        {"~", 1, 6, 0xFF334455},
        {"#300~", 1, 6, 0},
        {"#2000;2;0;100;0~", 1, 6, 0xFF00FF00},
        {"#1;1;0;50;100~", 1, 6, 0xFFFF0000},
        {"#1;1;120;50;100~", 1, 6, 0xFF0000FF},
        {"#1;1;240;50;100~", 1, 6, 0xFF00FF00},
        {"#1;1;90;40;0~", 1, 6, 0xFF666666},
        {"!3~", 3, 6, 0xFF334455},
        {"!0~", 1, 6, 0xFF334455},
        {"!~", 1, 6, 0xFF334455},
        {"?\?-@", 2, 7, 0},
        {"\"1;1;800;600~", 1, 6, 0xFF334455},
        {"~$#1;2;0;0;100@", 1, 6, 0xFF334455},
        {"~#x~~~", 1, 6, 0xFF334455},
        {"!16777217~", 0, 0, 0},
        {"!99999999999999999999~", 0, 0, 0},
        {"!10001~", 0, 0, 0},
    };
    for (const SixelCase& expected : cases) {
        const auto picture = decoded(expected.data);
        ASSERT_EQ(picture.has_value(), expected.width > 0) << expected.data;
        if (!picture) continue;
        EXPECT_EQ(std::pair(picture->width, picture->height), std::pair(expected.width, expected.height))
            << expected.data;
        std::uint32_t last = 0;
        // The last four bytes are the lower right pixel, copied because they need not be aligned
        // for a 32-bit read.
        std::memcpy(&last, picture->rgba.data() + picture->rgba.size() - 4, 4);
        EXPECT_EQ(last, expected.lastPixel) << expected.data;
    }
    // The picture has just 600 pixels, but painting it twice writes 1200.
    EXPECT_FALSE(decoded("!100~$!100~", {.maximumPixelWrites = 1000})) << "painting over itself without end";
}

TEST(Sixel, standsInTheTextWithItsLines) {
    PictureHost host;
    // Four strips of 6 make 24 pixels: one row of 20 and 4 more, a fifth of the next row. 40
    // pixels take 4 columns.
    host.feed("ab\033Pq#1;2;100;0;0#1!40~-!40~-!40~-!40~\033\\c");
    const auto bands = rasterImagePlacements(*host.terminal);
    ASSERT_EQ(bands.size(), 2u);
    EXPECT_EQ(bands[0].band.col, 2);
    EXPECT_EQ(bands[0].band.cols, 4);
    EXPECT_EQ(bands[0].band.rows, 1);
    EXPECT_NEAR(bands[1].band.rows, 0.2, 1e-9);
    EXPECT_EQ(bands[1].band.sourceY, 20);
    // The picture covers rows 0 and 1 from column 2; the c is written below it and moves the
    // cursor on to 3.
    EXPECT_EQ(host.terminal->getCursorLocation(), (Position{3, 2})) << "below the picture, where it began";

    // Four line feeds from row 2 of 6 scroll by one, which takes the first band away and brings
    // the second to row 0.
    host.feed("\r\n\n\n\n");
    const auto scrolled = rasterImagePlacements(*host.terminal);
    ASSERT_EQ(scrolled.size(), 1u);
    EXPECT_EQ(scrolled[0].row, 0);
    EXPECT_NEAR(scrolled[0].band.rows, 0.2, 1e-9);
}

TEST(Sixel, ofAFilmTakesTheLastFramesPlace) {
    PictureHost host;
    for (int frame = 0; frame < 100; ++frame) host.feed("\033[H\033Pq#1;2;100;0;0#1!40~-!40~-!40~\033\\");
    // 18 pixels fit into one row, and each frame covers the one before, which can then go.
    EXPECT_EQ(rasterImagePlacements(*host.terminal).size(), 1u);
    for (int frame = 0; frame < 100; ++frame) host.feed("\033[H\033Pq!9?!20@\033\\"); // with gaps
    // The first 9 columns are empty, so older frames are not covered and pile up, but to no more
    // than 32.
    EXPECT_EQ(rasterImagePlacements(*host.terminal).size(), 32u);
}

TEST(Sixel, staysWholeBehindTextThatIsWrappedAnew) {
    PictureHost host;
    // 8 strips of 6 make 48 pixels, which need three rows.
    host.feed(std::string(30, 'x') + "\033Pq!9~-!9~-!9~-!9~-!9~-!9~-!9~-!9~\033\\end");
    for (const std::int64_t cols : {20, 40, 8, 20}) {
        host.terminal->resize({.cols = cols, .rows = 12});
        // The division rounds up: 30 letters at 8 columns take 4 rows, so the last is row 3 and
        // the bands stand on 3, 4 and 5.
        const std::int64_t lastOfText = (30 + cols - 1) / cols - 1;
        std::vector<std::int64_t> rows;
        for (const TerminalRasterPlacement& band : rasterImagePlacements(*host.terminal))
            rows.push_back(band.row);
        EXPECT_EQ(rows, (std::vector{lastOfText, lastOfText + 1, lastOfText + 2})) << cols;
    }
}
