/*
 * Checks which pictures ImageLayers finds for a row of the screen and how their bitmaps are shared
 * and cut. The tests feed kitty graphics sequences to a terminal, and imagesOf() copies a frame,
 * prepares the layers for a view of 10 by 4 cells and collects what the first row shows.
 */
#include "engine/glyphs/ImageLayers.h"

#include "tests/engine/frames/FrameFixture.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

namespace cobaltine {

namespace {

/// The pictures that the first row shows, from below.
RowImages imagesOf(FramedTerminal& terminal) {
    terminal.frame();
    RowImages images;
    terminal.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
        const CellPixels cell(*snapshot.renderContext);
        const platform::PixelRect view{0, 0, 10 * cell.width, 4 * cell.height};
        ImageLayers layers;
        layers.prepare(snapshot, cell, view);
        const PictureRow place(0, RenderLineMode::single, cell, view.width);
        layers.find(*snapshot.rows[0], 0, place, {}, images);
    });
    return images;
}

std::string placement(int identifier, const std::string& keys) {
    // C=1 keeps the cursor in place, so pictures fed one after another pile up on the same cell.
    // The data is 12 bytes in base64, three for each of the 2 by 2 pixels.
    return "\x1b_Ga=T,q=2,C=1,f=24,s=2,v=2,i=" + std::to_string(identifier) + "," + keys +
           ";/wAAAAD/AP8AAAD/\x1b\\";
}

TEST(ImageLayers, ShowNoMoreOfAPileThanItsUppermostPictures) {
    FramedTerminal terminal;
    std::string pile;
    // Odd pictures lie above the text and even ones below it. The 16 uppermost are thus the odd
    // ones from 9 to 39.
    for (int i = 1; i <= 40; ++i) pile += placement(i, "c=10,r=4,z=" + std::to_string(i % 2 ? i : -i));
    terminal.feed(pile);
    const RowImages images = imagesOf(terminal);
    EXPECT_EQ(images.size(), 16U);
    for (const RowImage& image : images) EXPECT_EQ(image.layer, ImageLayer::overText);
}

TEST(ImageLayers, ShareThePixelsOfAPictureThatIsShownOften) {
    FramedTerminal terminal;
    terminal.feed(placement(7, "c=1,r=1"));
    // a=p shows the stored picture 7 again without sending its pixels, nine times beside the
    // first.
    for (int column = 2; column <= 10; ++column)
        terminal.feed("\x1b[1;" + std::to_string(column) + "H\x1b_Ga=p,q=2,C=1,i=7,c=1,r=1\x1b\\");
    const RowImages images = imagesOf(terminal);
    ASSERT_EQ(images.size(), 10U);
    std::set<const platform::Bitmap*> bitmaps;
    for (const RowImage& image : images) bitmaps.insert(image.bitmap.get());
    EXPECT_EQ(bitmaps.size(), 1U);
}

TEST(ImageLayers, CutAHugePictureToTheView) {
    FramedTerminal terminal;
    terminal.feed(placement(1, "c=900,r=900"));
    const RowImages images = imagesOf(terminal);
    ASSERT_EQ(images.size(), 1U);
    // 900 columns would need thousands of pixels; the view is only ten cells wide.
    EXPECT_LT(images[0].bitmap->width(), 200);
}

} // namespace

} // namespace cobaltine
