/*
 * Drives an ExternalRenderOwner with a small made-up host and checks which rows it reports as
 * changed and what its snapshot then holds. A test edits the host's lines, frame or view and calls
 * damage(), which prepares a frame and so sets the state that the next call is compared with.
 * row() and text() read the snapshot that this leaves, so damage() has to come first. The last
 * tests leave the owner out and check how TerminalRowStore takes cells and what happens when its
 * styles run out.
 */
#include "engine/frames/ExternalRenderOwner.h"
#include "platform/Text.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <string_view>

namespace cobaltine {

namespace {

/// A host with ten lines, of which it shows four.
struct Host {
    TerminalRowStore store;
    std::map<std::int64_t, std::unique_ptr<BufferLine>> lines;
    TerminalExternalFrame frame;
    FrameViewState view;
    ExternalRenderOwner owner;

    Host() {
        frame.columns = 10;
        frame.rows = 4;
        frame.topLine = 2;
        frame.cursorLine = 3;
        view.fitGrid(10, 4, 1);
        for (std::int64_t line = 0; line < 10; ++line) write(line, "line " + std::to_string(line));
    }

    // Replaces the whole line and gives each scalar a column of its own, even a combining mark.
    // The column count matters only while the line doesn't exist; later calls keep the old width.
    void write(std::int64_t number, std::string_view text, std::int64_t columns = 10) {
        std::unique_ptr<BufferLine>& line = lines[number];
        if (!line) line = store.makeLine(columns);
        store.clear(*line);
        std::int64_t column = 0;
        while (!text.empty()) {
            std::string character;
            // takeScalar has to shorten the text, since the loop ends only when nothing is left of
            // it.
            platform::appendScalar(character, platform::takeScalar(text));
            store.setCell(*line, column++, {.text = character});
        }
    }
    // Marks the line as a continuation of the one before it. The line must exist already, since
    // its pointer is dereferenced.
    void wrap(std::int64_t number) { store.setLineState(*lines[number], {.isWrapped = true}); }

    /// "none", "all", or the rows: "0 2 ".
    std::string damage() {
        // Looking up a number that the map doesn't hold adds a null entry, so the owner gets
        // nullptr for such a line.
        const auto prepared =
            owner.prepare(frame, store, [&](std::int64_t line) { return lines[line].get(); }, view);
        using Kind = ExternalRenderOwner::Damage::Kind;
        if (prepared.damage.kind == Kind::none) return "none";
        if (prepared.damage.kind == Kind::all) return "all";
        // An empty string is a result of its own: when just the caret changes, the damage is
        // neither none nor all, yet it lists no row.
        std::string rows;
        for (const std::int64_t row : prepared.damage.rows) rows += std::to_string(row) + " ";
        return rows;
    }
    const TerminalSnapshot::Row& row(std::size_t index) const { return *owner.snapshot()->rows[index]; }
    std::string text(std::size_t index) const {
        std::string text;
        for (std::int64_t column = 0; column < owner.snapshot()->cols; ++column)
            text += cellText(row(index).text(column));
        return text;
    }
};

// The picture has 2 by 2 pixels of four bytes, so it is complete with 16 bytes. A sourceWidth
// above 2 reaches past its right edge.
KittyGraphicsRenderSnapshot kittyImage(std::size_t bytes, std::int64_t sourceWidth) {
    KittyGraphicsRenderSnapshot kitty;
    kitty.storageGeneration = 1;
    kitty.imagesById[7] = {.imageId = 7,
                           .imageNumber = {},
                           .width = 2,
                           .height = 2,
                           .rgba = std::make_shared<const std::vector<std::uint8_t>>(bytes)};
    kitty.placements.push_back({.token = 1,
                                .imageId = 7,
                                .visibleSource = {.width = sourceWidth, .height = 2},
                                .geometry = {.columns = 1, .rows = 1},
                                .drawnColumns = 1,
                                .drawnRows = 1});
    return kitty;
}

// The damage named here is that of the first frame after the change, not of the one that a new
// host begins with.
struct FrameCase {
    const char* what;
    std::function<void(Host&)> change;
    const char* damage;
};

const FrameCase frames[] = {
    {"nothing", [](Host&) {}, "none"},
    {"a cell", [](Host& host) { host.write(3, "new"); }, "1 "},
    {"two cells", [](Host& host) { host.write(2, "new"), host.write(4, "new"); }, "0 2 "},
    {"a line out of view", [](Host& host) { host.write(8, "new"); }, "none"},
    {"a line that is gone", [](Host& host) { host.lines[5] = nullptr; }, "3 "},
    {"only the caret", [](Host& host) { host.frame.cursorColumn = 4; }, ""},
    {"only its shape", [](Host& host) { host.frame.cursorStyle = CursorStyle::steadyBar; }, ""},
    {"a caret that leaves", [](Host& host) { host.frame.cursorLine = 6; }, ""},
    {"the top line", [](Host& host) { host.frame.topLine = 3; }, "all"},
    {"the screen", [](Host& host) { host.frame.isAlternateBuffer = true; }, "all"},
    {"the grid", [](Host& host) { host.frame.columns = 12; }, "all"},
    {"the palette", [](Host& host) { host.frame.palette[1] = {}; }, "all"},
    {"a selection", [](Host& host) { host.frame.selection = {{{0, 2}, {5, 3}}}; }, "all"},
    {"the view's size", [](Host& host) { host.view.viewBounds.width += 1; }, "all"},
    {"the cells' size", [](Host& host) { host.view.cellDimension.height += 1; }, "all"},
    {"a picture from above",
     [](Host& host) { host.frame.images[1] = {{std::make_shared<platform::Bitmap>(4, 4), 0, 2, 2.5}}; },
     "0 1 "},
    {"a placement", [](Host& host) { host.frame.kitty = kittyImage(16, 2); }, "all"},
    {"a reset", [](Host& host) { host.owner.reset(); }, "all"},
};

TEST(ExternalRenderOwner, TellsWhatAFrameChanges) {
    for (const FrameCase& each : frames) {
        Host host;
        // An owner without an earlier frame has nothing to compare with and reports everything.
        // The third call shows that a change is reported once and then belongs to the known state.
        EXPECT_EQ(host.damage(), "all") << each.what;
        each.change(host);
        EXPECT_EQ(host.damage(), each.damage) << each.what;
        EXPECT_EQ(host.damage(), "none") << each.what;
    }
}

TEST(ExternalRenderOwner, LeavesTheCellsBehindAShortLineBlank) {
    Host host;
    host.write(2, "0123456789");
    host.damage();
    // The line keeps the 10 columns it was made with while the frame grows to 12, so columns 10
    // and 11 have no cells behind them.
    host.frame.columns = 12;
    host.damage();
    EXPECT_EQ(host.text(0), "0123456789  ");
}

TEST(ExternalRenderOwner, PutsRightToLeftTextAtTheEdgeOfEveryWidth) {
    Host host;
    host.write(2, "שלום");
    host.damage();
    EXPECT_EQ(host.row(0).bidiLayout->logicalToVisualCol[0], 9);
    // The line itself stays the same, but its first character belongs in the last column: 9 of 10
    // before, 11 of 12 now. A layout kept from the old width would be wrong.
    host.frame.columns = 12;
    host.damage();
    EXPECT_EQ(host.row(0).bidiLayout->logicalToVisualCol[0], 11);
}

TEST(ExternalRenderOwner, AsksForTheLinesAroundRightToLeftText) {
    Host host;
    host.write(1, "שלום");
    host.write(2, "abc");
    host.wrap(2);
    host.damage();
    ASSERT_TRUE(host.row(0).bidiLayout);
    EXPECT_EQ(host.row(0).bidiLayout->baseDirection, BidiDirection::rightToLeft);

    // Row 0's own line isn't touched here. Its layout can go only if the owner looks at the line
    // before it again.
    host.lines[1] = TerminalRowStore().makeLine(10); // as good as none
    host.damage();
    EXPECT_FALSE(host.row(0).bidiLayout);
}

TEST(ExternalRenderOwner, ShowsLinesOfAnotherStoreAsBlank) {
    Host host;
    TerminalRowStore other;
    host.lines[2] = other.makeLine(10);
    other.setCell(*host.lines[2], 0, {.text = "x"});
    host.damage();
    EXPECT_EQ(host.text(0), std::string(10, ' '));
    // A store also refuses to write to a line that another store made.
    EXPECT_FALSE(host.store.setCell(*host.lines[2], 0, {.text = "y"}));
}

TEST(ExternalRenderOwner, CutsPicturesIntoBandsForTheirLines) {
    Host host;
    host.frame.images[0] = {{std::make_shared<platform::Bitmap>(10, 35), 3, 2.5, 3.5}};
    host.damage();
    ASSERT_EQ(host.row(0).images.size(), 1U);
    const TerminalImage& first = host.row(0).images[0];
    EXPECT_EQ(first.col, 3);
    EXPECT_EQ(first.cols, 2.5);
    EXPECT_EQ(first.sourceY, 20);
    EXPECT_EQ(first.rows, 1);
    ASSERT_EQ(host.row(1).images.size(), 1U);
    EXPECT_EQ(host.row(1).images[0].rows, 0.5);
    EXPECT_EQ(host.row(1).images[0].sourceHeight, 5);
    EXPECT_TRUE(host.row(2).images.empty());
}

TEST(ExternalRenderOwner, LeavesOutImagesWithoutAllTheirPixels) {
    // The first case is complete, the second lacks one byte of 16, and the third wants 3 pixels
    // from a picture 2 wide.
    for (const auto& [bytes, width, count] : {std::tuple{16, 2, 1}, {15, 2, 0}, {16, 3, 0}}) {
        Host host;
        host.frame.kitty = kittyImage(static_cast<std::size_t>(bytes), width);
        host.damage();
        EXPECT_EQ(host.owner.snapshot()->kitty.placements.size(), static_cast<std::size_t>(count))
            << bytes << " bytes, " << width << " pixels shown";
    }
}

struct CellCase {
    const char* what;
    TerminalRowStore::Cell cell;
    std::int64_t column;
    bool isTaken;
    const char* text;
};

// The line has columns 0 to 2. The bytes ED A0 80 would encode a surrogate, which UTF-8 forbids,
// and CC begins a two-byte sequence that has no second byte.
const CellCase cells[] = {
    {"a letter", {.text = "a"}, 0, true, "a"},
    {"a letter with a mark", {.text = "a\u0301"}, 2, true, "a\u0301"},
    {"a blank", {}, 1, true, ""},
    {"a column behind the line", {.text = "a"}, 3, false, ""},
    {"a column before it", {.text = "a"}, -1, false, ""},
    {"a surrogate", {.text = "\xED\xA0\x80"}, 0, false, ""},
    {"half a character", {.text = "a\xCC"}, 0, false, ""},
};

TEST(TerminalRowStore, TakesCellsThatFitIntoTheirLine) {
    for (const CellCase& each : cells) {
        TerminalRowStore store;
        const auto line = store.makeLine(3);
        EXPECT_EQ(store.setCell(*line, each.column, each.cell), each.isTaken) << each.what;
        // An accepted cell raises the generation by one, even a blank written over a blank. A
        // refused one must leave it alone, or the line would look changed.
        EXPECT_EQ(line->generation(), each.isTaken ? 1U : 0U) << each.what;
        if (!each.isTaken) continue;
        const PackedCell cell = (*line)[each.column];
        EXPECT_EQ(cell.hasCharacter() ? store.arena()->text(cell) : "", each.text) << each.what;
    }
}

TEST(TerminalRowStore, TellsThatItIsNearlyFullAndThenDropsColours) {
    TerminalRowStore store;
    const auto line = store.makeLine(1);
    // Writes to the same cell again and again. The styles of overwritten cells still count against
    // the capacity, or the loops below would not end.
    const auto write = [&](unsigned color) {
        const auto shade = Attribute::Color::trueColor(std::uint8_t(color >> 16), std::uint8_t(color >> 8),
                                                       std::uint8_t(color));
        store.setCell(*line, 0, {.text = "a", .attribute = {.fg = shade}});
    };
    // Each write takes the next number as its colour, so this also counts the styles asked for.
    unsigned color = 0;
    while (!store.isNearCapacity()) write(++color);
    EXPECT_EQ(color, 58'982U);
    while (store.remainingStyleCapacity() > 0) write(++color);
    // No style is left for this new colour, so the cell falls back to the default attribute but
    // keeps its character.
    write(++color);
    EXPECT_EQ(store.arena()->attribute((*line)[0]), Attribute{});
    EXPECT_EQ(store.arena()->text((*line)[0]), "a");
}

} // namespace

} // namespace cobaltine
