/*
 * Checks what a content snapshot copies out of a terminal: which rows a region selects, the text
 * and look of their cells, the cursor, and the state that decides how input is encoded. The
 * fixture fills the normal buffer by hand and holds the terminal's lock, so the tests can call the
 * functions ending in Locked directly. Rows are known by two numbers: their index in the buffer,
 * and an absolute row that also counts the lines that have left the scrollback.
 */
#include "engine/reports/TerminalContentSnapshot.h"

#include "engine/model/GraphemeBreaker.h"
#include "engine/model/UnicodeUtil.h"
#include "engine/terminal/Terminal.h"
#include "platform/Text.h"

#include <gtest/gtest.h>
#include <limits>
#include <mutex>

namespace cobaltine {
namespace {

using namespace std::literals;

// Puts characters straight into the cells, past the parser, so cursor, wrapping and modes stay
// untouched. The row must already have enough cells. takeScalar shortens the text, which is what
// ends the loop.
void write(Buffer& buffer, std::int64_t row, std::int64_t column, std::string_view text) {
    while (!text.empty()) {
        const char32_t scalar = platform::takeScalar(text);
        const int width = UnicodeUtil::columns(UnicodeUtil::widthClass(scalar));
        buffer.lines()[row].setCharData(column, CharData::character(scalar, width));
        // The second half of a wide character is a cell of width 0 with code 0; "日" at column 0
        // fills columns 0 and 1, and the next character goes to column 2.
        if (width == 2) buffer.lines()[row].setCharData(column + 1, CharData::character(0, 0));
        column += width;
    }
}

/// Five columns and two rows, with the lines "0" to "2" above the screen and "3" and "4" on it. Ten lines
/// have left the scrollback before.
struct TerminalContentSnapshotTest : testing::Test {
    std::shared_ptr<Terminal> terminal = std::make_shared<Terminal>(nullptr);
    // Held from construction on. It is declared after the terminal and so released before the
    // terminal can be destroyed.
    std::unique_lock<TerminalLock> lock{terminal->terminalLock};
    Buffer& buffer = terminal->normalBuffer();

    void SetUp() override {
        terminal->resize({.cols = 5, .rows = 2});
        while (buffer.lines().count() < 5) buffer.lines().append({});
        for (std::int64_t row = 0; row < 5; ++row) write(buffer, row, 0, std::to_string(row));
        buffer.setYBase(3);
        buffer.setYDisp(3);
        // An absolute row is the index plus these 10: the five rows are 10 to 14, and the screen,
        // which begins at index 3, starts at 13.
        buffer.setLinesTop(10);
    }

    // Joins the rows without a separator, so "34" stands for two rows.
    std::string text(const TerminalContentSnapshot& snapshot) const {
        std::string result;
        for (const auto& row : snapshot.rows) result += row.text();
        return result;
    }
};

TEST_F(TerminalContentSnapshotTest, copiesTheRowsOfARegion) {
    constexpr std::int64_t most = std::numeric_limits<std::int64_t>::max();
    constexpr std::int64_t least = std::numeric_limits<std::int64_t>::min();
    // Scrolled back by two rows, so that the viewport, which starts at 11, can be told from the
    // live screen at 13.
    buffer.setYDisp(1);
    struct Case {
        std::string_view name;
        TerminalContentRegion region;
        std::string_view text;
        AbsoluteRowRange range;
    };
    // Ranges exclude their end and are cut to the rows that exist, 10 to 15. History counts back
    // from the live screen: 2 starts at 13 - 2 = 11, and a negative number acts like 0. A range
    // with nothing in it still gets a position: {2, 9} becomes {10, 10}, and the reversed {13, 11}
    // becomes {13, 13}. The extreme numbers would overflow if rows were added to or subtracted
    // from them before the cut.
    const Case cases[] = {
        {"all", region::All{}, "01234", {10, 15}},
        {"viewport, scrolled back", region::Viewport{}, "12", {11, 13}},
        {"no history", region::History{0}, "34", {13, 15}},
        {"negative history", region::History{least}, "34", {13, 15}},
        {"some history", region::History{2}, "1234", {11, 15}},
        {"more history than there is", region::History{most}, "01234", {10, 15}},
        {"rows", AbsoluteRowRange{11, 13}, "12", {11, 13}},
        {"rows that are gone", AbsoluteRowRange{2, 9}, "", {10, 10}},
        {"rows past the end", AbsoluteRowRange{14, 99}, "4", {14, 15}},
        {"rows far past the end", AbsoluteRowRange{most, most}, "", {15, 15}},
        {"rows upside down", AbsoluteRowRange{13, 11}, "", {13, 13}},
        {"any rows", AbsoluteRowRange{least, most}, "01234", {10, 15}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        const auto snapshot = contentSnapshotLocked(*terminal, each.region, BufferKind::active);
        EXPECT_EQ(text(snapshot), each.text);
        EXPECT_EQ(snapshot.capturedRange, each.range);
        // Neither the region nor scrolling back moves the live top: 10 + 3.
        EXPECT_EQ(snapshot.liveTopRow, 13);
        if (!snapshot.rows.empty()) EXPECT_EQ(snapshot.rows[0].absoluteRow, each.range.start);
    }
}

TEST_F(TerminalContentSnapshotTest, readsTheTextOfARow) {
    struct Case {
        std::string_view name;
        std::int64_t column;
        std::string_view written;
        std::string_view text;
    };
    // Cells that were never written read as spaces before a character and are dropped after the
    // last one, while written spaces stay. The second half of a wide character adds nothing,
    // neither a space nor a NUL.
    const Case cases[] = {
        {"nothing", 0, "", ""},
        {"a gap", 2, "x", "  x"},
        {"spaces at the end were written", 0, "x  ", "x  "},
        {"wide characters", 0, "日本", "日本"},
        {"a wide character at the edge", 3, "日", "   日"},
        {"a gap behind a wide character", 0, "日", "日"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        // Clears the "4" from SetUp as well as what the case before wrote.
        buffer.lines()[4].fill({});
        write(buffer, 4, each.column, each.written);
        // The text read straight from the buffer and the text of the copied row must agree.
        EXPECT_EQ(contentRowText(buffer, 4, 5), each.text);
        EXPECT_EQ(contentSnapshotLocked(*terminal, region::All{}, BufferKind::active).rows[4].text(),
                  each.text);
    }
}

TEST_F(TerminalContentSnapshotTest, cutsARowThatIsStoredWider) {
    buffer.lines()[4].resize(8, {});
    // "日" takes columns 4 and 5, so a cut at five columns goes through its middle.
    write(buffer, 4, 0, "abcd日fg");
    // Without history the copy holds only the two screen rows, so index 1 is buffer row 4.
    const auto row = contentSnapshotLocked(*terminal, region::History{0}, BufferKind::normal).rows[1];
    EXPECT_EQ(row.cells.size(), 5U);
    EXPECT_EQ(row.text(), "abcd日") << "the character at the edge keeps its text";
    EXPECT_EQ(contentRowText(buffer, 4, 5), "abcd日");
    EXPECT_EQ(contentRowText(buffer, 4, 3), "abc");
    // A negative width counts as no columns at all.
    EXPECT_EQ(contentRowText(buffer, 4, -1), "");
}

TEST_F(TerminalContentSnapshotTest, tellsBlankCellsFromSpaces) {
    // "日" fills columns 0 and 1 and the space column 2; columns 3 and 4 were never written.
    write(buffer, 3, 0, "日 ");
    const auto cells = contentSnapshotLocked(*terminal, region::History{0}, BufferKind::normal).rows[0].cells;
    ASSERT_EQ(cells.size(), 5U);
    EXPECT_EQ(cells[0], (TerminalCellSnapshot{.text = "日", .width = 2, .attribute = {}}));
    EXPECT_EQ(cells[1].width, 0);
    EXPECT_FALSE(cells[2].isBlank());
    EXPECT_TRUE(cells[3].isBlank());
    // A blank cell holds one NUL character, not an empty text. The sv suffix keeps the length of
    // 1; a plain literal would compare as empty.
    EXPECT_EQ(cells[3].text, "\0"sv);
}

TEST_F(TerminalContentSnapshotTest, keepsLookWrapsAndModes) {
    const Attribute red{.fg = Attribute::Color::ansi256(1), .style = CharacterStyle::bold};
    buffer.lines()[4].setCharData(0, {.code = 'x', .attribute = red});
    // The cause is stored on the row that continues, so row 4 is wrapped and row 3, where the line
    // would begin, is not.
    buffer.lines()[4].setWrapCause(BufferLine::WrapCause::screenEdge);
    // In order: application cursor keys, mouse reports for any motion, focus reports, bracketed
    // paste, application keypad, and a push of the keyboard flags 5.
    terminal->feed("\033[?1;1003;1004;2004h\033=\033[>5u");

    const auto snapshot = contentSnapshotLocked(*terminal, region::History{0}, BufferKind::active);
    EXPECT_FALSE(snapshot.rows[0].isWrapped);
    EXPECT_TRUE(snapshot.rows[1].isWrapped);
    EXPECT_EQ(snapshot.rows[1].cells[0].attribute, red);
    EXPECT_EQ(snapshot.inputState,
              (TerminalInputStateSnapshot{.dimensions = {.cols = 5, .rows = 2},
                                          .isAlternateBuffer = false,
                                          .applicationCursor = true,
                                          .applicationKeypad = true,
                                          .bracketedPasteMode = true,
                                          .mouseMode = MouseMode::anyEvent,
                                          .keyboardEnhancementFlags = KittyKeyboardFlags::fromRaw(5),
                                          .focusReportingEnabled = true}));
}

TEST_F(TerminalContentSnapshotTest, tellsTheScreenItCopiedFromTheOneShown) {
    terminal->modes.applicationCursor = true;
    terminal->altKeyboard.flags = KittyKeyboardFlag::reportEvents;
    // The alternate screen is copied while the normal one is shown. The input state goes by the
    // shown screen, so the flags set for the alternate keyboard don't appear yet.
    auto snapshot = contentSnapshotLocked(*terminal, region::Viewport{}, BufferKind::alt);
    EXPECT_EQ(snapshot.bufferKind, BufferKind::alt);
    EXPECT_FALSE(snapshot.inputState.isAlternateBuffer);
    EXPECT_TRUE(snapshot.inputState.applicationCursor);
    EXPECT_TRUE(snapshot.inputState.keyboardEnhancementFlags.isEmpty());

    // Now the other way round: the copied rows and cursor are the normal screen's, but the input
    // state already has the alternate keyboard's flags.
    terminal->activateAltBuffer(false);
    buffer.setX(2);
    buffer.setY(1);
    snapshot = contentSnapshotLocked(*terminal, region::Viewport{}, BufferKind::normal);
    EXPECT_EQ(snapshot.bufferKind, BufferKind::normal);
    // 10 lines gone, 3 above the screen, and the cursor on screen row 1.
    EXPECT_EQ(snapshot.cursorRow, 14);
    EXPECT_EQ(snapshot.cursorColumn, 2);
    EXPECT_TRUE(snapshot.inputState.isAlternateBuffer);
    EXPECT_EQ(snapshot.inputState.keyboardEnhancementFlags, KittyKeyboardFlag::reportEvents);

    // The functions without Locked in their names take the lock themselves, so the fixture has to
    // let go of it first.
    lock.unlock();
    EXPECT_EQ(contentSnapshot(*terminal, region::Viewport{}, BufferKind::active).bufferKind, BufferKind::alt);
    EXPECT_EQ(inputStateSnapshot(*terminal).dimensions, (TerminalDimensions{.cols = 5, .rows = 2}));
    // Without the lock the call must end the process. The empty pattern accepts whatever message
    // it dies with.
    EXPECT_DEATH(inputStateSnapshotLocked(*terminal), "");
}

} // namespace
} // namespace cobaltine
