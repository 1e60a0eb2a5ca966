/*
 * Checks how placeholder characters in the text become pieces of a virtual Kitty image. Text goes
 * through a PictureHost, a snapshot is taken, and the source and destination rectangles of the
 * pieces are compared. Colours name the image and the placement, combining marks the row and
 * column.
 */
#include "engine/graphics/KittyPlaceholders.h"
#include "tests/engine/graphics/PictureHost.h"

#include <gtest/gtest.h>

using namespace cobaltine;

#define CELL "\U0010EEEE"

TEST(KittyPlaceholders, leaveOutWhatTheirNeighbourSays) {
    PictureHost host;
    host.command("a=T,i=5,U=1,c=3,r=2,s=30,v=40", pixels(1200));
    const auto pieces = [&](std::string_view text) {
        // Home and erase leave the colours set, so an underline colour carries over into the next
        // call until 59 resets it.
        host.feed("\033[H\033[0K").feed(text);
        std::string shown;
        for (const auto& piece : visibleKittyPlaceholderPlacements(
                 *host.terminal, kittyGraphicsRenderSnapshot(*host.terminal), {10, 20}))
            shown += "(" + std::to_string(int(piece.source.x)) + "," + std::to_string(int(piece.source.y)) +
                     " at " + std::to_string(int(piece.destination.x)) + ")";
        return shown;
    };
    EXPECT_EQ(pieces("\033[38;5;5m" CELL "\u0305\u0305" CELL CELL), "(0,0 at 0)(10,0 at 10)(20,0 at 20)");
    // U+030D stands for 1: row 1, column 1 starts at 10,20, and the next cell counts on to column
    // 2.
    EXPECT_EQ(pieces("\033[38;2;0;0;5m" CELL "\u030D\u030D" CELL "\u030D"), "(10,20 at 0)(20,20 at 10)");
    EXPECT_EQ(pieces("\033[38;5;5m" CELL "x" CELL), "(0,0 at 0)(0,0 at 20)");
    EXPECT_EQ(pieces("\033[38;5;5m" CELL "\033[58;5;3m" CELL), "(0,0 at 0)") << "no placement has that name";
    EXPECT_EQ(pieces("\033[59m\033[38;5;5m" CELL "\u0305\u0305\u030D"), "") << "image 0x01000005";
    EXPECT_EQ(pieces("\033[38;5;5m" CELL "\u0312\u0305"), "") << "below the placement";
}

TEST(KittyPlaceholders, fitTheImageIntoItsCells) {
    PictureHost host;
    host.command("a=T,i=5,U=1,c=1,r=1,s=100,v=100", pixels(10'000));
    host.feed("\033[38;5;5m" CELL);
    const auto pieces = visibleKittyPlaceholderPlacements(
        *host.terminal, kittyGraphicsRenderSnapshot(*host.terminal), {10, 20});
    ASSERT_EQ(pieces.size(), 1u);
    // 100 pixels shrink to the cell's width of 10; of its height of 20, 10 are left and split
    // evenly, 5 above.
    EXPECT_EQ(pieces[0].destination, (TerminalKittyPlaceholderRect{0, 5, 10, 10}));
    EXPECT_EQ(pieces[0].source, (TerminalKittyPlaceholderRect{0, 0, 100, 100}));
}
