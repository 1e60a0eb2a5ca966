/*
 * Terminals are driven here with escape sequences, and the checks look at what a view would then
 * be told: the rows to repaint, the cursor, and the effects meant for the main thread. The usual
 * path is to feed bytes, take a frame, and read the region, the rows or `mainEffects` from it. The
 * default screen has ten columns and four rows, which the expected row and column numbers rely on.
 * Requests such as a new size or a scroller update go through the owner's mailbox and are picked
 * up by the next frame. The last tests cover the lock order and the link shown in a snapshot.
 */
#include "engine/frames/TerminalRenderSession.h"
#include "platform/testing/AllocationCounter.h"
#include "tests/engine/frames/FrameFixture.h"

#include <functional>
#include <thread>

namespace cobaltine {

namespace {

TEST(TerminalRenderOwner, ShowsWhatTheTerminalShows) {
    FramedTerminal framed;
    EXPECT_FALSE(framed.owner.withSnapshot([](const TerminalSnapshot&) {})) << "nothing to paint yet";
    framed.feed("one\r\n\xE6\x97\xA5x\r\ncafe\xCC\x81");
    const std::optional<PreparedFrame> frame = framed.frame();
    ASSERT_TRUE(frame);
    EXPECT_EQ(framed.rows(), (std::vector<std::string>{"one", "\xE6\x97\xA5x", "cafe\xCC\x81", ""}));
    // The third line is "cafe" and a combining accent. The accent shares the cell of the "e", so
    // the cursor stands at column 4 in both counts.
    EXPECT_EQ(frame->cursor,
              (SnapshotCursor{.absoluteRow = 2, .screenRow = 2, .logicalCol = 4, .visualCol = 4}));
    EXPECT_EQ(frame->region, framed.view.viewBounds);
}

// Each call must cope with an owner to which nothing was attached and give its empty answer. The
// last call has no result to check; it only has to return.
TEST(TerminalRenderOwner, AnswersNothingWithoutATerminal) {
    TerminalRenderOwner owner;
    EXPECT_EQ(owner.prepare({}).has_value(), false);
    EXPECT_EQ(owner.feed({}), std::nullopt);
    EXPECT_EQ(owner.terminalDimensions(), FrameTerminalSize{});
    EXPECT_EQ(owner.terminalStateSnapshot().ansi256PaletteStrategy, Ansi256PaletteStrategy::base16Lab);
    owner.setVisibility(TerminalVisibility::notVisible);
}

/// What a view is told after each step.
TEST(TerminalRenderOwner, RepaintsWhatLooksDifferent) {
    struct Step {
        const char* name;
        std::function<void(FramedTerminal&)> act;
        // An empty string means that nothing is to be repainted. A change in row 1 reads "1-2"
        // because of the hair, while row 3 reads "3-3", as no row lies below it.
        std::string_view region; ///< with a hair of the row below
    };
    const auto feeds = [](std::string_view text) {
        return [=](FramedTerminal& framed) { framed.feed(text); };
    };
    // Five lines on four rows push one line out of sight, so `yBase` is 1: `scrolls(0)` looks back
    // by one line and `scrolls(1)` returns to the live screen. `userScrolling` is set along with
    // the position so that the two agree.
    const auto scrolls = [](std::int64_t row) {
        return [=](FramedTerminal& framed) {
            framed.withTerminal([&](Terminal& terminal) {
                terminal.buffer().setYDisp(row);
                terminal.userScrolling = row != terminal.buffer().yBase();
            });
        };
    };
    // The steps build on each other. Output at screen row 4 after `scrolls(0)` lands in absolute
    // row 4, while the view shows rows 0 to 3, so nothing is repainted. The right-to-left text has
    // 22 characters and wraps over three rows; erasing a single cell in its second row still
    // repaints all three, since they are laid out as one paragraph.
    const Step steps[] = {
        {"the first frame", feeds("1\r\n2\r\n3\r\n4\r\n5"), "0-3"},
        {"nothing", feeds(""), ""},
        {"one row", feeds("\x1b[2;5Hx"), "1-2"},
        {"the last row", feeds("\x1b[4;5Hx"), "3-3"},
        {"a cursor that only moves", feeds("\x1b[H"), ""},
        {"a selection, with text printed elsewhere",
         [](FramedTerminal& framed) {
             framed.withTerminal([&](Terminal&) { framed.selection->setSelection({0, 2}, {1, 2}); });
             framed.feed("\x1b[4;6Hx");
         },
         "0-3"},
        {"what a caret refresh has seen already",
         [](FramedTerminal& framed) {
             // Updating the snapshot takes in the new text without painting it. The next frame
             // must still report the row, or the letter would never reach the screen.
             framed.feed("\x1b[3;5Hx");
             framed.owner.updateSnapshot(framed.view);
         },
         "2-3"},
        {"a caret refresh while the program holds its screen back",
         [](FramedTerminal& framed) {
             // The "y" is painted by the frame in between. The refresh during the held update then
             // finds nothing new, so the region has to stay empty afterwards.
             framed.feed("\x1b[4;5Hy");
             framed.frame();
             framed.feed("\x1b[?2026h");
             framed.owner.updateSnapshot(framed.view);
             framed.feed("\x1b[?2026l");
         },
         ""},
        {"looking back", scrolls(0), "0-3"},
        {"output below such a view", feeds("\x1b[4;7Hx"), ""},
        {"looking at the live screen again", scrolls(1), "0-3"},
        {"text that blinks", feeds("\x1b[3;1H\x1b[5mx\x1b[m"), "2-3"},
        {"its other half", [](FramedTerminal& framed) { framed.view.textBlinkVisible = false; }, "2-3"},
        {"a colour of the palette", feeds("\x1b]4;1;rgb:12/34/56\x07"), "0-3"},
        {"the whole screen, marked by the terminal",
         [](FramedTerminal& framed) { framed.owner.setMaximumBidiParagraphRows(3); }, "0-3"},
        {"a right-to-left text", feeds("\x1b[2J\x1b[H\u05D0bcdefghijklmnopqrst12"), "0-3"},
        {"that is cut", feeds("\x1b[2;10H\x1b[K"), "0-3"},
    };
    // One terminal serves all steps, so inserting or moving a step changes what the later ones
    // start from.
    FramedTerminal framed;
    for (const Step& step : steps) {
        step.act(framed);
        const std::optional<PreparedFrame> frame = framed.frame();
        // A frame is expected even where nothing changed; only its region is empty then.
        ASSERT_TRUE(frame) << step.name;
        EXPECT_EQ(framed.touchedRows(frame->region), step.region) << step.name;
    }
}

TEST(TerminalRenderSession, AllocatesNothingForAFrameWithoutNews) {
    FramedTerminal framed;
    TerminalRenderSession session(framed.terminal, framed.selection, framed.search);
    // Built before the loop, so that copying the view state doesn't count as an allocation of
    // `prepare`.
    const FramePreparationRequest request{.viewState = framed.view, .pendingSize = {}};
    for (int i = 0; i < 3; ++i) {
        framed.feed("x");
        // Read after the feed, which may allocate. The first two rounds let buffers grow to their
        // size, and only the third has to manage without an allocation.
        const std::uint64_t before = platform::AllocationCounter::thisThread();
        session.prepare(request, framed.owner.mailbox);
        if (i == 2) EXPECT_EQ(platform::AllocationCounter::thisThread() - before, 0U);
    }
}

TEST(TerminalRenderOwner, TellsTheOwnerWhichRowsChanged) {
    FramedTerminal framed;
    framed.feed("1\r\n2\r\n3\r\n4\r\n5\r\n6");
    EXPECT_EQ(framed.frame()->mainEffects.rangeChanged, std::nullopt) << "nobody asked";
    framed.view.notifyUpdateChanges = true;
    // Six lines on four rows leave two above the screen. The cursor goes to absolute row 3, which
    // is reported as 1, because the range counts from the top of the view. The frame after the
    // move takes it in, so that the next one shows the effect of the "x" alone.
    framed.feed("\x1b[2;5H");
    framed.frame();
    framed.feed("x");
    EXPECT_EQ(framed.frame()->mainEffects.rangeChanged, (FrameChangedRange{1, 1}));
    EXPECT_EQ(framed.frame()->mainEffects.rangeChanged, (FrameChangedRange{1, 1})) << "the cursor's row";
    // The view now shows absolute rows 0 to 3, while the cursor on the last screen row stands in
    // row 5. The first frame afterwards uses up the change made by scrolling.
    framed.withTerminal([](Terminal& terminal) { terminal.buffer().setYDisp(0); });
    framed.feed("\x1b[4;1H");
    framed.frame();
    EXPECT_EQ(framed.frame()->mainEffects.rangeChanged, std::nullopt) << "it is out of view";
}

TEST(TerminalRenderOwner, GivesTheTerminalTheSizeOfItsWindow) {
    FramedTerminal framed;
    // Puts the size into the mailbox under its lock and takes the request out at once, so that a
    // test can let something happen between taking a request and preparing it.
    const auto request = [&](FrameTerminalSize size) {
        framed.owner.mailbox.state.withLock([&](auto& state) { state.pendingSize = size; });
        return framed.owner.mailbox.takeRequest(framed.view);
    };
    framed.frame();
    framed.feed("\x1b[?2026habc");
    EXPECT_FALSE(framed.frame()) << "the program holds its screen back";
    // A new size gets a frame even while the program holds its screen back, and that frame shows
    // the "abc" written during the hold.
    EXPECT_EQ(framed.owner.prepare(*request({12, 5}))->mainEffects.resizedTo, (FrameTerminalSize{12, 5}));
    EXPECT_EQ(framed.rows()[0], "abc");
    EXPECT_EQ(framed.owner.prepare(*request({12, 5}))->mainEffects.resizedTo, std::nullopt) << "it has it";

    // The request already carries 30 by 9 when the pending size is declared invalid. `prepare`
    // must therefore not rely on the request alone, and the terminal stays at 12 by 5.
    const auto late = request({30, 9});
    framed.owner.mailbox.invalidatePendingSize();
    EXPECT_EQ(framed.owner.prepare(*late)->mainEffects.resizedTo, std::nullopt) << "resized by other means";
    EXPECT_EQ(framed.owner.terminalDimensions(), (FrameTerminalSize{12, 5}));
}

/// On the other screen, lines keep what a narrower window doesn't show.
TEST(TerminalRenderOwner, FindsBlinkingTextAgainWhenItsColumnsComeBack) {
    FramedTerminal framed;
    // The blinking "x" stands in the ninth column. Five columns hide it, so no row blinks; ten
    // columns show it again in row 1, without any new output.
    framed.feed("\x1b[?1049h\x1b[2;9H\x1b[5mx");
    const auto blinkRowsAt = [&](std::int64_t cols) {
        framed.owner.mailbox.state.withLock([&](auto& state) { state.pendingSize = {cols, 4}; });
        return framed.frame()->mainEffects.blinkRows;
    };
    using Rows = std::vector<std::int64_t>;
    EXPECT_EQ(blinkRowsAt(5), Rows());
    EXPECT_EQ(blinkRowsAt(10), Rows{1});
}

TEST(TerminalRenderMailbox, KeepsWhatNobodyCouldUse) {
    TerminalRenderMailbox mailbox;
    mailbox.state.withLock([](auto& state) {
        state.pendingSize = {7, 8};
        state.updateScroller = state.suppressAccessibility = true;
    });
    // With neither a stored view state nor one passed in there is no request, and what was posted
    // must stay in the mailbox for the next caller.
    EXPECT_FALSE(mailbox.takeRequest());
    const auto request = mailbox.takeRequest(FrameViewState());
    ASSERT_TRUE(request);
    EXPECT_EQ(request->pendingSize, (FrameTerminalSize{7, 8}));
    EXPECT_TRUE(request->updateScroller && !request->notifyAccessibility);
    EXPECT_FALSE(mailbox.takeRequest()) << "a state that was passed in isn't stored";
    // The suppression holds for one request only: the one before used it up.
    EXPECT_TRUE(mailbox.takeRequest(FrameViewState())->notifyAccessibility);
}

TEST(TerminalRenderOwner, TellsTheScrollerWhereTheViewStands) {
    FramedTerminal framed;
    const auto scroller = [&] {
        framed.owner.mailbox.state.withLock([](auto& state) { state.updateScroller = true; });
        return framed.frame()->mainEffects.scroller;
    };
    framed.feed("1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7\r\n8");
    EXPECT_EQ(scroller(), (ScrollerState{.isEnabled = true, .doubleValue = 1, .knobProportion = 0.5}));
    framed.withTerminal([](Terminal& terminal) { terminal.buffer().setYDisp(1); });
    EXPECT_EQ(scroller()->doubleValue, 0.25);
    EXPECT_EQ(framed.frame()->mainEffects.scroller, std::nullopt) << "nobody asked";
    // The alternate screen has no lines to scroll back to, so the scroller returns to its default
    // state.
    framed.feed("\x1b[?1049h");
    EXPECT_EQ(scroller(), ScrollerState{});
}

TEST(TerminalRenderOwner, KeepsASelectionWhileItsTextStays) {
    FramedTerminal framed;
    framed.feed("one\r\ntwo");
    // Positions are column, then row, so this selects the "one" in row 0. Writing to row 1 leaves
    // the selection alone; writing over the selected text ends it.
    framed.withTerminal([&](Terminal&) { framed.selection->setSelection({0, 0}, {3, 0}); });
    framed.feed("\x1b[2;1HTWO");
    EXPECT_TRUE(framed.selection->isActive());
    framed.feed("\x1b[HONE");
    EXPECT_FALSE(framed.selection->isActive());
}

TEST(TerminalRenderOwner, EndsAnUpdateThatItsProgramForgot) {
    FramedTerminal framed;
    framed.withTerminal([](Terminal& terminal) { terminal.synchronizedOutput.timeoutSeconds = 0.01; });
    EXPECT_EQ(framed.feed("\x1b[?2026h"), true);
    // Nothing here ends the update, so only the timeout can end this loop. The terminal is let go
    // between two looks.
    while (framed.withTerminal([](Terminal& terminal) { return terminal.synchronizedOutput.active; }))
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_TRUE(framed.frame());
}

TEST(TerminalRenderOwnerDeathTest, RefusesLocksInTheWrongOrder) {
    FramedTerminal framed;
    // Without a first frame `withSnapshot` wouldn't call its function, and the second check below
    // could not die.
    framed.frame();
    // Neither may be entered from within the other: a snapshot update while the terminal is held,
    // or a frame while the snapshot is held. The second argument is matched against the message of
    // the failed check.
    EXPECT_DEATH(framed.withTerminal([&](Terminal&) { framed.owner.updateSnapshot(framed.view); }),
                 "isHeldBy");
    EXPECT_DEATH(framed.owner.withSnapshot([&](const TerminalSnapshot&) { framed.frame(); }), "holder_");
}

TEST(SnapshotUpdate, LooksUpALinkAnewWhereProgramsMayNotMakeThem) {
    FramedTerminal framed({.cols = 30, .rows = 4});
    // Takes a frame first, since the link is read from the snapshot. The range is copied out,
    // because the snapshot may only be used inside the function.
    const auto shownLink = [&] {
        framed.frame();
        std::optional<std::vector<LinkMatch::RowRange>> range;
        framed.owner.withSnapshot(
            [&](const TerminalSnapshot& snapshot) { range = snapshot.style.linkHighlightRange; });
        return range;
    };
    using Ranges = std::vector<LinkMatch::RowRange>;
    framed.feed("see http://a.example/ now");
    framed.view.linkHighlightRange = Ranges{{.row = 0, .range = {4, 8}}};
    EXPECT_EQ(shownLink(), framed.view.linkHighlightRange);
    framed.withTerminal([](Terminal& terminal) { terminal.setEnableOsc8Hyperlinks(false); });
    // The address starts at column 4 and has 17 characters, so the range found in the text ends at
    // 21, not at the 8 that the view passed in. Columns 99 to 100 lie outside the 30 columns and
    // find nothing.
    EXPECT_EQ(shownLink(), (Ranges{{.row = 0, .range = {4, 21}}}));
    framed.view.linkHighlightRange = Ranges{{.row = 0, .range = {99, 100}}};
    EXPECT_EQ(shownLink(), std::nullopt);
}

} // namespace

} // namespace cobaltine
