/*
 * Inserts pictures into a terminal and checks the cells they cover, the pixels they keep and the
 * limit on the pixels of all of them together. placed() turns a placement into a short text, so
 * that size, position and the cursor's line can be compared at once. The terminal is 20 columns
 * wide and a cell measures 10 by 20 pixels, from which the expected numbers follow.
 */
#include "tests/engine/graphics/PictureHost.h"

#include <gtest/gtest.h>

using namespace cobaltine;

namespace {

using Unit = ImageSizeRequest::Unit;
using Placement = TerminalDelegate::ImagePlacement;

/// "columns*rows from column,row; lines" of a picture of 100 by 50 pixels.
std::string placed(const Placement& placement, double scale = 1, InlineImage image = {}) {
    PictureHost host;
    host.scale = scale;
    // An image without pixels is replaced by the default one, whose 100 * 50 * 4 bytes make
    // 20,000.
    if (image.picture.rgba.empty()) image = {{100, 50, std::vector<std::uint8_t>(20'000, 255)}, 100, 50};
    insertInlineImage(*host.terminal, std::move(image), placement, host.screen());
    const auto bands = rasterImagePlacements(*host.terminal);
    if (bands.empty()) return "nothing";
    const auto number = [](double value) {
        std::string text = std::to_string(value);
        // std::to_string writes six decimals: 2.500000 becomes 2.5, while 10.000000 is first cut
        // to "10." and then loses its point.
        text.erase(text.find_last_not_of('0') + 1);
        return text.ends_with('.') ? text.substr(0, text.size() - 1) : text;
    };
    double rows = 0;
    // The heights of the bands add up to that of the picture, and the first band gives its upper
    // left corner.
    for (const auto& [row, band] : bands) rows += band.rows;
    const TerminalImage& first = bands[0].band;
    return number(first.cols) + "*" + number(rows) + " from " +
           number(static_cast<double>(first.col) + first.left) + "," +
           number(static_cast<double>(bands[0].row) + first.top) + "; " +
           std::to_string(host.terminal->buffer().yBase() + host.terminal->buffer().y());
}

InlineImage picture(std::int64_t width, std::int64_t height) {
    return {{width, height, std::vector<std::uint8_t>(static_cast<std::size_t>(width * height * 4), 255)},
            static_cast<double>(width),
            static_cast<double>(height)};
}

} // namespace

TEST(InlineImages, getTheSizeThatAProgramAskedFor) {
    EXPECT_EQ(placed({}), "10*2.5 from 0,0; 3");
    EXPECT_EQ(placed({}, 2), "10*2.5 from 0,0; 3") << "pixel by pixel at every scale";
    // Four cells are 40 pixels; at 2 to 1 the height is 20 pixels, which is one row.
    EXPECT_EQ(placed({.width = {Unit::cells, 4}, .height = {}}), "4*1 from 0,0; 1");
    EXPECT_EQ(placed({.width = {}, .height = {Unit::pixels, 20}}), "4*1 from 0,0; 1");
    EXPECT_EQ(placed({.width = {Unit::percent, 50}, .height = {}}), "10*2.5 from 0,0; 3");
    EXPECT_EQ(placed({.width = {Unit::cells, 4}, .height = {Unit::cells, 3}, .preserveAspectRatio = false}),
              "4*3 from 0,0; 3");
    // The box is 40 by 60 pixels and the picture fits into it at 40 by 20, so it takes one of
    // three rows and (3 - 1) / 2 = 1 row stays free above it.
    EXPECT_EQ(placed({.width = {Unit::cells, 4}, .height = {Unit::cells, 3}}), "4*1 from 0,1; 3")
        << "whole, and in the middle";
    EXPECT_EQ(placed({.width = {Unit::cells, 10}, .height = {Unit::cells, 1}}), "4*1 from 3,0; 1");
    // 400 pixels shrink to the 200 of 20 columns, and 100 to 50, which is 2.5 rows.
    EXPECT_EQ(placed({}, 1, picture(400, 100)), "20*2.5 from 0,0; 3") << "no wider than the terminal";
}

TEST(InlineImages, keepNoMorePixelsThanTheyShow) {
    const auto kept = [](const InlineImage& image, const Placement& placement) {
        PictureHost host;
        insertInlineImage(*host.terminal, image, placement, host.screen());
        const auto band = rasterImagePlacements(*host.terminal).at(0).band;
        return std::pair(band.image->width(), band.image->height());
    };
    using Size = std::pair<std::int64_t, std::int64_t>;
    EXPECT_EQ(kept(picture(100, 50), {}), Size(100, 50));
    EXPECT_EQ(kept(picture(800, 80), {}), Size(200, 20));
    // A picture shown larger than it is keeps its own few pixels.
    EXPECT_EQ(kept(picture(1, 1), {.width = {Unit::pixels, 4000}, .height = {}}), Size(1, 1));
}

TEST(InlineImages, loseTheOldestPixelsBeyondALimit) {
    PictureHost host;
    std::vector<std::shared_ptr<TerminalRasterImage>> all;
    for (std::uint32_t id = 0; id < 3; ++id) {
        all.push_back(std::make_shared<TerminalRasterImage>(id, platform::Bitmap(4096, 4096)));
        insertRasterImage(*host.terminal, all.back(),
                          {.cellWidth = 10, .cellHeight = 20, .width = {Unit::cells, 1}, .height = {}});
    }
    // The vector still owns all three objects; what goes is the pixels of the first one, and its
    // placement with them.
    EXPECT_FALSE(all[0]->pixels());
    EXPECT_TRUE(all[1]->pixels() && all[2]->pixels());
    EXPECT_EQ(rasterImagePlacements(*host.terminal).size(), 2u);
}
