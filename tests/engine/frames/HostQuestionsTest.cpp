/*
 * Checks what a TerminalRenderOwner tells its host about the text, the prompts and the state of
 * the terminal, and what it sends to programs that asked for news of their view. The tests feed
 * escape sequences to a FramedTerminal and compare the owner's answers. Rows of visible text count
 * from the top of the view, while prompt rows count from the start of the buffer.
 */
#include "tests/engine/frames/FrameFixture.h"

namespace cobaltine {

namespace {

TEST(TerminalRenderOwner, AnswersHostsWithWhatTheUserSees) {
    FramedTerminal framed;
    // The third line is 11 characters long and wraps at 10, which makes five rows. One scrolls out
    // of the four-row view, so "old" is gone, the viewport row is 1, and the wrapped "x" is on row
    // 2.
    framed.feed("old\r\na \xE6\x97\xA5\r\n1234567890x\r\nend\x1b[?2004h");
    using Rows = std::vector<std::string>;
    // The end is exclusive and both bounds are cut to the view: -3 to 2 gives rows 0 and 1, and 3
    // to 99 gives row 3.
    EXPECT_EQ(framed.owner.visibleRowsText(-3, 2), (Rows{"a \xE6\x97\xA5", "1234567890"}));
    EXPECT_EQ(framed.owner.visibleRowsText(3, 99), Rows{"end"});
    EXPECT_EQ(framed.owner.visibleRowsText(2, 1), Rows());

    const TerminalViewStateSnapshot state = framed.owner.terminalStateSnapshot();
    EXPECT_EQ(state.dimensions, (FrameTerminalSize{10, 4}));
    EXPECT_EQ(state.cursor, (Position{3, 3}));
    EXPECT_EQ(state.viewportRow, 1);
    EXPECT_TRUE(state.bracketedPasteMode);
    ASSERT_EQ(state.visibleRows.size(), 4U);
    // The wide character takes columns 2 and 3, with its width in the first and 0 in the second.
    EXPECT_EQ(state.visibleRows[0].cellWidths, (std::vector<int>{1, 1, 2, 0, 1, 1, 1, 1, 1, 1}));
    EXPECT_TRUE(state.visibleRows[2].isWrapped);
}

TEST(TerminalRenderOwner, FindsPromptsAndWhatTheirCommandsPrinted) {
    using enum TerminalRenderOwner::PromptDirection;
    FramedTerminal framed({.cols = 10, .rows = 3});
    for (int i = 0; i < 3; ++i)
        framed.feed("\x1b]133;A\x07$ \x1b]133;B\x07ls\r\n\x1b]133;C\x07one\r\ntwo\r\n\x1b]133;D\x07");
    // Rows 0, 3 and 6 are prompts; the view begins at row 7.
    EXPECT_EQ(framed.owner.semanticPromptRow(previous), 6);
    EXPECT_EQ(framed.owner.semanticPromptRow(next), std::nullopt);
    // With row 3 on top, itself a prompt, the search leaves that one out and finds the neighbours
    // on both sides.
    framed.withTerminal([](Terminal& terminal) { terminal.buffer().setYDisp(3); });
    EXPECT_EQ(framed.owner.semanticPromptRow(previous), 0);
    EXPECT_EQ(framed.owner.semanticPromptRow(next), 6);
    EXPECT_EQ(framed.owner.semanticCommandOutputRows(3), (FrameChangedRange{4, 5}));
    // The alternate screen has no prompts of its own, and those of the normal one must not be
    // reported for it.
    framed.feed("\x1b[?1049h");
    EXPECT_EQ(framed.owner.semanticPromptRow(previous), std::nullopt);
    EXPECT_EQ(framed.owner.semanticCommandOutputRows(3), std::nullopt);
}

TEST(TerminalRenderOwner, TellsProgramsThatAskedOfTheirView) {
    struct Program : TerminalDelegate {
        void send(Terminal&, Bytes data) override { heard.append(data.begin(), data.end()); }
        std::string heard;
    } program;
    FramedTerminal framed;
    framed.withTerminal([&](Terminal& terminal) { terminal.setDelegate(&program); });
    // Empties the record as it reads it, so each check sees just what was sent since the last one.
    const auto heard = [&] { return std::exchange(program.heard, ""); };
    framed.owner.setVisibility(TerminalVisibility::notVisible);
    framed.owner.updateColorScheme(TerminalColorScheme::light, TerminalRenderOwner::Notify::yes);
    EXPECT_EQ(heard(), "") << "nobody asked";

    framed.feed("\x1b[?2031h\x1b[?2033h");
    // Drops whatever the terminal answered to the two requests.
    heard();
    framed.owner.updateColorScheme(TerminalColorScheme::dark, TerminalRenderOwner::Notify::yes);
    EXPECT_EQ(heard(), "\x1b[?997;1n");
    // The scheme does change here, but the caller asked for silence.
    framed.owner.updateColorScheme(TerminalColorScheme::light, TerminalRenderOwner::Notify::no);
    EXPECT_EQ(heard(), "");
    framed.owner.setVisibility(TerminalVisibility::notVisible);
    EXPECT_EQ(heard(), "") << "it knows";
    framed.owner.setVisibility(TerminalVisibility::potentiallyVisible);
    EXPECT_EQ(heard(), "\x1b[?999;1n");
    framed.withTerminal([](Terminal& terminal) { terminal.setDelegate(nullptr); });
}

} // namespace

} // namespace cobaltine
