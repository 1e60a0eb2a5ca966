/*
 * Draws terminals with the GPU renderer and holds the result against the bitmap of the painter,
 * which serves as the reference. In most tests differenceAfter() does all of it in order: it feeds
 * and paints the text, draws the same frame, waits for the GPU and compares within a tolerance.
 * The others take these steps apart to draw while the GPU is busy, to drop objects during a frame
 * or to count what was written. Where a caret would disturb the count or the pixels, it is taken
 * away first.
 */
#include "tests/engine/glyphs/AnyOutput.h"
#include "tests/engine/gpu/DrawnTerminal.h"

#include "engine/gpu/GpuSurfaceComparison.h"
#include "platform/Log.h"
#include "platform/Text.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <limits>
#include <random>
#include <string>
#include <string_view>
#include <utility>

namespace cobaltine {

namespace {

TEST(FrameRenderer, DrawsWhatThePainterPaints) {
    for (const auto mode : {GpuBufferingMode::perRowPersistent, GpuBufferingMode::perFrameAggregated}) {
        for (const double scale : pictureScales) {
            // The same seed for both modes, so they go through the same output and changes.
            std::mt19937 random(static_cast<unsigned>(scale * 100));
            DrawnTerminal window({.cols = 20, .rows = 8}, scale, "DejaVu Sans Mono", 11);
            window.view.gpuBufferingMode = mode;
            std::string output;
            for (int step = 0; step < 100; ++step) {
                const std::string text = anyOutput(random);
                output += text;
                // Comes before the text is fed, so the change and the text have to be taken up in
                // one frame.
                if (random() % 8 == 0) change(window, random);
                const std::string found = window.differenceAfter(text);
                ASSERT_EQ(found, "") << "mode " << int(mode) << ", scale " << scale << ", step " << step
                                     << "\n"
                                     << testing::PrintToString(output);
            }
        }
    }
}

TEST(FrameRenderer, DrawsTranslucentGroundsAndAnOutlinedCaret) {
    DrawnTerminal window({.cols = 20, .rows = 4}, 1.5);
    window.view.appearance.effectiveBackgroundColor.alpha = 0.4;
    window.view.translucentCellBackgrounds = true;
    // The focus is held in the view and in the caret; both are set, so that the two pictures show
    // the same caret.
    window.view.cursorHasFocus = window.caret->hasFocus = false;
    EXPECT_EQ(window.differenceAfter("\x1b[41mred\x1b[m \x1b[7minverse\x1b[m \x1b[2mdim"), "");
}

TEST(FrameRenderer, FollowsANewSizeAndScale) {
    DrawnTerminal window({.cols = 20, .rows = 4}, 1);
    EXPECT_EQ(window.differenceAfter("Ёлка 日本 😀"), "");
    window.view.fitGrid(30, 6, 2);
    // The text from before is still there and has to be drawn at the new scale along with the new
    // character.
    EXPECT_EQ(window.differenceAfter("!"), "");
}

/// Its rows are counted anew.
TEST(FrameRenderer, DrawsTheTerminalThatTookThePlaceOfAnother) {
    DrawnTerminal window({.cols = 20, .rows = 4}, 1);
    const FramedTerminal next({.cols = 20, .rows = 4});
    EXPECT_EQ(window.differenceAfter("one"), "");
    // A row of the new terminal may have the number of one that was drawn before. If it were taken
    // for that one, the old text would stay in the picture.
    window.owner.attach(next.terminal, next.selection, next.search);
    EXPECT_EQ(window.differenceAfter("two"), "");
}

TEST(FrameRenderer, DrawsItsPartOfAPictureThatNoTextureHolds) {
    DrawnTerminal window({.cols = 20, .rows = 4}, 1);
    // The picture is stretched over 3000 columns, of which the window shows 20.
    EXPECT_EQ(window.differenceAfter("\x1b_Ga=T,q=2,f=24,s=2,v=1,c=3000,r=1;/wAAAAD/\x1b\\"), "");
}

int red(const platform::Bitmap& picture, int x, int y) {
    return int(picture.row(y)[x] >> 16 & 0xFF);
}

TEST(FrameRenderer, MakesDarkLettersBolderAndLightOnesFinerOnRequest) {
    for (const bool isDark : {true, false}) {
        DrawnTerminal window({.cols = 10, .rows = 1}, 1.5);
        window.caret.reset();
        const std::string text =
            std::string("\x1b[?25l") + (isDark ? "\x1b[38;2;0;0;0;48;2;255;255;255m" : "") + "gray &@";
        // Has to be alike before the blending is changed, since the native picture is the measure
        // for the corrected one.
        ASSERT_EQ(window.differenceAfter(text), "");
        // A copy, because the next frame takes its place as the newest.
        const platform::Bitmap native = *window.surface->newest();
        window.view.gpuTextBlending = GpuTextBlending::linearCorrected;
        // Draws the same text once more. The difference is not looked at, as the painter knows
        // nothing of the blending.
        window.differenceAfter("");
        const platform::Bitmap& corrected = *window.surface->newest();
        int changed = 0;
        for (int x = 0; x < native.width(); ++x) {
            for (int y = 0; y < native.height(); ++y) {
                // Either way one channel is the coverage, or what it leaves of the ground.
                const double light = red(native, x, y) / 255.0;
                // An exponent below 1 raises all values but 0 and 1: a half becomes 0.68 with dark
                // letters and 0.62 with light ones, so plain ground and full ink stay as they are.
                const double expected = std::pow(light, isDark ? 1 / 1.8 : 1 / 1.45) * 255;
                ASSERT_NEAR(red(corrected, x, y), expected, 2) << isDark << " at " << x << ", " << y;
                changed += red(corrected, x, y) != red(native, x, y);
            }
        }
        // Pixels that are wholly on or off satisfy the formula without any correction, so enough
        // others must have changed.
        EXPECT_GT(changed, 100);
    }
}

/// Text, shapes and backgrounds would drift apart if each were rounded by itself.
TEST(FrameRenderer, KeepsCellsTogetherAtAScaleThatIsNotTheScreens) {
    DrawnTerminal window({.cols = 80, .rows = 3}, 1);
    window.caret.reset();
    for (const double scale : {1.3, 1.7, 2.45}) {
        window.view.renderingScale = window.view.imageScale = scale;
        // Puts a letter, a full block and an inverse blank into the last column of the three rows.
        // There an error adds up: a tenth of a pixel per cell would be almost eight pixels after
        // 79 cells.
        window.differenceAfter("\x1b[?25l\x1b[H\x1b[2J\x1b[79Cx\r\n\x1b[79C█\r\n\x1b[79C\x1b[7m \x1b[m");
        const platform::Bitmap& drawn = *window.surface->newest();
        const int rowHeight = drawn.height() / 3;
        const int cellWidth = drawn.width() / 80;
        for (int x = 0; x < drawn.width(); ++x) {
            const bool isInLastCell = x >= 79 * cellWidth;
            // The block and the background have to begin at exactly the same pixel.
            for (const int row : {1, 2})
                ASSERT_EQ(red(drawn, x, row * rowHeight + rowHeight / 2) > 0, isInLastCell)
                    << scale << " at " << x << " in row " << row;
            // The letter needn't fill its cell, so it is only asked not to begin before it.
            for (int y = 0; y < rowHeight; ++y) ASSERT_TRUE(isInLastCell || red(drawn, x, y) == 0) << x;
        }
    }
}

/// Different ones, from a block of so many thousands.
std::string characters(int first, int count) {
    std::string text;
    // Takes neighbouring CJK ideographs, each two cells wide, so 5 fill a row of ten columns.
    for (int i = 0; i < count; ++i) platform::appendScalar(text, char32_t(0x4E00 + first + i));
    return text;
}

// Has to be made before the window, so that the limit holds when the renderer is created, and to
// outlive it, since the log sink writes into this object.
struct SmallAtlas {
    SmallAtlas() {
        setenv("COBALTINE_ATLAS_MAX", "256", 1);
        platform::setLogSink(
            [this](const platform::LogRecord& record) { log += std::string(record.text) + "\n"; });
    }
    // Both settings belong to the whole process: later tests would keep the small limit, and the
    // sink would point to an object that is gone.
    ~SmallAtlas() {
        unsetenv("COBALTINE_ATLAS_MAX");
        platform::setLogSink({});
    }
    std::string log;
};

TEST(FrameRenderer, LeavesNoHoleOnceItsGlyphsFitAgain) {
    SmallAtlas atlas;
    DrawnTerminal window({.cols = 20, .rows = 8}, 2, "DejaVu Sans Mono", 20);
    // 80 characters of two cells fill all 160 cells, more than the small atlas can hold, so some
    // have to be absent from the picture.
    EXPECT_NE(window.differenceAfter(characters(0, 80)), "");
    EXPECT_NE(atlas.log.find("frozen and full"), std::string::npos) << atlas.log;
    // Rows are emptied little by little, and the frames between may still have holes.
    for (const char* const remaining : {"\x1b[1;1H\x1b[K\x1b[2;1H\x1b[K\x1b[3;1H\x1b[K", "\x1b[4;1H\x1b[K"})
        window.differenceAfter(remaining);
    // Two rows with 20 characters are left. They weren't printed again, so the renderer itself has
    // to come back to the glyphs it left out.
    EXPECT_EQ(window.differenceAfter("\x1b[5;1H\x1b[K\x1b[6;1H\x1b[K"), "");
}

TEST(FrameRenderer, StartsItsAtlasOverForNewGlyphs) {
    SmallAtlas atlas;
    DrawnTerminal window({.cols = 10, .rows = 2}, 2);
    // 200 different characters pass through, but no more than ten are visible at once, so room can
    // be made by giving up old glyphs.
    for (int step = 0; step < 40; ++step)
        ASSERT_EQ(window.differenceAfter("\r\n" + characters(step * 5, 5)), "") << step;
}

/// Whoever draws doesn't wait, so most frames come while another one is on the GPU.
TEST(FrameRenderer, NeverForgetsTheLastFrame) {
    DrawnTerminal window({.cols = 20, .rows = 4}, 1);
    // Shared with the callback, which may run on another thread and outlast this function.
    const auto isWanted = std::make_shared<std::atomic<bool>>(false);
    window.renderer->redraw()->wanted.set([isWanted] { *isWanted = true; });
    for (int round = 0; round < 30; ++round) {
        // Five frames follow each other without a wait, so some of them find the GPU busy.
        for (int step = 0; step < 5; ++step) {
            window.shown("\r\n" + std::to_string(round * 100 + step));
            window.owner.drawWithRenderer();
        }
        window.renderer->wait();
        // The wish is taken back before the drawing, so one that arrives meanwhile is kept for the
        // next turn.
        while (isWanted->exchange(false)) {
            window.owner.drawWithRenderer();
            window.renderer->wait();
        }
        ASSERT_EQ(window.differenceTo(window.shown()), "") << round;
    }
}

TEST(FrameRenderer, DrawsALateFrameAlsoWhileItsProgramHoldsBackTheNext) {
    DrawnTerminal window({.cols = 20, .rows = 4}, 1);
    ASSERT_EQ(window.differenceAfter("early"), "");
    // With the slot taken, the frame drawn below has to be put off.
    window.renderer->frameSlot->acquire(); // the GPU is busy
    const platform::Bitmap painted = window.shown("\r\nlate");
    window.owner.drawWithRenderer();
    // Mode 2026 holds back what follows until the program ends its update, so the late frame may
    // not show it.
    window.feed("\x1b[?2026h\r\nheld back");
    window.renderer->frameSlot->release();
    // Leaves the view where the render thread looks for it and then runs that thread's step right
    // here, so no timing is involved.
    window.owner.mailbox.state.withLock([&](auto& state) { state.latestViewState = window.view; });
    window.owner.renderFrameOnRenderThread();
    window.renderer->wait();
    EXPECT_EQ(window.differenceTo(painted), "");
}

TEST(FrameRenderer, WritesOnlyWhatTheGpuLacks) {
    DrawnTerminal window({.cols = 20, .rows = 8}, 1);
    window.caret.reset();
    window.renderer->capturesDrawData = true;
    // Returns how many records were written and how many draws were made for one frame.
    const auto draws = [&](std::string_view text) {
        window.differenceAfter(text);
        const FrameRenderer::DrawData& data = window.renderer->lastDrawData;
        return std::pair(data.records.size(), data.draws.size());
    };
    using Counts = std::pair<std::size_t, std::size_t>;
    const std::string_view rows = "\x1b[?25la\r\nb\r\nc\r\nd\r\ne\r\nf\r\ng\r\nh";
    // In this mode each row has its own record and its own draw.
    EXPECT_EQ(draws(rows), Counts(8, 8));
    // One row is new and written, but all eight are still drawn.
    EXPECT_EQ(draws("\x1b[3;1Hx"), Counts(1, 8));
    // The line feed in the last row scrolls by one: seven rows keep their records and only the one
    // with the new letter is written.
    EXPECT_EQ(draws("\x1b[8;1H\ni"), Counts(1, 8)) << "rows that moved are there";
    window.view.gpuBufferingMode = GpuBufferingMode::perFrameAggregated;
    // The whole frame is one record and one draw here.
    EXPECT_EQ(draws(""), Counts(1, 1));
}

TEST(GpuSurfaceComparison, TakesAnySize) {
    EXPECT_TRUE(compareGpuSurfaces({.width = 640, .height = 400}).matches());
    using Limits = std::numeric_limits<double>;
    // Each length is tried as the height, the width and both. The call has to return a reason also
    // for sizes that can't be turned into a number of pixels.
    for (const double length :
         {0.0, -1.0, 1e6, 1e18, Limits::infinity(), -Limits::infinity(), Limits::quiet_NaN()})
        for (const platform::Size size : {platform::Size{length, 400}, {640, length}, {length, length}})
            EXPECT_EQ(compareGpuSurfaces(size).unavailableReason, "no drawable or renderer available")
                << length;
}

TEST(FrameRenderer, MayGoWhileItsFrameIsUnderWay) {
    // The remainder by 3 chooses what is let go first: the surface, the renderer or neither. Below
    // 3 the renderer is also removed from its owner, from 3 on the window goes with it still
    // installed.
    for (int order = 0; order < 6; ++order) {
        auto window = std::make_unique<DrawnTerminal>(FrameTerminalSize{.cols = 80, .rows = 24}, 2);
        window->shown("some text \x1b_Ga=T,q=2,f=24,s=2,v=1,c=9,r=3;/wAAAAD/\x1b\\");
        // No wait follows, so the frame may still be on the GPU while its owners disappear.
        window->owner.drawWithRenderer();
        auto surface = std::move(window->surface);
        auto renderer = std::move(window->renderer);
        if (order % 3 == 0) surface.reset();
        if (order % 3 == 1) renderer.reset();
        if (order < 3) {
            EXPECT_TRUE(window->owner.removeRenderer());
            renderer.reset();
        }
        window.reset();
        renderer.reset();
        // With the last renderer gone, a surface that is still held must have received the frame.
        if (surface) EXPECT_TRUE(surface->newest());
    }
}

} // namespace

} // namespace cobaltine
