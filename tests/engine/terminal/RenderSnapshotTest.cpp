#include "engine/terminal/Terminal.h"

#include <gtest/gtest.h>

using namespace cobaltine;

namespace {

/// A terminal of which a host takes pictures, as it does without the lock.
struct RenderSnapshotTest : testing::Test {
    std::shared_ptr<Terminal> terminal = std::make_shared<Terminal>(nullptr);

    void SetUp() override {
        terminal->terminalLock.withLock([&] { terminal->resize({.cols = 6, .rows = 6}); });
    }

    void feed(std::string_view text) {
        terminal->terminalLock.withLock([&] { terminal->feed(text); });
    }
    void drawn() {
        terminal->terminalLock.withLock([&] { terminal->clearUpdateRange(); });
    }
    TerminalRenderSnapshot changes() { return terminal->makeRenderSnapshot(RenderSnapshotScope::dirty); }
};

using Kind = RenderSnapshotDirtyKind;
using Range = RenderSnapshotRange;

} // namespace

TEST_F(RenderSnapshotTest, holdsTheRowsThatChangedSinceTheHostDrew) {
    TerminalRenderSnapshot snapshot = changes();
    EXPECT_EQ(snapshot.dirtyKind, Kind::full);
    EXPECT_EQ(snapshot.lines.size(), 6);
    drawn();
    snapshot = changes();
    EXPECT_EQ(snapshot.dirtyKind, Kind::clean);
    EXPECT_TRUE(snapshot.lines.empty());

    feed("\x1B[3;1Hx\x1B[5;1H");
    snapshot = changes();
    EXPECT_EQ(snapshot.dirtyKind, Kind::partial);
    EXPECT_EQ(snapshot.dirtyRange, (Range{0, 4})) << "from the cursor's old row to its new one";
    ASSERT_EQ(snapshot.lines.size(), 5);
    EXPECT_EQ(snapshot.lines[2].cells[0].text, "x");
    drawn();

    feed("\x1B[?5h");
    EXPECT_EQ(changes().dirtyKind, Kind::full) << "reversed colours change every row";
}

TEST_F(RenderSnapshotTest, holdsTheRowsWhereChangesAreSeenWhileTheUserLooksBack) {
    feed("\x1B[6;1H\n\n\x1B[H");
    terminal->terminalLock.withLock([&] { terminal->buffer().setYDisp(0); });
    changes();
    drawn();
    feed("\x1B[2;1Hx\x1B[H");
    const TerminalRenderSnapshot snapshot = changes();
    ASSERT_GT(snapshot.lines.size(), 3);
    EXPECT_EQ(snapshot.lines[3 - std::size_t(snapshot.dirtyRange->startY)].cells[0].text, "x");
}

TEST_F(RenderSnapshotTest, holdsTheRowsThatTakeThePlaceOfAClearedScrollback) {
    feed("0\r\n1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7\r\n8");
    terminal->terminalLock.withLock([&] { terminal->buffer().setYDisp(0); });
    changes();
    drawn();
    feed("\x1B[3J");
    const TerminalRenderSnapshot snapshot = changes();
    EXPECT_EQ(snapshot.dirtyKind, Kind::full);
    EXPECT_EQ(snapshot.lines[0].cells[0].text, "3");
}

TEST_F(RenderSnapshotTest, spellsOutCellsAndTheCursor) {
    feed("\x1B[41m日\x1B[m\x1B[?25l");
    const TerminalRenderSnapshot snapshot = terminal->makeRenderSnapshot(RenderSnapshotScope::full);
    const std::vector<RenderSnapshotCell>& cells = snapshot.lines[0].cells;
    ASSERT_EQ(cells.size(), 6);
    EXPECT_EQ(cells[0].text, "日");
    EXPECT_EQ(cells[0].width, 2);
    EXPECT_EQ(cells[1].text, "");
    EXPECT_EQ(cells[1].widthState, WidthState::spacerTail);
    EXPECT_EQ(cells[1].attribute.bg, Attribute::Color::ansi256(1));
    EXPECT_EQ(cells[2], RenderSnapshotCell{});
    EXPECT_EQ(snapshot.cursor, (RenderSnapshotCursor{.x = 2, .y = 0, .hidden = true, .blink = true}));
}
