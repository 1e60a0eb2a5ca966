#include "tests/engine/glyphs/AnyOutput.h"
#include "tests/engine/gpu/DrawnTerminal.h"

#include "platform/Log.h"
#include "platform/Text.h"

#include <gtest/gtest.h>

#include <atomic>
#include <random>
#include <string>

namespace cobaltine {

namespace {

TEST(FrameRenderer, DrawsWhatThePainterPaints) {
    for (const auto mode : {GpuBufferingMode::perRowPersistent, GpuBufferingMode::perFrameAggregated}) {
        for (const double scale : pictureScales) {
            std::mt19937 random(static_cast<unsigned>(scale * 100));
            DrawnTerminal window({.cols = 20, .rows = 8}, scale, "DejaVu Sans Mono", 11);
            window.view.gpuBufferingMode = mode;
            std::string output;
            for (int step = 0; step < 100; ++step) {
                const std::string text = anyOutput(random);
                output += text;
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
    window.view.cursorHasFocus = window.caret->hasFocus = false;
    EXPECT_EQ(window.differenceAfter("\x1b[41mred\x1b[m \x1b[7minverse\x1b[m \x1b[2mdim"), "");
}

TEST(FrameRenderer, FollowsANewSizeAndScale) {
    DrawnTerminal window({.cols = 20, .rows = 4}, 1);
    EXPECT_EQ(window.differenceAfter("Ёлка 日本 😀"), "");
    window.view.fitGrid(30, 6, 2);
    EXPECT_EQ(window.differenceAfter("!"), "");
}

TEST(FrameRenderer, DrawsItsPartOfAPictureThatNoTextureHolds) {
    DrawnTerminal window({.cols = 20, .rows = 4}, 1);
    EXPECT_EQ(window.differenceAfter("\x1b_Ga=T,q=2,f=24,s=2,v=1,c=3000,r=1;/wAAAAD/\x1b\\"), "");
}

/// Different ones, from a block of so many thousands.
std::string characters(int first, int count) {
    std::string text;
    for (int i = 0; i < count; ++i) platform::appendScalar(text, char32_t(0x4E00 + first + i));
    return text;
}

struct SmallAtlas {
    SmallAtlas() {
        setenv("COBALTINE_ATLAS_MAX", "256", 1);
        platform::setLogSink(
            [this](const platform::LogRecord& record) { log += std::string(record.text) + "\n"; });
    }
    ~SmallAtlas() {
        unsetenv("COBALTINE_ATLAS_MAX");
        platform::setLogSink({});
    }
    std::string log;
};

TEST(FrameRenderer, LeavesNoHoleOnceItsGlyphsFitAgain) {
    SmallAtlas atlas;
    DrawnTerminal window({.cols = 20, .rows = 8}, 2, "DejaVu Sans Mono", 20);
    EXPECT_NE(window.differenceAfter(characters(0, 80)), "");
    EXPECT_NE(atlas.log.find("frozen and full"), std::string::npos) << atlas.log;
    for (const char* const remaining : {"\x1b[1;1H\x1b[K\x1b[2;1H\x1b[K\x1b[3;1H\x1b[K", "\x1b[4;1H\x1b[K"})
        window.differenceAfter(remaining);
    EXPECT_EQ(window.differenceAfter("\x1b[5;1H\x1b[K\x1b[6;1H\x1b[K"), "");
}

TEST(FrameRenderer, StartsItsAtlasOverForNewGlyphs) {
    SmallAtlas atlas;
    DrawnTerminal window({.cols = 10, .rows = 2}, 2);
    for (int step = 0; step < 40; ++step)
        ASSERT_EQ(window.differenceAfter("\r\n" + characters(step * 5, 5)), "") << step;
}

/// Whoever draws doesn't wait, so most frames come while another one is on the GPU.
TEST(FrameRenderer, NeverForgetsTheLastFrame) {
    DrawnTerminal window({.cols = 20, .rows = 4}, 1);
    const auto isWanted = std::make_shared<std::atomic<bool>>(false);
    window.renderer->redraw()->wanted.set([isWanted] { *isWanted = true; });
    for (int round = 0; round < 30; ++round) {
        for (int step = 0; step < 5; ++step) {
            window.shown("\r\n" + std::to_string(round * 100 + step));
            window.owner.drawWithRenderer();
        }
        window.renderer->wait();
        while (isWanted->exchange(false)) {
            window.owner.drawWithRenderer();
            window.renderer->wait();
        }
        ASSERT_EQ(window.differenceTo(window.shown()), "") << round;
    }
}

TEST(FrameRenderer, MayGoWhileItsFrameIsUnderWay) {
    for (int order = 0; order < 6; ++order) {
        auto window = std::make_unique<DrawnTerminal>(FrameTerminalSize{.cols = 80, .rows = 24}, 2);
        window->shown("some text");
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
        if (surface) EXPECT_TRUE(surface->newest());
    }
}

} // namespace

} // namespace cobaltine
