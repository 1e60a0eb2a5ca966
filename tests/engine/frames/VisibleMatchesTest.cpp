/*
 * Search matches are lit up in the snapshot of each frame, and these tests check which ones and
 * what gets repainted for them. A pattern is set per owner under the terminal's lock, the next
 * frame searches, and `matches` reads the result from the snapshot. A frame has to be taken
 * between a change and a look at the matches.
 */
#include "tests/engine/frames/FrameFixture.h"

namespace cobaltine {

namespace {

class VisibleMatchesTest : public testing::Test {
  protected:
    VisibleMatchesTest() {
        framed.view.highlightsAllSearchMatches = true;
        // A limit this long keeps a slow machine from cutting a search short.
        framed.search->engine().visibleMatchTimeLimit = std::chrono::hours(1);
        framed.feed("foo bar\r\nbarfoo");
        // Uses up the repaint of the first frame, so that later regions show only what a test
        // changes.
        framed.frame();
    }
    void highlight(SearchHighlightOwner owner, std::string_view term) {
        framed.withTerminal(
            [&](Terminal&) { framed.search->highlightPatterns[owner] = {.term = std::string(term)}; });
    }
    /// "row:start-end" for each match.
    std::string matches() {
        std::string text;
        framed.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
            const auto& rows = snapshot.renderContext->searchMatchRows;
            for (std::size_t row = 0; row < rows.size(); ++row)
                for (const ColumnRange& columns : rows[row])
                    text += (text.empty() ? "" : " ") + std::to_string(row) + ":" +
                            std::to_string(columns.start) + "-" + std::to_string(columns.end);
        });
        return text;
    }

    FramedTerminal framed;
};

TEST_F(VisibleMatchesTest, LightUpWithTheTextAroundThem) {
    highlight(SearchHighlightOwner::host, "bar");
    EXPECT_EQ(framed.touchedRows(framed.frame()->region), "0-2") << "rows 0 and 1, and a hair below them";
    EXPECT_EQ(matches(), "0:4-7 1:0-3");
    EXPECT_EQ(framed.frame()->region, std::nullopt) << "nothing changed since";

    highlight(SearchHighlightOwner::findBar, "foo");
    framed.frame();
    EXPECT_EQ(matches(), "0:0-3 1:3-6") << "the user's own search comes first";
    // The space overwrites the "f" of the first "foo", so only the match in row 1 is left. That is
    // why switching the highlights off repaints just that row.
    framed.feed("\x1b[H ");
    framed.frame();
    EXPECT_EQ(matches(), "1:3-6");

    framed.view.highlightsAllSearchMatches = false;
    EXPECT_EQ(framed.touchedRows(framed.frame()->region), "1-2");
    EXPECT_EQ(matches(), "");
}

TEST_F(VisibleMatchesTest, FollowTextThatGoesOnOutOfView) {
    // The text fills all ten columns of the last row and ends in "fo", which is no match yet. The
    // next "o" wraps to a new row and scrolls the screen by one. Back at the top, the view shows
    // the first part of the match, columns 8 to 10 of row 3.
    framed.feed("\x1b[2J\x1b[4;1H12345678fo");
    highlight(SearchHighlightOwner::host, "foo");
    framed.frame();
    EXPECT_EQ(matches(), "");
    framed.feed("o");                                                               // scrolls
    framed.withTerminal([](Terminal& terminal) { terminal.buffer().setYDisp(0); }); // and back
    framed.frame();
    EXPECT_EQ(matches(), "3:8-10");
}

TEST_F(VisibleMatchesTest, PausesLongerAfterEachSearchThatTakesTooLong) {
    // Any search takes longer than a negative limit, so each one counts as too slow.
    framed.search->engine().visibleMatchTimeLimit = std::chrono::seconds(-1);
    highlight(SearchHighlightOwner::host, "bar");
    EXPECT_DOUBLE_EQ(framed.frame()->mainEffects.searchRetryDelay.value_or(0), 0.52);
    EXPECT_EQ(framed.frame()->mainEffects.searchRetryDelay, std::nullopt) << "still pausing";
    EXPECT_EQ(matches(), "");
    // The pause belongs to the pattern: a new one is tried at once and starts again with the
    // shortest delay.
    highlight(SearchHighlightOwner::host, "foo");
    EXPECT_DOUBLE_EQ(framed.frame()->mainEffects.searchRetryDelay.value_or(0), 0.52) << "another pattern";
}

} // namespace

} // namespace cobaltine
