/*
 * Checks what becomes of Kitty images and placements as commands delete them, text scrolls, the
 * screen is resized or switched, and limits are reached. Tests drive a PictureHost and compare its
 * text form of the placements, where rows count from the top of the view and are negative in the
 * scrollback. Fixed cases come first. Then Mover makes random steps from a seed and, after each,
 * compares the pictures with the numbered lines they were put on.
 */
#include "tests/engine/graphics/PictureHost.h"

#include <gtest/gtest.h>
#include <random>

using namespace cobaltine;

namespace {

/// A red picture of 2 columns and 4 rows, on the second row of the screen.
PictureHost withPicture(std::string_view keys = "") {
    PictureHost host;
    host.feed("\r\n");
    // C=1 leaves the cursor on the picture's first cell. The extra keys add to the size given
    // here, such as r=2 to squeeze the picture into two rows.
    host.command("a=T,i=1,C=1,s=20,v=80" + std::string(keys), pixels(1600));
    return host;
}

} // namespace

TEST(KittyUpkeep, deletesWhatIsMeant) {
    struct DeleteCase {
        const char* name;
        std::string_view command;
        std::string_view images;
        std::string_view placements;
    };
    // 1 stands on columns 0 and 1 of rows 1 to 4; 1.7 hangs from it; 2 is virtual; 3 lies at column 5 with z
    // = 3.
    constexpr std::string_view all = "1@0,1 2*4; 1.7@3,2 2*4; 2 virtual@0,1 2*4; 3@5,1 2*4";
    // Small letters remove placements, capitals also the images that lose their last one. Cells
    // count from 1: x=6,y=3 is column 5, row 2, which image 3 covers, while 1.7 ends at column 4.
    // Virtual placements have no cells of their own, so only their image's number or a range
    // reaches them.
    const DeleteCase cases[] = {
        {"all in view", "a=d", "1 2 3", "2 virtual@0,1 2*4"},
        {"all in view, with their images", "a=d,d=A", "2", "2 virtual@0,1 2*4"},
        {"of an image, and what hangs from it", "a=d,d=i,i=1", "1 2 3", "2 virtual@0,1 2*4; 3@5,1 2*4"},
        {"a virtual one by its image", "a=d,d=I,i=2", "1 3", "1@0,1 2*4; 1.7@3,2 2*4; 3@5,1 2*4"},
        {"by name", "a=d,d=i,i=1,p=7", "1 2 3", "1@0,1 2*4; 2 virtual@0,1 2*4; 3@5,1 2*4"},
        {"at the cursor", "a=d,d=c", "1 2 3", "2 virtual@0,1 2*4; 3@5,1 2*4"},
        {"at a cell", "a=d,d=p,x=6,y=3", "1 2 3", "1@0,1 2*4; 1.7@3,2 2*4; 2 virtual@0,1 2*4"},
        {"at a cell of another level", "a=d,d=q,x=6,y=3,z=1", "1 2 3", all},
        {"on a column", "a=d,d=x,x=4", "1 2 3", "1@0,1 2*4; 2 virtual@0,1 2*4; 3@5,1 2*4"},
        {"on a row without any", "a=d,d=y,y=1", "1 2 3", all},
        {"of a level", "a=d,d=Z,z=3", "1 2", "1@0,1 2*4; 1.7@3,2 2*4; 2 virtual@0,1 2*4"},
        {"of a range of images", "a=d,d=R,x=2,y=9", "1", "1@0,1 2*4; 1.7@3,2 2*4"},
        {"of an empty range", "a=d,d=r,x=5,y=1", "1 2 3", all},
        {"a frame of no image", "a=d,d=f,i=9", "1 2 3", all},
        {"in an unknown way", "a=d,d=k", "1 2 3", all},
    };
    for (const DeleteCase& expected : cases) {
        PictureHost host = withPicture();
        // Hangs 3 columns and 1 row from image 1 at 0,1, which gives 3,2.
        host.command("a=p,i=1,p=7,P=1,H=3,V=1");
        host.command("a=T,i=2,U=1,s=20,v=80", pixels(1600));
        host.command("i=3,s=20,v=80", pixels(1600));
        host.feed("\033[2;6H");
        host.command("a=p,i=3,C=1,z=3");
        // Back to the first cell of image 1, since d=c acts on the cursor's cell.
        host.feed("\033[2;1H");
        host.command(expected.command);
        std::string placements = host.placements();
        constexpr std::string_view source = " of 0,0+20*80";
        // Every placement here shows its whole image, so the source is cut out to keep the table
        // short.
        for (std::size_t at; (at = placements.find(source)) != std::string::npos;)
            placements.erase(at, source.size());
        EXPECT_EQ(placements, expected.placements) << expected.name;
        EXPECT_EQ(host.images(), expected.images) << expected.name;
    }
}

TEST(KittyUpkeep, cutsWhatLeavesAScrollRegion) {
    const auto after = [](std::string_view keys, std::string_view text) {
        PictureHost host = withPicture(keys);
        // The region spans rows 1 to 4, exactly those of the picture, so any scrolling in it
        // pushes part of the picture over an edge.
        host.feed("\033[2;5r").feed(text);
        return host.placements();
    };
    // One row of 20 pixels is lost at the top: the source starts at 20 and 60 of its 80 pixels
    // remain.
    EXPECT_EQ(after("", "\033[S"), "1@0,1 2*3 of 0,20+20*60");
    EXPECT_EQ(after("", "\033[S\033[S"), after("", "\033[2S"));
    EXPECT_EQ(after("", "\033[T"), "1@0,2 2*3 of 0,0+20*60");
    // Scrolling back doesn't restore the lost row: the three rows left move down whole.
    EXPECT_EQ(after("", "\033[S\033[T"), "1@0,2 2*3 of 0,20+20*60");
    EXPECT_EQ(after("", "\033[4S"), "");
    EXPECT_EQ(after("", "\033[5;1H\n\n"), "1@0,1 2*2 of 0,40+20*40");
    EXPECT_EQ(after("", "\033[2;1H\033M"), "1@0,2 2*3 of 0,0+20*60");
    // The first row holds 5 empty pixels and 15 of the picture. Without it the source starts at
    // 15, and 55 of the 70 pixels remain, on three rows.
    EXPECT_EQ(after(",Y=5,h=70", "\033[S"), "1@0,1 2*3 of 0,15+20*55")
        << "the offset goes with the first row";
    // Two rows show 80 pixels, so each cut row takes 40 of the source. Keeping the proportions
    // makes the picture one column wide.
    EXPECT_EQ(after(",r=2", "\033[S"), "1@0,1 1*1 of 0,40+20*40");
    // The region starts at row 2 and the picture at row 1, so it neither moves nor is cut.
    EXPECT_EQ(after("", "\033[3;5r\033[S"), "1@0,1 2*4 of 0,0+20*80") << "stands across its edge";
}

TEST(KittyUpkeep, movesWithTheScrollback) {
    PictureHost host = withPicture();
    host.feed("\033[6;1H" + std::string(8, '\n')); // the scrollback holds 10 lines
    // Eight line feeds on the last row take the picture from row 1 to -7.
    EXPECT_EQ(host.placements(), "1@0,-7 2*4 of 0,0+20*80");
    host.feed(std::string(6, '\n'));
    // With 10 lines of scrollback the oldest row is -10. The picture covers -13 to -10, so its
    // last line still keeps it, uncut.
    EXPECT_EQ(host.placements(), "1@0,-13 2*4 of 0,0+20*80");
    host.feed("\n");
    EXPECT_EQ(host.placements(), "") << "its last line is gone";

    PictureHost low;
    // The picture starts on row 4 of 6 and reaches row 7. After six line feeds it covers -2 to 1
    // and must still be whole.
    low.feed("\033[?1049h\033[5;1H");
    low.command("a=T,i=1,C=1,s=20,v=80", pixels(1600));
    low.feed("\033[6;1H" + std::string(6, '\n'));
    EXPECT_EQ(low.placements(), "1@0,-2 2*4 of 0,0+20*80") << "had rows below the screen";

    PictureHost flat;
    flat.terminal->resize({.cols = 20, .rows = 1});
    flat.feed("\033[?1049h");
    flat.command("a=T,i=1,C=1,s=20,v=80", pixels(1600));
    // Rows -3 to 0: the last one is still on the screen, and the next line feed takes it away.
    flat.feed("\n\n\n");
    EXPECT_EQ(flat.placements(), "1@0,-3 2*4 of 0,0+20*80") << "in a window of one row, too";
    flat.feed("\n");
    EXPECT_EQ(flat.placements(), "");

    PictureHost smaller = withPicture(",r=9");
    // The cursor goes above the picture first, so that the shrinking screen drops the lines below
    // it.
    smaller.feed("\033[1;1H").terminal->resize({.cols = 20, .rows = 1});
    EXPECT_EQ(smaller.placements(), "") << "goes with the last of its lines";

    PictureHost cleared = withPicture();
    cleared.feed("\033[6;1H\n\n\n\033[3J");
    // Three lines went into the scrollback and are erased, but the picture's last two rows are on
    // the screen and keep it whole.
    EXPECT_EQ(cleared.placements(), "1@0,-2 2*4 of 0,0+20*80");
}

TEST(KittyUpkeep, emptiesTheAlternateScreen) {
    PictureHost host = withPicture();
    host.feed("\033[?1049h");
    EXPECT_EQ(host.images(), "");
    host.command("a=T,i=4,s=10,v=20", pixels(200));
    host.feed("\033[?1049l");
    EXPECT_EQ(host.images(), "1");
    host.feed("\033[?1049h");
    EXPECT_EQ(host.images(), "") << "nothing is left of the last visit";
    host.feed("\033[2J\033[?1049l");
    EXPECT_EQ(host.images(), "") << "an erased screen has no images, nor has the other one";
}

TEST(KittyUpkeep, keepsAScreensImagesWithinTheirQuota) {
    TerminalOptions options = PictureHost::smallScreen();
    // Room for two images of 800 bytes.
    options.kittyGraphics.storageLimitBytesPerScreen = 1600;
    PictureHost host(options);
    const std::string cell = pixels(200); // 800 bytes
    host.command("a=T,i=1,s=10,v=20", cell);
    host.command("i=2,s=10,v=20", cell);
    host.command("i=3,s=10,v=20", cell);
    EXPECT_EQ(host.images(), "1 3") << "what nothing shows goes first";
    host.command("a=T,i=4,N=1,s=10,v=20", cell);
    host.command("i=5,s=10,v=20", cell);
    // Image 4 is gone although it was put on the screen, while 1, also shown, stays.
    EXPECT_EQ(host.images(), "1 5") << "what was sent as transient goes before that";
    // 20 * 21 * 4 = 1680 bytes exceed the limit even with nothing else stored.
    EXPECT_EQ(host.command("i=6,s=20,v=21", pixels(420)), "Gi=6;ENOMEM: out of memory");
    // Frames count towards the quota: image 1 now takes 1600 bytes, so 5 has to go. A third frame
    // would need 2400, and with no other image left to drop it is refused.
    EXPECT_EQ(host.command("a=f,i=1,s=10,v=20", cell), "Gi=1,r=2;OK");
    EXPECT_EQ(host.images(), "1");
    EXPECT_EQ(host.command("a=f,i=1,s=10,v=20", cell), "Gi=1;ENOSPC: animation frame storage full");
}

TEST(KittyUpkeep, limitsTheNumberOfEverything) {
    PictureHost host;
    // Images without a number get one from 0x80000000 up. The last of these is 0x80000000 + 4099 =
    // 2147487747, used below, and the first ones have been dropped.
    for (int i = 0; i < 4100; ++i) host.command("a=T,q=2,s=1,v=1", "xxxx");
    const auto snapshot = kittyGraphicsRenderSnapshot(*host.terminal);
    EXPECT_EQ(snapshot.imagesById.size(), 4096u);
    EXPECT_FALSE(snapshot.imagesById.contains(0x8000'0000));
    for (int i = 0; i < 4100; ++i) host.command("a=p,C=1,i=2147487747");
    EXPECT_EQ(kittyGraphicsRenderSnapshot(*host.terminal).placements.size(), 4096u);
    // Each hangs from the next one, and all from the last.
    host.command("a=d");
    host.command("a=p,C=1,i=2147487747,p=1");
    for (int i = 1; i < 4000; ++i) {
        const std::string next = std::to_string(i + 1);
        host.command("a=p,C=1,i=2147487747,p=" + next);
        // Putting the same name again replaces that placement, now hung from the next. The parent
        // must exist before, and it hangs from nothing yet: the chain grows at its root, until
        // deleting 4000 has to take all the others along.
        host.command("a=p,i=2147487747,P=2147487747,p=" + std::to_string(i) + ",Q=" + next);
    }
    host.command("a=d,d=i,i=2147487747,p=4000");
    EXPECT_EQ(host.placements(), "");

    std::string reply;
    // Just the last reply counts: the first frame and 4095 more make 4096, so this one must be
    // refused.
    for (int i = 0; i < 4096; ++i) reply = host.command("a=f,i=2147487747,s=1,v=1", "xxxx");
    EXPECT_EQ(reply, "Gi=2147487747;ENOSPC: animation frame storage full");
}

namespace {

/// Puts numbered lines onto a screen, each with a picture of its number, and does all that moves them.
class Mover {
  public:
    explicit Mover(unsigned seed) : dice_(seed) { host_.command("i=1,s=10,v=20", pixels(200)); }

    void step() {
        std::string text;
        // Rolls 11 to 13 add a line, so that there is something to move. Cases 7 and 8 return
        // early because their methods note and carry out the step themselves.
        switch (roll(0, 13)) {
        case 0: text = std::string(static_cast<std::size_t>(roll(1, 12)), '\n'); break;
        case 1: text = "\033[" + number(1, 6) + "S"; break;
        case 2: text = "\033[" + number(1, 6) + "T"; break;
        case 3: text = "\033[" + number(1, 3) + ";" + number(4, 6) + "r"; break;
        case 4: text = "\033[r"; break;
        case 5: text = "\033[H\033M"; break;
        case 6: text = "\033[3J"; break;
        case 7: return resize({.cols = roll(8, 30), .rows = roll(2, 9)});
        case 8: return changeScrollback(roll(0, 12));
        case 9: text = "\033[?1049h\033[?1049l"; break;
        case 10: text = "\033[r\033[99;1H\n" + std::string(static_cast<std::size_t>(roll(1, 50)), 'x'); break;
        default: addLine(); return;
        }
        // Noted before it is carried out, so that a failure can print the whole sequence.
        did_ += text + "|";
        host_.feed(text);
    }

    void check() {
        Buffer& buffer = host_.terminal->buffer();
        const auto textAt = [&](std::int64_t row) {
            if (row < 0 || row >= buffer.lines().count()) return std::string("no line");
            // A numbered line reads "12.", of which "12" is returned; a line without a dot comes
            // back whole.
            const std::string text = buffer.lines()[row].translateToString({.trimRight = true});
            return text.substr(0, text.find('.'));
        };
        std::set<std::string> shown;
        for (const auto& placement : kittyGraphicsRenderSnapshot(*host_.terminal).placements) {
            const std::string name = std::to_string(placement.placementId);
            shown.insert(name);
            // Rows count from the top of the view; adding yDisp() gives the index into the
            // buffer's lines.
            ASSERT_EQ(textAt(placement.geometry.row + buffer.yDisp()), name) << testing::PrintToString(did_);
        }
        // The other way round: a line that survived must not have lost its picture. Lines of x or
        // without text are passed over.
        for (std::int64_t row = 0; row < buffer.lines().count(); ++row) {
            const std::string name = textAt(row);
            const bool isNumbered =
                !name.empty() && name.find_first_not_of("0123456789") == std::string::npos;
            if (!isNumbered) continue;
            ASSERT_TRUE(shown.contains(name))
                << name << " has lost its picture: " << testing::PrintToString(did_);
            ASSERT_TRUE(buffer.lines()[row].hasImages()) << name << testing::PrintToString(did_);
        }
    }

  private:
    void resize(Terminal::Size size) {
        did_ += "size " + std::to_string(size.cols) + "x" + std::to_string(size.rows) + "|";
        host_.terminal->resize(size);
    }
    void changeScrollback(std::int64_t lines) {
        did_ += "scrollback " + std::to_string(lines) + "|";
        host_.terminal->changeScrollback(lines);
    }
    void addLine() {
        const std::string name = std::to_string(++lastName_);
        did_ += "\r\n" + name + ".|";
        host_.feed("\r\n\033[2K");
        // Below a scroll region the last line may be written over.
        host_.command("a=d,d=y,y=" + std::to_string(host_.terminal->buffer().y() + 1));
        host_.feed(name + ".");
        host_.command("a=p,i=1,C=1,p=" + name);
        // A sixel image joins the Kitty picture on the line; check() also asks the line itself
        // whether it has images.
        host_.feed("\033Pq~\033\\");
    }
    std::int64_t roll(std::int64_t low, std::int64_t high) {
        return std::uniform_int_distribution<std::int64_t>(low, high)(dice_);
    }
    std::string number(std::int64_t low, std::int64_t high) { return std::to_string(roll(low, high)); }

    std::mt19937 dice_;
    PictureHost host_;
    std::string did_;
    int lastName_ = 0;
};

} // namespace

TEST(KittyUpkeep, findsEachPictureOnItsLine) {
    for (unsigned seed = 1; seed <= 200; ++seed) {
        SCOPED_TRACE(seed);
        Mover mover(seed);
        for (int i = 0; i < 60; ++i) {
            mover.step();
            // An ASSERT in check() ends just that method; this passes the failure on and stops the
            // seed's run.
            ASSERT_NO_FATAL_FAILURE(mover.check());
        }
    }
}
