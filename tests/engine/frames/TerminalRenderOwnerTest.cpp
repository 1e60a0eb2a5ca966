#include "tests/engine/frames/FrameFixture.h"

namespace cobaltine {

namespace {

TEST(TerminalRenderOwner, ShowsWhatTheTerminalShows) {
    FramedTerminal framed;
    EXPECT_FALSE(framed.owner.withSnapshot([](const TerminalSnapshot&) {})) << "nothing to paint yet";
    framed.feed("one\r\n\xE6\x97\xA5x\r\ncafe\xCC\x81");
    const std::optional<PreparedFrame> frame = framed.frame();
    ASSERT_TRUE(frame);
    EXPECT_EQ(framed.rows(), (std::vector<std::string>{"one", "\xE6\x97\xA5x", "cafe\xCC\x81", ""}));
    EXPECT_EQ(frame->cursor,
              (SnapshotCursor{.absoluteRow = 2, .screenRow = 2, .logicalCol = 4, .visualCol = 4}));
    EXPECT_EQ(frame->region, framed.view.viewBounds);
}

TEST(TerminalRenderOwner, AnswersNothingWithoutATerminal) {
    TerminalRenderOwner owner;
    EXPECT_EQ(owner.prepare({}).has_value(), false);
    EXPECT_EQ(owner.feed({}), std::nullopt);
    EXPECT_EQ(owner.terminalDimensions(), FrameTerminalSize{});
    EXPECT_EQ(owner.terminalStateSnapshot().ansi256PaletteStrategy, Ansi256PaletteStrategy::base16Lab);
    owner.setVisibility(TerminalVisibility::notVisible);
}

} // namespace

} // namespace cobaltine
