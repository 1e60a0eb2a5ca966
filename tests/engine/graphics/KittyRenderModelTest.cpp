/*
 * Checks the render snapshot: the rows reported as changed, the pixels it keeps and the order of
 * its placements. Commands go to a PictureHost, whose terminal is then read into a snapshot. The
 * first test updates one snapshot again and again, so its expectations depend on the steps before;
 * the others take fresh ones.
 */
#include "tests/engine/graphics/PictureHost.h"

#include <gtest/gtest.h>
#include <set>

using namespace cobaltine;

TEST(KittyRenderModel, tellsTheRowsThatLookDifferent) {
    PictureHost host;
    KittyGraphicsRenderSnapshot snapshot;
    std::int64_t top = 0;
    using Rows = std::set<std::int64_t>;
    const auto changed = [&] {
        Rows rows;
        const bool viewMoved = std::exchange(top, host.terminal->buffer().yDisp()) != top;
        updateKittyGraphicsRenderSnapshot(snapshot, *host.terminal, viewMoved, [&](auto first, auto last) {
            for (auto row = first; row <= last; ++row) rows.insert(row);
        });
        return rows;
    };
    EXPECT_EQ(changed(), Rows{});
    host.feed("\r\n");
    host.command("a=T,i=1,p=1,C=1,s=10,v=40", pixels(400));
    // 10 by 40 pixels fill two cells of 20 in height, from the cursor's row 1 on.
    EXPECT_EQ(changed(), (Rows{1, 2}));
    EXPECT_EQ(changed(), Rows{});
    host.command("i=2,s=10,v=40", pixels(400));
    EXPECT_EQ(changed(), Rows{}) << "nothing shows it";
    host.feed("\033[5H");
    host.command("a=p,i=2,C=1");
    EXPECT_EQ(changed(), (Rows{4, 5}));
    host.command("a=f,i=1,r=1,s=1,v=1", "xxxx");
    EXPECT_EQ(changed(), (Rows{1, 2})) << "other pixels";
    host.command("a=d,d=i,i=2");
    EXPECT_EQ(changed(), (Rows{4, 5}));
    host.feed("\033[6H\n");
    // The line feed on the last row scrolls by one: rows 1 and 2 become 0 and 1, and both places
    // need drawing.
    EXPECT_EQ(changed(), (Rows{0, 1, 2})) << "where it was and where it is";
}

TEST(KittyRenderModel, keepsWhatItShowsWhileTheImageChanges) {
    PictureHost host;
    host.command("a=T,i=1,s=1,v=1", "abcd");
    const KittyGraphicsRenderSnapshot before = kittyGraphicsRenderSnapshot(*host.terminal);
    // X=1 overwrites the pixel instead of blending it, so the new first byte is exactly 'w'.
    host.command("a=f,i=1,r=1,X=1,s=1,v=1", "wxyz");
    const KittyGraphicsRenderSnapshot after = kittyGraphicsRenderSnapshot(*host.terminal);
    EXPECT_EQ(before.imagesById.at(1).rgba->front(), 'a');
    EXPECT_EQ(after.imagesById.at(1).rgba->front(), 'w');
    EXPECT_NE(before.imagesById.at(1).contentGeneration, after.imagesById.at(1).contentGeneration);
}

TEST(KittyRenderModel, putsPlacementsIntoTheirOrder) {
    PictureHost host;
    host.command("i=1,s=10,v=20", pixels(200));
    for (const char* put : {"a=p,i=1,p=1,z=1", "a=p,i=1,p=2,z=-1", "a=p,i=1,p=3,z=1"}) host.command(put);
    std::vector<std::uint32_t> order;
    for (const auto& placement : kittyGraphicsRenderSnapshot(*host.terminal).placements)
        order.push_back(placement.placementId);
    // z=-1 comes first; 1 and 3 tie at z=1 and stay in the order they were put in.
    EXPECT_EQ(order, (std::vector<std::uint32_t>{2, 1, 3}));
}
