#include "tests/engine/view/ShownView.h"

#include <QImage>
#include <gtest/gtest.h>
#include <memory>

namespace cobaltine {

namespace {

bool looksAlike(const QImage& one, const QImage& other) {
    if (one.size() != other.size()) return false;
    const auto differs = [](int a, int b) { return std::abs(a - b) > 2; };
    for (int y = 0; y < one.height(); ++y)
        for (int x = 0; x < one.width(); ++x) {
            const QRgb a = one.pixel(x, y);
            const QRgb b = other.pixel(x, y);
            if (differs(qRed(a), qRed(b)) || differs(qGreen(a), qGreen(b)) || differs(qBlue(a), qBlue(b)))
                return false;
        }
    return true;
}

/// Two views of the same output, one of them drawn by the GPU.
struct TwoViews {
    ShownView drawn;
    ShownView painted;

    TwoViews() {
        both([](TerminalView& view) {
            view.resize(400, 200);
            view.show();
        });
        feed("\x1b[2 qЁлка \x1b[41m日本\x1b[m 😀\r\n\x1b[4:3mcurly\x1b[m");
    }
    template <typename Body>
    void both(Body body) {
        for (TerminalView* const view : {&drawn.view, &painted.view}) body(*view);
    }
    /// Returns when the painted view shows it. Else both would still look as before, and alike.
    void feed(std::string_view text) {
        const QImage before = painted.view.grab().toImage();
        both([&](TerminalView& view) { view.feed(text); });
        EXPECT_TRUE(runUntil([&] { return !looksAlike(before, painted.view.grab().toImage()); }));
    }
    /// Until the GPU has drawn a frame.
    bool isDrawnSoon() {
        const std::shared_ptr<FrameRenderer> renderer = drawn.view.parts().gpu.renderer();
        const bool isDrawn = runUntil([&] { return renderer->completedRenderCount() > 0; });
        renderer->wait();
        return isDrawn;
    }
    bool lookAlikeSoon() {
        return runUntil(
            [this] { return looksAlike(drawn.view.grab().toImage(), painted.view.grab().toImage()); });
    }
};

TEST(ViewGpu, ShowsWhatThePainterShows) {
    for (const bool usesLayer : {true, false}) {
        TwoViews views;
        ASSERT_TRUE(views.drawn.view.setUsesGpuLayerSurface(usesLayer));
        ASSERT_TRUE(views.drawn.view.setUseGpu(true));
        EXPECT_EQ(views.drawn.view.isUsingRenderLoop(), usesLayer);
        EXPECT_TRUE(views.lookAlikeSoon());
        views.feed("\r\n\x1b[7mmore\x1b[m");
        EXPECT_TRUE(views.lookAlikeSoon());
        EXPECT_FALSE(views.painted.view.caretFrame().isEmpty());
        EXPECT_EQ(views.drawn.view.caretFrame(), views.painted.view.caretFrame());
        views.both([](TerminalView& view) { view.resize(500, 300); });
        EXPECT_TRUE(views.lookAlikeSoon());
        ASSERT_TRUE(views.drawn.view.setUsesGpuLayerSurface(!usesLayer));
        views.feed("\r\nother surface");
        EXPECT_TRUE(views.lookAlikeSoon());
        ASSERT_TRUE(views.drawn.view.setUseGpu(false));
        views.feed("\r\npainted again");
        EXPECT_TRUE(views.lookAlikeSoon());
        EXPECT_FALSE(views.drawn.view.parts().renderOwner->hasRenderer());
    }
}

TEST(ViewGpu, KeepsThePictureUntilItsFirstFrameAlsoAtANewSize) {
    TwoViews views;
    TerminalView& view = views.drawn.view;
    ASSERT_TRUE(views.lookAlikeSoon());
    ASSERT_TRUE(view.setUsesGpuLayerSurface(false)); // so nothing is drawn before the next event
    ASSERT_TRUE(view.setUseGpu(true));
    const QRect top(0, 0, 300, 16); // without the caret
    const QImage before = view.grab(top).toImage();
    view.resize(420, 220);
    EXPECT_EQ(view.grab(top).toImage(), before);
}

TEST(ViewGpu, ShowsALateFrameAlsoWhileItsProgramHoldsBackTheNext) {
    for (const bool usesLayer : {true, false}) {
        TwoViews views;
        ASSERT_TRUE(views.drawn.view.setUsesGpuLayerSurface(usesLayer));
        ASSERT_TRUE(views.drawn.view.setUseGpu(true));
        ASSERT_TRUE(views.lookAlikeSoon());
        views.both([](TerminalView& view) {
            Terminal& terminal = *view.terminal();
            terminal.terminalLock.withLock([&] { terminal.synchronizedOutput.timeoutSeconds = 1e6; });
        });
        const std::shared_ptr<FrameRenderer> renderer = views.drawn.view.parts().gpu.renderer();
        renderer->frameSlot->acquire(); // the GPU is busy
        views.feed("\r\nlate");
        ASSERT_TRUE(runUntil([&] { return renderer->redraw()->isPending.load(); }));
        views.both([](TerminalView& view) { view.feed("\x1b[?2026h\r\nheld back"); });
        renderer->frameSlot->release();
        renderer->redraw()->frameEnded();
        EXPECT_TRUE(views.lookAlikeSoon()) << usesLayer;
    }
}

TEST(ViewGpu, GoesOnWithANewDeviceWhenOneIsLost) {
    TwoViews views;
    ASSERT_TRUE(views.drawn.view.setUseGpu(true));
    ASSERT_TRUE(views.isDrawnSoon());
    const std::shared_ptr<FrameRenderer> lost = views.drawn.view.parts().gpu.renderer();
    lost->loseDevice();
    views.feed("\r\nafter the loss");
    EXPECT_TRUE(runUntil([&] { return views.drawn.view.parts().gpu.renderer() != lost; }));
    EXPECT_TRUE(views.lookAlikeSoon());
    EXPECT_TRUE(views.drawn.view.isUsingGpuRenderer());
}

TEST(ViewGpu, LeavesItToThePainterWhenADeviceNeverDrewAnything) {
    TwoViews views;
    ASSERT_TRUE(views.drawn.view.setUseGpu(true));
    views.drawn.view.parts().gpu.renderer()->loseDevice(); // before the first frame
    views.feed("\r\nonly the lost device hears of this");
    EXPECT_TRUE(runUntil([&] { return !views.drawn.view.isUsingGpuRenderer(); }));
    EXPECT_TRUE(views.lookAlikeSoon());
}

TEST(ViewGpu, MayGoWhileItsFrameIsUnderWay) {
    for (int round = 0; round < 10; ++round) {
        auto shown = std::make_unique<ShownView>();
        shown->view.resize(800, 600);
        shown->view.show();
        ASSERT_TRUE(shown->view.setUsesGpuLayerSurface(round % 2 == 0));
        ASSERT_TRUE(shown->view.setUseGpu(true));
        shown->view.feed("text");
        for (int turn = 0; turn < round; ++turn) QCoreApplication::processEvents();
        if (round % 3 == 0) shown->view.drawGpuFrameNow();
        shown.reset();
        QCoreApplication::processEvents();
    }
}

} // namespace

} // namespace cobaltine
