#include "engine/view/TerminalDebugView.h"

#include "engine/view/LocalProcessTerminalView.h"
#include "engine/view/TerminalViewDiagnostics.h"
#include "tests/engine/view/ShownView.h"

#include <optional>

namespace cobaltine {

namespace {

TEST(TerminalDebugView, ShowsHowTheRingTurns) {
    TerminalOptions options = TerminalView::defaultOptions();
    options.cols = 20;
    options.rows = 5;
    options.scrollback = 5;
    std::optional<TerminalView> view(std::in_place, TerminalView::Options{.terminal = options});
    TerminalDebugView ring(*view);
    ring.resize(600, 400);
    EXPECT_EQ(ring.status(), "WAITING");
    for (int line = 0; line < 12; ++line) view->feed("line " + std::to_string(line) + "\r\n");
    ring.refresh();
    EXPECT_EQ(ring.status(), "x: 0 y: 4 yDisp: 5 yBase: 5 clc: 10 startIndex: 3");
    ASSERT_EQ(ring.rows().size(), 10U);
    const TerminalDebugView::Row& row = ring.rows()[5];
    EXPECT_EQ(row.cyclicIndex, 8);
    EXPECT_TRUE(row.isDisplayRow && row.isBaseRow);
    EXPECT_EQ(row.logicalText.trimmed(), "line 8");
    EXPECT_EQ(row.physicalText.trimmed(), "line 5");
    EXPECT_EQ(ring.rows()[7].cyclicIndex, 0);
    view.reset(); // either may go first
    ring.refresh();
}

TEST(TerminalDebugView, ShowsOneCharacterForEachCell) {
    TerminalView view;
    view.feed("a\u0301 \U0001F600b日");
    TerminalDebugView ring(view);
    ring.resize(600, 100);
    ring.refresh();
    EXPECT_EQ(ring.rows()[0].logicalText.trimmed(), QStringLiteral("a\u0301 \U0001F600 b日"));
}

TEST(TerminalDebugView, CreatesNoLinesAndCopiesOnlyThoseThatFit) {
    TerminalView view;
    const std::int64_t count = view.terminal()->buffer().lines().count();
    TerminalDebugView ring(view);
    ring.resize(600, 2000);
    ring.refresh();
    EXPECT_EQ(view.terminal()->buffer().lines().count(), count);
    ASSERT_GT(std::ssize(ring.rows()), count);
    EXPECT_EQ(ring.rows().back().physicalText, "<empty>");
    EXPECT_EQ(ring.rows().back().logicalText, "");
    ring.resize(600, 60);
    ring.refresh();
    EXPECT_LT(std::ssize(ring.rows()), 5);
}

TEST(TerminalViewDiagnostics, CountsWhatIsFedAndIsZeroAfterAReset) {
    TerminalView view;
    EXPECT_EQ(view.diagnostics(), TerminalViewDiagnostics{});
    view.feed("0123456789");
    view.feed("abc");
    EXPECT_EQ(view.diagnostics().bytesFed, 13);
    EXPECT_EQ(view.diagnostics().batches, 2);
    EXPECT_EQ(view.diagnostics().meanBatchBytes(), 6);
    view.resize(300, 200);
    view.show();
    EXPECT_TRUE(runUntil([&] { return view.diagnostics().renders > 0; }));
    view.resetDiagnostics();
    EXPECT_EQ(view.diagnostics(), TerminalViewDiagnostics{});
}

TEST(TerminalViewDiagnostics, CountsEveryByteOfAProgram) {
    LocalProcessTerminalView view;
    view.startProcess({.executable = "/bin/sh", .args = {"-c", "head -c 100000 /dev/zero | tr '\\0' x"}});
    EXPECT_TRUE(runUntil([&] { return view.diagnostics().bytesFed >= 100'000; }));
    EXPECT_EQ(view.diagnostics().bytesFed, 100'000);
}

} // namespace

} // namespace cobaltine
