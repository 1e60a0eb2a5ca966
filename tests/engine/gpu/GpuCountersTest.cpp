/*
 * Draws text into small terminals and checks how many glyph lookups, rasterizations, rebuilt rows
 * and drawn frames are counted for it. A measurement resets the counters, makes one change and
 * reads the totals, so the cost of earlier frames stays out of it. What those frames left in the
 * caches does matter: the numbers of a step depend on the steps before it in the same test.
 */
#include "tests/engine/gpu/DrawnTerminal.h"

#include "engine/model/Profiling.h"
#include "platform/Log.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace cobaltine {

namespace {

/// Read once, when the first frame is drawn.
[[maybe_unused]] const int isCounting = setenv("COBALTINE_PROFILE_STATS", "1", 1);

struct CountedTerminal : DrawnTerminal {
    explicit CountedTerminal(std::string_view font = "DejaVu Sans Mono")
        : DrawnTerminal({.cols = 10, .rows = 2}, 1, font) {
        caret.reset();
    }
    GpuCounters after(std::string_view text) {
        renderer->resetProfileCounters();
        differenceAfter(text);
        return renderer->totalProfileCounters();
    }
};

TEST(GpuCounters, TellWhatBecameOfEachGlyph) {
    // Both roads count alike: that of plain rows, and the one on which an umlaut sends its row.
    for (const char* const other : {"b", "ä"}) {
        CountedTerminal window;
        // The 20 cells hold a, the other letter, a again and 17 blanks. The second a is the one
        // hit, and the other 19 lookups miss. Three of these are new (a, the other letter, the
        // first blank); the remaining 16 blanks are already known to be empty.
        GpuCounters expected{.glyphAtlasLookups = 20,
                             .glyphAtlasHits = 1,
                             .glyphAtlasMisses = 19,
                             .permanentEmptyHits = 16,
                             .fullGlyphCacheMisses = 3,
                             .rasterizations = 2,
                             .bitmapRasterizationResults = 2,
                             .emptyRasterizationResults = 1,
                             .glyphDrawCalls = 2,
                             .negativeCacheHighWater = 1,
                             .rowsRebuilt = 2};
        EXPECT_EQ(window.after(std::string("\x1b[?25la") + other + "a"), expected) << other;
        // Only the second row is looked up again: its a is in the atlas by now and its nine blanks
        // are known to be empty, so nothing is rasterized.
        expected = {.glyphAtlasLookups = 10,
                    .glyphAtlasHits = 1,
                    .glyphAtlasMisses = 9,
                    .permanentEmptyHits = 9,
                    .rowsRebuilt = 1};
        EXPECT_EQ(window.after("\r\na"), expected) << other;
        EXPECT_EQ(window.after(""), GpuCounters());
    }
}

TEST(GpuCounters, TellThatOnlyRowsThatLookDifferentAreBuiltAnew) {
    DrawnTerminal window({.cols = 10, .rows = 8}, 1);
    window.view.linkHighlightMode = LinkHighlightMode::hover;
    const auto rebuilt = [&](std::string_view text) {
        window.renderer->resetProfileCounters();
        EXPECT_EQ(window.differenceAfter(text), "");
        return window.renderer->totalProfileCounters().rowsRebuilt;
    };
    EXPECT_EQ(rebuilt("0\r\n1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n\x1b[5mblink\x1b[m"), 8);
    window.withTerminal([&](Terminal&) { window.selection->select(3); });
    EXPECT_EQ(rebuilt(""), 1) << "a selected row";
    window.withTerminal([&](Terminal&) { window.selection->select(4); });
    // The row that loses the selection and the one that gains it both change.
    EXPECT_EQ(rebuilt(""), 2) << "another one";
    window.view.linkHighlightRange = {{.row = 5, .range = {0, 3}}};
    EXPECT_EQ(rebuilt(""), 1) << "a link under the pointer";
    window.view.textBlinkVisible = false;
    EXPECT_EQ(rebuilt(""), 1) << "blinking text";
    window.withTerminal([&](Terminal&) { window.selection->selectNone(); });
    window.view.linkHighlightRange.reset();
    // One row loses its selection and row 5 its link, both in the same frame.
    EXPECT_EQ(rebuilt(""), 2);
    // The line feed in the last row scrolls, and the seven rows that merely move up are not built
    // again.
    EXPECT_EQ(rebuilt("\x1b[8;1H\n"), 1) << "a line that came into view";
    window.view.customBlockGlyphs = false;
    EXPECT_EQ(rebuilt(""), 8);
}

TEST(Profiling, MeasuresFramesOfThePainterAndOfTheGpu) {
    DrawnTerminal window({.cols = 10, .rows = 2}, 1);
    const auto draws = [&](const auto& draw) {
        TerminalProfiling::reset();
        draw();
        for (const IntervalSummary& summary : TerminalProfiling::summaries())
            if (summary.event == "Frame.Draw") return summary.count;
        return std::int64_t{0};
    };
    EXPECT_EQ(draws([&] { window.shown("a"); }), 1);
    EXPECT_EQ(draws([&] { window.shown(); }), 0) << "nothing changed";
    EXPECT_EQ(draws([&] { window.owner.drawWithRenderer(); }), 1);
}

TEST(GpuCounters, ForgetAFrameThatIsBeingBuiltWhenTheyAreReset) {
    setenv("COBALTINE_ATLAS_MAX", "256", 1);
    DrawnTerminal window({.cols = 20, .rows = 8}, 2, "DejaVu Sans Mono", 20);
    // Unset at once, so that terminals made by later tests don't inherit the small limit.
    unsetenv("COBALTINE_ATLAS_MAX");
    platform::setLogSink([](const platform::LogRecord&) {});
    std::string text;
    for (char letter = '!'; letter <= '~'; ++letter) text += letter;
    window.differenceAfter(text);
    EXPECT_GT(window.renderer->totalProfileCounters().grayscaleAtlasResets, 0);
    // The reset strikes from inside a frame, when its log record arrives. The lambda refers to the
    // local window, so the sink must be replaced before the test returns.
    platform::setLogSink([&](const platform::LogRecord& record) {
        if (record.text.find("rebuild pass") != std::string_view::npos)
            window.renderer->resetProfileCounters();
    });
    window.differenceAfter("\x1b[H\x1b[1m" + text);
    platform::setLogSink({});
    // Neither what was counted before the reset nor what the rest of that frame did may show up
    // here.
    EXPECT_EQ(window.renderer->totalProfileCounters(), GpuCounters());
}

} // namespace

} // namespace cobaltine
