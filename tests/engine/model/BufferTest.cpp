/*
 * Checks with fixed examples what a Buffer does to its text, cursors, view and scrollback when its
 * size or history changes, and tests TabStops and LineChangeTracker along with it. Most tests
 * follow one path: create a buffer, fill its viewport, let a Typist write, change something, and
 * compare rows and positions. Rows are counted in two ways, from the start of the ring for lines()
 * and yBase, and from the top of the screen for the cursors.
 */
#include "engine/model/Buffer.h"
#include "engine/model/LineChangeTracker.h"
#include "tests/engine/model/Typist.h"

#include <array>
#include <functional>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <optional>
#include <string>
#include <vector>

namespace cobaltine {
namespace {

using WrapCause = BufferLine::WrapCause;

struct ResizeCase {
    const char* what;
    Buffer::Size from;
    std::int64_t scrollback;
    const char32_t* typed;
    std::int64_t cursorUp; ///< rows, after typing
    Buffer::Size to;
    // One string for all ring rows: "|" ends a text, and a backslash stands where a row goes on in
    // the next one.
    const char* all; ///< scrollback and screen
    // The number of rows in the scrollback, which is also the ring row where the screen begins.
    std::int64_t yBase;
    std::int64_t y;
};

// In the first case four rows on a screen of two leave a yBase of 2; a third screen row takes c's
// predecessor b back, so yBase becomes 1 and the cursor moves down to 2. With a history of 3 and
// two columns, the texts need six rows where 3 + 2 = 5 fit, so "ab" is lost from the top.
const ResizeCase resizes[] = {
    {"rows come back from the scrollback", {4, 2}, 9, U"a\nb\nc\nd", 0, {4, 3}, "a|b|c|d|", 1, 2},
    {"blank rows are added without one", {4, 2}, 9, U"a\nb", 0, {4, 4}, "a|b|||", 0, 1},
    {"blank rows below the cursor go first", {4, 4}, 9, U"a\nb", 0, {4, 2}, "a|b|", 0, 1},
    {"a space makes no row worth keeping", {4, 4}, 9, U"a\nb\n\n ", 2, {4, 2}, "a|b|", 0, 1},
    {"rows above the cursor go into the scrollback", {4, 3}, 9, U"a\nb\nc", 0, {4, 2}, "a|b|c|", 1, 1},
    {"text below the cursor is kept", {4, 3}, 9, U"a\nb\nc", 1, {4, 2}, "a|b|c|", 1, 0},
    {"wider joins", {3, 3}, 9, U"abcdef\nx", 0, {6, 3}, "abcdef|x||", 0, 1},
    {"wider joins in the scrollback", {3, 2}, 9, U"abcdef\nx\ny", 0, {6, 2}, "abcdef|x|y|", 1, 1},
    {"wider joins below the cursor", {3, 4}, 9, U"x\ny\nabcdef", 2, {6, 4}, "x|y|abcdef||", 0, 1},
    {"wider fills up with history", {3, 4}, 9, U"p\nq\nabcdef\nx\ny", 1, {6, 4}, "p|q|abcdef|x|y|", 1, 2},
    {"history as far as it goes", {4, 2}, 3, U"abcd\nefgh\nij\nk", 0, {2, 2}, "cd|ef\\gh|ij|k|", 3, 1},
    {"narrower splits", {6, 4}, 9, U"abcdefg\nx", 0, {3, 4}, "abc\\def\\g|x|", 0, 3},
    {"narrower splits below the cursor", {6, 3}, 9, U"v\nx\nabcdef", 1, {3, 3}, "v|x|abc\\def|", 1, 0},
    {"a wide character does not straddle the edge", {4, 4}, 9, U"ab一x\ny", 0, {3, 4}, "ab\\一x|y||", 0, 2},
    {"what it left empty closes again", {3, 4}, 9, U"ab一x\ny", 0, {5, 4}, "ab一x|y|||", 0, 1},
    {"without a scrollback the top is lost", {6, 2}, 0, U"abcdef\nx", 0, {3, 2}, "def|x|", 0, 1},
    {"the cursor stays at the end of its text", {4, 3}, 9, U"a\nbcde", 0, {2, 3}, "a|bc\\de|", 0, 2},
};

TEST(Buffer, KeepsTextAndCursorWhenItsSizeChanges) {
    for (const ResizeCase& param : resizes) {
        SCOPED_TRACE(param.what);
        Buffer buffer(param.from, {.scrollback = param.scrollback});
        buffer.fillViewportRows();
        Typist(buffer).type(param.typed);
        // Typing leaves the cursor at the end of the text; moving it up puts text below it, which
        // the resize must not drop.
        buffer.setY(buffer.y() - param.cursorUp);

        buffer.resize(param.to);
        EXPECT_EQ(text(buffer), param.all);
        EXPECT_EQ(buffer.yBase(), param.yBase);
        EXPECT_EQ(buffer.y(), param.y);
    }
}

/// What the terminal would do with the row numbers that it keeps.
class RowFollower final : public BufferOwner {
  public:
    explicit RowFollower(std::int64_t row) : row(row) {}
    // The moves are given in the old row numbers, so only the first one that contains the row
    // applies; going on could move it twice. A row in none of them stays, and one without a
    // distance is gone.
    void rowsMoved(const Buffer&, std::span<const RowMove> moves) override {
        if (!row) return;
        for (const RowMove& move : moves) {
            if (*row < move.first || *row > move.last) continue;
            row = move.movedBy ? std::optional(*row + *move.movedBy) : std::nullopt;
            return;
        }
    }
    std::optional<std::int64_t> row;
};

// Follows one row at a time through each change and compares the place the owner was told with the
// place where the text really is.
TEST(Buffer, TellsWhereRowsWent) {
    const std::pair<const char*, std::function<void(Buffer&)>> changes[] = {
        {"narrower", [](Buffer& buffer) { buffer.resize({4, 3}); }},
        {"narrower and lower", [](Buffer& buffer) { buffer.resize({3, 2}); }},
        {"wider", [](Buffer& buffer) { buffer.resize({20, 3}); }},
        {"a smaller history", [](Buffer& buffer) { buffer.changeHistorySize(3); }},
        {"no history", [](Buffer& buffer) { buffer.clearScrollback(); }},
        {"a reset", [](Buffer& buffer) { buffer.clear(); }},
    };
    for (const auto& [what, change] : changes) {
        // Every line is known by its first letter, wherever it wraps.
        for (std::int64_t row = 0; row < 10; ++row) {
            SCOPED_TRACE(std::string(what) + ", row " + std::to_string(row));
            // The change alters the buffer, so each followed row needs a new one.
            Buffer buffer({.cols = 8, .rows = 3}, {.scrollback = 9});
            buffer.fillViewportRows();
            // At eight columns the first text takes two rows and the others one each; with the
            // blank row at the end that makes ten, all within the 3 + 9 that fit.
            Typist(buffer).type(U"a23456789012\nb\nc23456\nd\ne\nf2345678\ng\nh\n");
            const std::string letter = buffer.lines()[row].translateToString().substr(0, 1);
            const bool isStart = !buffer.lines()[row].isWrapped();
            RowFollower follower(row);
            // Set after typing, so that the follower hears only of the change under test.
            buffer.setOwner(&follower);
            change(buffer);
            // Rows that continue a text and the blank one have no first letter to be known by.
            // They go through the change all the same, but are not compared.
            if (!isStart || letter[0] == 0) continue;
            if (follower.row)
                EXPECT_EQ(buffer.lines()[*follower.row].translateToString().substr(0, 1), letter);
            else
                EXPECT_EQ(text(buffer).find(letter), std::string::npos) << "still there: " << text(buffer);
        }
    }
}

TEST(Buffer, KeepsNoScrollbackOfAnAlternateScreen) {
    Buffer buffer({.cols = 80, .rows = 25});
    buffer.resize({80, 24}); // before it was ever shown
    buffer.fillViewportRows();
    // Exactly the rows of the screen, so nothing that scrolls off is kept.
    EXPECT_EQ(buffer.lines().maxLength(), 24);
    buffer.resize({80, 30});
    buffer.resize({80, 20});
    EXPECT_EQ(buffer.lines().count(), 20);
    EXPECT_EQ(buffer.yBase(), 0);
}

struct WrapCase {
    const char* what;
    std::int64_t x;
    // The cursor stands on the last column, which is already written, and the next character goes
    // to the next line.
    bool pendingWrap;
    std::int64_t cols;
    std::int64_t newX;
    bool newPendingWrap;
};

// A waiting cursor belongs behind its text. At 100 columns there is room for that, so 79 becomes
// 80 and it waits no longer; at 60 it stops at 59 and waits. Column 70 has no place there either
// and ends up waiting at 59, while column 59 still fits as it is.
TEST(Buffer, FindsThePlaceOfACursorThatWaitsToWrap) {
    const WrapCase cases[] = {
        {"wider", 79, true, 100, 80, false},    {"narrower", 79, true, 60, 59, true},
        {"cut", 70, false, 60, 59, true},       {"just fits", 59, false, 60, 59, false},
        {"same width", 79, true, 80, 79, true},
    };
    for (const WrapCase& param : cases) {
        SCOPED_TRACE(param.what);
        Buffer buffer({.cols = 80, .rows = 2}, {.scrollback = 5});
        buffer.fillViewportRows();
        buffer.setX(param.x);
        buffer.setPendingWrap(param.pendingWrap);
        // The saved cursor gets the same place, as it has to follow the same rules.
        buffer.savedCursor = {.x = param.x, .pendingWrap = param.pendingWrap};
        buffer.resize({param.cols, 3});
        EXPECT_EQ(buffer.x(), param.newX);
        EXPECT_EQ(buffer.pendingWrap(), param.newPendingWrap);
        EXPECT_EQ(buffer.savedCursor.x, param.newX);
        EXPECT_EQ(buffer.savedCursor.pendingWrap, param.newPendingWrap);
    }
}

TEST(Buffer, KeepsTheViewOnItsTextWhileTheUserReadsBack) {
    Buffer buffer({.cols = 6, .rows = 2}, {.scrollback = 50});
    buffer.fillViewportRows();
    Typist(buffer).type(U"abcdef\nabcdef\nhere\nabcdef\nb\nc");
    // Row 2 is "here". At three columns the two texts above it take two rows each, so the view has
    // to move to row 4 to keep it on top.
    buffer.setYDisp(2);
    for (const std::int64_t cols : {3, 6, 2, 20}) {
        buffer.resize({cols, 2});
        EXPECT_EQ(buffer.getChar({0, 0}).code, U'h') << cols << " columns: " << text(buffer);
    }
}

/// The rows up to the first blank one, each with how it goes on with the one above: "=" after a full one, "~"
/// otherwise.
std::string wraps(const Buffer& buffer) {
    std::string text;
    // Ends only at a blank row, so the buffer must have one below its text.
    for (std::int64_t row = 0; buffer.lines()[row].hasAnyContent(); ++row) {
        const BufferLine& line = buffer.lines()[row];
        // The wrap cause is the index here: 0 for a row of its own, 1 for soft and 2 for the
        // screen edge. Another order of the enumerators would change the signs.
        text += std::array{"|", "~", "="}[static_cast<std::size_t>(line.wrapCause())];
        text += line.translateToString({.trimRight = true, .skipNullCellsFollowingWide = true});
    }
    return text;
}

TEST(Buffer, RemembersWhichTextFilledItsLineWhenTheWidthChanges) {
    struct Case {
        const char* what;
        const char32_t* typed;
        WrapCause secondLine;
        std::int64_t cols;
        const char* after;
    };
    // At six columns "abcdefgh" breaks before g. At three, the new break before d is one at the
    // screen edge, while the old one before g keeps the cause it had. In the third case "efg"
    // leaves one column free, too little for the wide character, and that counts as the screen
    // edge too.
    const Case cases[] = {
        {"narrower", U"abcdefgh\nx", WrapCause::screenEdge, 3, "|abc=def=gh|x"},
        {"wrapped for another reason", U"abcdefgh\nx", WrapCause::soft, 3, "|abc=def~gh|x"},
        {"before a wide character", U"abcdefg一\nx", WrapCause::screenEdge, 4, "|abcd=efg=一|x"},
        {"with the cursor", U"abcdefgh", WrapCause::screenEdge, 3, "|abc=def=gh"},
    };
    for (const Case& param : cases) {
        SCOPED_TRACE(param.what);
        const BidiPresentationState bidi{.boxMirroring = true};
        Buffer buffer({.cols = 6, .rows = 9}, {.scrollback = 9, .bidiState = bidi});
        buffer.fillViewportRows();
        Typist(buffer).type(param.typed);
        buffer.lines()[1].setWrapCause(param.secondLine);
        buffer.resize({param.cols, 9});
        EXPECT_EQ(wraps(buffer), param.after);
        // In each case row 2 exists only since the resize, so it must have got its bidi state from
        // there.
        EXPECT_EQ(buffer.lines()[2].bidiState(), bidi);
    }
}

TEST(Buffer, KeepsTheSavedCursorOnItsText) {
    Buffer buffer({.cols = 6, .rows = 4}, {.scrollback = 50});
    buffer.fillViewportRows();
    Typist(buffer).type(U"a2345678\nb\nc2345678\nd");
    // The texts take six rows, of which the last four are on screen; "b" is ring row 2 and so the
    // top one.
    buffer.savedCursor.y = 0; // "b"
    for (const Buffer::Size size : {Buffer::Size{12, 4}, {4, 6}, {4, 5}, {12, 5}, {6, 4}}) {
        buffer.resize(size);
        EXPECT_EQ(buffer.lines()[buffer.yBase() + buffer.savedCursor.y].charData(0).code, U'b')
            << size.cols << " columns, " << size.rows << " rows: " << screen(buffer);
    }
}

TEST(Buffer, KeepsScreenAndCursorsWhenItsHistoryChanges) {
    Buffer buffer({.cols = 4, .rows = 4}, {.scrollback = 9});
    buffer.fillViewportRows();
    Typist(buffer).type(U"a\nb\nc\nd\ne\nf\ng\nh");
    buffer.savedCursor.y = 2;
    // The history of four rows is cut to 4, 2 and 0 and then allowed to grow again, which brings
    // nothing back; the screen stays the same throughout.
    for (const int history : {4, 2, 0, 9}) {
        buffer.changeHistorySize(history);
        EXPECT_EQ(buffer.savedCursor.y, 2) << history;
        EXPECT_EQ(buffer.y(), 3) << history;
        EXPECT_EQ(screen(buffer), "e|f|g|h|");
    }
}

TEST(Buffer, HasEmptyCellsBesideItsLines) {
    Buffer buffer({.cols = 2, .rows = 1});
    buffer.fillViewportRows();
    Typist(buffer).type(U"ab");
    EXPECT_EQ(buffer.getChar({1, 0}).code, U'b');
    // Column 2 is one past the end and -1 one before the start; both read as an empty cell.
    EXPECT_EQ(buffer.getChar({2, 0}), CharData{});
    EXPECT_EQ(buffer.getChar({-1, 0}), CharData{});
}

TEST(TabStops, StayWhereTheyWereSet) {
    const auto stops = [](const TabStops& tabs, std::int64_t cols) {
        std::vector<std::int64_t> stops;
        for (std::int64_t column = 0; column < cols; ++column)
            if (tabs.isSet(column)) stops.push_back(column);
        return stops;
    };
    TabStops tabs(20);
    EXPECT_THAT(stops(tabs, 20), testing::ElementsAre(0, 8, 16));
    // There is no stop after 16, so the last column given is the answer.
    EXPECT_EQ(tabs.next(16, 19), 19);
    EXPECT_EQ(tabs.next(19, 19), 19);
    EXPECT_EQ(tabs.next(18, 10), 10) << "back to the margin";
    EXPECT_EQ(tabs.previous(9), 8);
    EXPECT_EQ(tabs.previous(8), 0);
    // Beyond the 20 columns, and without a trace in the stops that are checked later.
    tabs.set(99);

    tabs.clearAll();
    tabs.set(5);
    tabs.resize(30);
    // Counting by eights from 5 gives 13, 21 and 29. Column 13 existed before the resize and stays
    // without a stop, so only 21 and 29 are new.
    EXPECT_THAT(stops(tabs, 30), testing::ElementsAre(5, 21, 29))
        << "new columns only, counted on from the last";
    tabs.resize(10);
    EXPECT_EQ(tabs.previous(10), 5);
}

TEST(LineChangeTracker, TellsMovedTextFromChangedText) {
    Buffer buffer({.cols = 4, .rows = 3}, {.scrollback = 9});
    buffer.fillViewportRows();
    Typist typist(buffer);
    LineChangeTracker tracker;
    typist.type(U"a\nb\nc");
    tracker.capture(buffer, 3);
    EXPECT_FALSE(tracker.changedRows(buffer, 3));
    EXPECT_FALSE(tracker.scrollInvariantChangedRows(buffer, 3));
    // A capture of three rows cannot be compared with four, so all of them count as changed.
    EXPECT_EQ(tracker.changedRows(buffer, 4), (RowRange{0, 3})) << "another number of rows";

    typist.type(U"!");
    EXPECT_EQ(tracker.changedRows(buffer, 3), (RowRange{2, 2}));
    tracker.capture(buffer, 3);
    typist.newLine();
    EXPECT_EQ(tracker.changedRows(buffer, 3), (RowRange{0, 2}));
    // The new line scrolled the screen by one, so each screen row shows other text. Counted in
    // ring rows the old text stayed where it was, and only row 3, the new one at the bottom, is
    // different.
    EXPECT_EQ(tracker.scrollInvariantChangedRows(buffer, 3), (RowRange{3, 3}));
}

} // namespace
} // namespace cobaltine
