/*
 * Sends graphics commands to a terminal and checks the replies, the images stored, the placements
 * and the cursor. The long table runs each case on a terminal of its own, step by step, and looks
 * at images and placements only after the last step. The later tests cover pictures too large to
 * store and the cells that a picture of 100 by 50 pixels gets on a terminal of 20 by 6 cells, each
 * 10 by 20 pixels.
 */
#include "tests/engine/graphics/PictureHost.h"

#include <gtest/gtest.h>

using namespace cobaltine;
using namespace std::string_view_literals;

namespace {

struct Step {
    std::string_view control;
    std::string data;
    std::string_view replies;
};

struct CommandCase {
    const char* name;
    // The steps share one terminal, so a step may refer to images and pieces that earlier ones
    // sent. m=1 announces more pieces; the keys of the first piece count for all, and a deletion
    // in between drops them.
    std::vector<Step> steps;
    std::string_view images;
    // Written as image.placement@column,row columns*rows of x,y+width*height, where the last four
    // are the part of the picture in pixels. 1.2@3,2 is placement 2 of image 1 in column 3, row 2;
    // without a placement number the dot is missing.
    std::string_view placements = {};
};

/// A red picture of 10 by 20 pixels: one cell.
const std::string cell = pixels(200);

} // namespace

TEST(KittyCommands, answerAndLeaveImagesAndPlacements) {
    const CommandCase cases[] = {
        {"an image with a name is confirmed", {{"i=3,s=10,v=20", cell, "Gi=3;OK"}}, "3"},
        {"quiet success", {{"i=3,q=1,s=10,v=20", cell, ""}}, "3"},
        {"a failure breaks silence of the first kind only",
         {{"i=3,q=1,s=10,v=20", "x", "Gi=3;ENODATA: insufficient data"}, {"i=3,q=2,s=10,v=20", "x", ""}},
         ""},
        {"without a name nothing is answered",
         {{"s=10,v=20", cell, ""}, {"s=10", cell, ""}, {"i=0,s=10,v=20", cell, ""}},
         "2147483648 2147483649"},
        {"numbers get the lowest free names",
         {{"I=5,s=10,v=20", cell, "Gi=1,I=5;OK"},
          {"I=5,s=10,v=20", cell, "Gi=2,I=5;OK"},
          {"a=p,I=5", "", "Gi=2,I=5;OK"}},
         "1 2",
         "2@0,0 1*1 of 0,0+10*20"},
        {"malformed control data",
         {{"i=5,x=abc", "", "Gi=5;EINVAL: invalid control data"},
          {"x=abc", "", ""},
          {"i=5,ab=1", "", "Gi=5;EINVAL: invalid control data"},
          {"i=5,z=+", "", "Gi=5;EINVAL: invalid control data"},
          {"i=5,s=123456789012", "", "Gi=5;EINVAL: invalid control data"},
          {"i=4294967296", "", ""},
          {"i=1,I=2", "", "Gi=1,I=2;EINVAL: image ID and number are mutually exclusive"},
          {",A=5,,W=1x,z=-2147483648,i=00000000001,s=10,v=20", cell, "Gi=1;OK"}},
         "1"},
        {"what can't be pixels",
         {{"i=1,s=10,v=20,f=24", std::string(601, 'x'), "Gi=1;EINVAL: invalid data"},
          {"i=1,f=32", "xxxx", "Gi=1;EINVAL: dimensions required"},
          {"i=1,s=10001,v=1", "xxxx", "Gi=1;EINVAL: dimensions too large"},
          {"i=1,s=1600,v=1600", "xxxx", "Gi=1;ENOMEM: out of memory"},
          {"i=1,f=7,s=1,v=1", "xxxx", "Gi=1;EINVAL: unsupported format"},
          {"i=1,o=x,s=1,v=1", "xxxx", "Gi=1;EINVAL: unsupported format"},
          {"i=1,o=z,s=1,v=1", "xxxx", "Gi=1;EINVAL: decompression failed"},
          {"i=1,f=100", "no picture", "Gi=1;EINVAL: invalid data"},
          {"i=1,t=f,s=1,v=1", "/etc/passwd", "Gi=1;EINVAL: unsupported medium"},
          {"i=1,a=x", "", "Gi=1;EINVAL: unsupported action"}},
         ""},
        {"a query stores nothing",
         {{"a=q,i=1,p=4,s=10,v=20", cell, "Gi=1,p=4;OK"},
          {"a=q,I=1,s=10,v=20", cell, "GI=1;EINVAL: image ID required"},
          {"a=q,i=1,s=9,v=20", cell, "Gi=1;EINVAL: invalid data"}},
         ""},
        {"a failed transmission has deleted the old image",
         {{"a=T,i=7,s=10,v=20", cell, "Gi=7;OK"}, {"i=7,s=10,v=20", "x", "Gi=7;ENODATA: insufficient data"}},
         ""},
        {"pieces are joined, whatever their keys say",
         {{"a=T,i=9,p=2,s=10,v=20,m=1", cell.substr(0, 300), ""},
          {"a=q,i=4,m=1", cell.substr(300, 100), ""},
          {"m=0", cell.substr(400), "Gi=9,p=2;OK"}},
         "9",
         "9.2@0,0 1*1 of 0,0+10*20"},
        {"too many pieces are told once",
         {{"i=9,s=1,v=1,m=1", cell, ""}, {"m=1", cell, ""}, {"m=0", "x", "Gi=9;EFBIG: payload too large"}},
         ""},
        {"a deletion drops the pieces",
         {{"i=9,s=1,v=1,m=1", "xx", ""}, {"a=d,d=i,i=4", "", ""}, {"i=8,s=1,v=1", "xxxx", "Gi=8;OK"}},
         "8"},
        {"a placement of a name takes the place of the last one",
         {{"i=1,s=10,v=20", cell, "Gi=1;OK"},
          {"a=p,i=1,p=7", "", "Gi=1,p=7;OK"},
          {"a=p,i=1,p=7", "", "Gi=1,p=7;OK"},
          {"a=p,i=1", "", "Gi=1;OK"},
          {"a=p,i=1", "", "Gi=1;OK"},
          {"a=p,i=2", "", "Gi=2;ENOENT: image not found"},
          {"a=p,i=1,x=10", "", "Gi=1;EINVAL: invalid source rectangle"},
          {"a=p,i=1,c=4097", "", "Gi=1;EINVAL: placement dimensions too large"}},
         "1",
         "1.7@1,0 1*1 of 0,0+10*20; 1@2,0 1*1 of 0,0+10*20; 1@3,0 1*1 of 0,0+10*20"},
        {"children hang from their parents",
         {{"a=T,i=1,p=1,s=10,v=20", cell, "Gi=1,p=1;OK"},
          {"a=p,i=1,p=2,P=1,Q=1,H=3,V=2", "", "Gi=1,p=2;OK"},
          {"a=p,i=1,p=3,P=1,Q=2,H=-1", "", "Gi=1,p=3;OK"},
          {"a=p,i=1,p=1,P=1,Q=3", "", "Gi=1,p=1;ECYCLE: parent chain creates a cycle"},
          {"a=p,i=1,p=3,P=1,Q=3", "", "Gi=1,p=3;EINVAL: placement cannot be its own parent"},
          {"a=p,i=1,p=4,P=1,Q=9", "", "Gi=1,p=4;ENOPARENT: parent placement not found"},
          {"a=p,i=1,p=4,P=2", "", "Gi=1,p=4;ENOPARENT: parent image not found"},
          {"a=p,i=1,p=4,P=1,U=1", "", "Gi=1,p=4;EINVAL: virtual placement cannot refer to a parent"}},
         "1",
         "1.1@0,0 1*1 of 0,0+10*20; 1.2@3,2 1*1 of 0,0+10*20; 1.3@2,2 1*1 of 0,0+10*20"},
        {"no circle under an image's number either",
         {{"a=T,I=5,p=1,s=10,v=20", cell, "Gi=1,I=5,p=1;OK"},
          {"a=p,i=1,p=2,P=1,Q=1", "", "Gi=1,p=2;OK"},
          {"a=p,I=5,p=1,P=1,Q=2", "", "GI=5,p=1;ECYCLE: parent chain creates a cycle"}},
         "1",
         "1.1@0,0 1*1 of 0,0+10*20; 1.2@0,0 1*1 of 0,0+10*20"},
        {"a deletion that names no image frees none",
         {{"a=T,i=1,s=10,v=20", cell, "Gi=1;OK"},
          {"a=T,i=2,P=1,s=10,v=20", cell, "Gi=2;OK"},
          {"i=1,s=10,v=20", cell, "Gi=1;OK"},
          {"a=d,d=I", "", ""}},
         "1 2"},
    };
    for (const CommandCase& expected : cases) {
        // A new terminal for each case, as the names given out would otherwise depend on the cases
        // before.
        PictureHost host;
        for (const Step& step : expected.steps)
            EXPECT_EQ(host.command(step.control, step.data), step.replies)
                << expected.name << ": " << step.control;
        EXPECT_EQ(host.images(), expected.images) << expected.name;
        EXPECT_EQ(host.placements(), expected.placements) << expected.name;
    }
}

TEST(KittyCommands, refuseByTheHeaderWhatCantBeStored) {
    // 10,000 by 10,000 pixels, if there were any.
    const auto header =
        platform::base64Decoded("iVBORw0KGgoAAAANSUhEUgAAJxAAACcQCAYAAAC6TmInAAAAAElFTkSuQmCC");
    // No pixels follow the header, so the error about memory shows that the size is judged before
    // anything is decoded: 10,000 * 10,000 * 4 bytes are 400 million.
    const std::string picture(header->begin(), header->end());
    PictureHost host;
    EXPECT_EQ(host.command("i=1,f=100", picture), "Gi=1;ENOMEM: out of memory");
    EXPECT_EQ(host.command("a=q,i=1,f=100", picture), "Gi=1;ENOMEM: out of memory");
    // A frame needs an image to belong to, and at 10 by 20 pixels this one is too small for either
    // frame below.
    host.command("i=1,s=10,v=20", cell);
    EXPECT_EQ(host.command("a=f,i=1,f=100", picture), "Gi=1;EINVAL: frame dimensions exceed image");
    // One byte is too little for 11 pixels, but the width of 11 against 10 is found first.
    EXPECT_EQ(host.command("a=f,i=1,s=11,v=1", "x"), "Gi=1;EINVAL: frame dimensions exceed image");
}

TEST(KittyCommands, findRoomForAPicture) {
    struct SizeCase {
        const char* control;
        std::string_view placement;
        // Column and row. The cursor ends behind the picture in its last row, or at the start of
        // the next row if the picture reaches the right edge. It stays where it was with C=1 and
        // for a virtual placement.
        Position cursor;
    };
    // Sizes are rounded up to whole cells: 50 pixels are 2.5 and so 3 rows, and X=5 makes 105
    // pixels and 11 columns. With c=17 a part of 17 by 6 becomes 170 by 60 pixels, exactly 3 rows,
    // where the slightest rounding error upwards would make 4. The part from x=90 ends at the
    // picture's edge, so 10 of its 20 pixels are left. Eight rows on a terminal of six scroll two
    // away, hence row -2.
    const SizeCase cases[] = {
        {"a=p,i=1", "1@0,0 10*3 of 0,0+100*50", {10, 2}},
        {"a=p,i=1,X=5", "1@0,0 11*3 of 0,0+100*50", {11, 2}},
        {"a=p,i=1,c=4", "1@0,0 4*1 of 0,0+100*50", {4, 0}},
        {"a=p,i=1,r=1", "1@0,0 4*1 of 0,0+100*50", {4, 0}},
        {"a=p,i=1,c=17,w=17,h=6", "1@0,0 17*3 of 0,0+17*6", {17, 2}},
        {"a=p,i=1,c=20,r=2", "1@0,0 20*2 of 0,0+100*50", {0, 2}},
        {"a=p,i=1,x=90,y=10,w=20,h=20", "1@0,0 1*1 of 90,10+10*20", {1, 0}},
        {"a=p,i=1,C=1", "1@0,0 10*3 of 0,0+100*50", {0, 0}},
        {"a=p,i=1,U=1,c=2,r=2", "1 virtual@0,0 2*2 of 0,0+100*50", {0, 0}},
        {"a=p,i=1,c=3,r=8", "1@0,-2 3*8 of 0,0+100*50", {3, 5}},
    };
    for (const SizeCase& expected : cases) {
        PictureHost host;
        host.command("i=1,s=100,v=50", pixels(5000));
        host.command(expected.control);
        EXPECT_EQ(host.placements(), expected.placement) << expected.control;
        EXPECT_EQ(host.terminal->getCursorLocation(), expected.cursor) << expected.control;
    }
}

TEST(KittyCommands, tellHowMuchOfTheCellsAPictureCovers) {
    // These sizes are fractions of cells, where the test above sees them rounded up: 50 pixels are
    // 2.5 rows here.
    const auto drawn = [](const char* control) {
        PictureHost host;
        host.command("i=1,s=100,v=50", pixels(5000));
        host.command(control);
        const auto placement = kittyGraphicsRenderSnapshot(*host.terminal).placements.at(0);
        return std::pair(placement.drawnColumns, placement.drawnRows);
    };
    EXPECT_EQ(drawn("a=p,i=1"), std::pair(10.0, 2.5));
    EXPECT_EQ(drawn("a=p,i=1,X=5,Y=3"), std::pair(10.0, 2.5));
    // Three columns are 30 pixels, of which the offset of 5 leaves 25, or 2.5 columns.
    EXPECT_EQ(drawn("a=p,i=1,X=5,c=3,r=4"), std::pair(2.5, 4.0));
    // A width of 50 pixels means a height of 25, and 25 / 20 = 1.25 rows.
    EXPECT_EQ(drawn("a=p,i=1,c=5"), std::pair(5.0, 1.25));
}
