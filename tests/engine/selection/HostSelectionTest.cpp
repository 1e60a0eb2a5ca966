/*
 * Checks selection as a host drives it, with press and drag events in screen cells, and what it
 * reads back: the selected text, the spans to draw and the viewport. Events go through
 * updateSelection, which tells whether it accepted them, while output goes through
 * feedPreservingSelection so that the selection moves along with its text. The last tests feed the
 * terminal directly instead, which leaves the selection pointing at rows that the other screen
 * doesn't have.
 */
#include "engine/selection/HostSelection.h"

#include "engine/terminal/Terminal.h"

#include <gtest/gtest.h>
#include <limits>
#include <mutex>

namespace cobaltine {

namespace {

using enum HostSelectionAction;
using enum HostSelectionMode;

/// A host that draws the terminal itself, with "one 日本語 two" on its second row.
struct Host {
    // The selection refers to the terminal, so the terminal has to stay declared before it.
    explicit Host(bool exclusiveEnd = true) : selection(*terminal, {.exclusiveEnd = exclusiveEnd}) {
        // Row 0 stays empty. Row 1 fills all 14 columns: "one" at 0 to 2, 日 at 4 and 5, 本 at 6 and
        // 7, 語 at 8 and 9, "two" at 11 to 13.
        feed("\r\none 日本語 two\r\nthree four");
    }
    void feed(std::string_view text) {
        feedPreservingSelection(selection, {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
    }

    std::shared_ptr<Terminal> terminal = std::make_shared<Terminal>(nullptr, [] {
        TerminalOptions options;
        options.cols = 14;
        options.rows = 4;
        return options;
    }());
    SelectionService selection;
};

TEST(HostSelection, FollowsPressesAndDrags) {
    struct Case {
        const char* name;
        std::vector<HostSelectionEvent> events;
        std::string_view text;
    };
    // Events give column, then row. A wide character is taken whole from either half: a drag from
    // column 1 to 6 ends on the first half of 本 and yields "ne 日本". The pressed cell stays
    // selected when the drag changes sides: press 5, drag to 1, then to 8 gives "日本語" and no
    // longer "ne". Word and row modes widen both ends to whole words or rows.
    const Case cases[] = {
        {"a press takes its cell", {{press, 1, 1}}, "n"},
        {"either half of a wide character", {{press, 5, 1}}, "日"},
        {"a drag includes both cells", {{press, 1, 1}, {drag, 6, 1}}, "ne 日本"},
        {"and backwards", {{press, 7, 1}, {drag, 1, 1}}, "ne 日本"},
        {"and back again", {{press, 5, 1}, {drag, 1, 1}, {drag, 8, 1}}, "日本語"},
        {"up to the cell before the last", {{press, 11, 1}, {drag, 12, 1}}, "tw"},
        {"up to the last cell", {{press, 11, 1}, {drag, 13, 1}}, "two"},
        {"an extended press", {{press, 0, 2}, {press, 4, 2, extend}}, "three"},
        {"an extended press on nothing", {{press, 4, 2, extend}}, "e"},
        {"a word", {{press, 1, 1, word}}, "one"},
        {"words", {{press, 1, 1, word}, {drag, 7, 1}}, "one 日本語"},
        {"an empty row in place of a word", {{press, 3, 0, word}}, ""},
        {"a row", {{press, 1, 1, row}}, "one 日本語 two"},
        {"rows", {{press, 1, 2, row}, {drag, 3, 1}}, "one 日本語 two\nthree four"},
        {"everything", {{selectAll}}, "\none 日本語 two\nthree four"},
        {"nothing", {{selectAll}, {clear}}, ""},
        {"a drag without a press", {{drag, 3, 1}}, ""},
    };
    // How the selection stores its end is the host's choice and must not change the text. It
    // matters most at column 13, where an excluded end lies at 14, outside the row.
    for (const bool exclusiveEnd : {true, false}) {
        for (const Case& expected : cases) {
            Host host(exclusiveEnd);
            for (const HostSelectionEvent& event : expected.events)
                EXPECT_TRUE(updateSelection(host.selection, event)) << expected.name;
            EXPECT_EQ(selectionText(host.selection), expected.text)
                << expected.name << (exclusiveEnd ? "" : ", with an end on the last column");
        }
    }
}

TEST(HostSelection, RefusesWhatMeansNothing) {
    Host host;
    host.feed("\r\n\n\n\n"); // so that there is a scrollback
    // The screen has columns 0 to 13 and rows 0 to 3. Row -1 does exist in the scrollback by now,
    // but events can't reach it.
    const HostSelectionEvent events[] = {{press, 14, 0},
                                         {press, -1, 0},
                                         {press, 0, 4},
                                         {drag, 0, -1},
                                         {press, 0, std::numeric_limits<std::int64_t>::max()},
                                         {static_cast<HostSelectionAction>(4)},
                                         {press, 0, 0, static_cast<HostSelectionMode>(4)}};
    for (const HostSelectionEvent& event : events) EXPECT_FALSE(updateSelection(host.selection, event));
    EXPECT_FALSE(selectionState(host.selection).active);
}

TEST(HostSelection, TellsWhereTheSelectionShows) {
    Host host;
    updateSelection(host.selection, {press, 4, 1});
    updateSelection(host.selection, {drag, 2, 2});
    // A span is row, first column, excluded end column. Row 1 is selected from column 4 to its
    // edge, and row 2 up to the cell dragged to, so column 2 gives an end of 3.
    EXPECT_EQ(selectionState(host.selection), (TerminalSelectionState{.viewport = {},
                                                                      .active = true,
                                                                      .spans = {{1, 4, 14}, {2, 0, 3}},
                                                                      .start = {4, 1},
                                                                      .end = {3, 2}}));

    host.feed("\r\n\n\n"); // two rows scroll away, the selection with them
    const TerminalSelectionState state = selectionState(host.selection);
    EXPECT_EQ(state.viewport, (TerminalViewportState{.topRow = 2, .maximumTopRow = 2}));
    // Row 1 is now above the view and has no span; row 2 has become row 0.
    EXPECT_EQ(state.spans, (std::vector<TerminalSelectionSpan>{{0, 0, 3}}));
}

TEST(HostSelection, TheViewScrollsAsFarAsThereIsText) {
    Host host;
    host.feed("\r\n\n\n\n\n"); // four rows more than the screen has
    // The cases build on each other: a scroll by some rows starts where the case before left the
    // view, first at 4. The extremes have to stop at 0 and 4 instead of overflowing.
    const struct {
        std::int64_t rows;
        ViewportScroll how;
        std::int64_t top;
    } cases[] = {
        {-1, ViewportScroll::by, 3}, {std::numeric_limits<std::int64_t>::min(), ViewportScroll::by, 0},
        {2, ViewportScroll::to, 2},  {std::numeric_limits<std::int64_t>::max(), ViewportScroll::by, 4},
        {-5, ViewportScroll::to, 0}, {99, ViewportScroll::to, 4},
    };
    ASSERT_EQ(viewportState(*host.terminal).topRow, 4);
    for (const auto& [rows, how, top] : cases) {
        scrollViewport(*host.terminal, rows, how);
        EXPECT_EQ(viewportState(*host.terminal).topRow, top) << rows;
        EXPECT_EQ(host.terminal->userScrolling, top < 4) << rows;
    }
    scrollViewport(*host.terminal, 0, ViewportScroll::to);
    host.feed("\x1b[?1049h");
    // The alternate screen has no scrollback, so nothing moves here, and the flag must not be
    // cleared on that account.
    scrollViewport(*host.terminal, -1, ViewportScroll::by);
    EXPECT_TRUE(host.terminal->userScrolling) << "the other screen still stands where it did";
}

TEST(HostSelection, EndsOnAScreenThatHasFewerRows) {
    for (const HostSelectionMode mode : {character, word, row}) {
        Host host;
        // Five line feeds from row 2 lead to buffer row 7, which shows as screen row 3.
        host.feed("\r\n\n\n\n\nword");
        updateSelection(host.selection, {press, 0, 3, mode});
        ASSERT_EQ(selectionText(host.selection).substr(0, 1), "w");
        host.terminal->feed("\x1b[?1049h\x1b[Hab"); // by a caller that doesn't look after the selection
        // The press was on buffer row 7, but the alternate screen has only four rows, so the drag
        // must select nothing rather than read past them.
        updateSelection(host.selection, {drag, 1, 0});
        EXPECT_EQ(selectionText(host.selection), "");
    }
}

TEST(HostSelection, SurvivesAWordThatWasClickedOnTheOtherScreen) {
    Host host;
    host.feed("\r\n\n\n\n\nword");
    updateSelection(host.selection, {press, 0, 3, word});
    // Shift clicks that turn round leave the clicked word behind.
    for (const Position to : {Position{0, 2}, Position{9, 7}, Position{0, 3}}) host.selection.shiftExtend(to);
    host.terminal->feed("\x1b[?1049h\x1b[Hab");
    updateSelection(host.selection, {drag, 1, 0});
    EXPECT_EQ(selectionText(host.selection).substr(0, 2), "ab");
}

} // namespace

} // namespace cobaltine
