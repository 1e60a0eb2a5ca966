#include "engine/view/TerminalRenderView.h"
#include "tests/engine/view/EventLoop.h"

#include <QImage>
#include <QPaintEvent>
#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <utility>

namespace cobaltine {

namespace {

struct Source : TerminalExternalFrameSource {
    TerminalRowStore store;
    std::vector<std::unique_ptr<BufferLine>> lines;
    TerminalExternalFrame frame;
    bool hasFrame = true;

    Source() {
        frame.columns = 10;
        frame.rows = 4;
        for (int row = 0; row < 4; ++row) lines.push_back(store.makeLine(10));
    }
    void withCurrentFrame(const Taker& take) override {
        if (hasFrame)
            take(frame, store, [this](std::int64_t line) {
                return line >= 0 && line < 4 ? lines[static_cast<std::size_t>(line)].get() : nullptr;
            });
    }
};

struct View : TerminalRenderView {
    std::shared_ptr<Source> source = std::make_shared<Source>();
    QRegion painted;

    View() {
        setFrameSource(source);
        resize(200, 100);
        show();
        EXPECT_TRUE(runUntil([&] { return !painted.isEmpty(); }));
        changed();
    }
    void paintEvent(QPaintEvent* event) override {
        painted += event->region();
        TerminalRenderView::paintEvent(event);
    }
    /// What the next frame paints: "none", "all", or its top and height in cells.
    std::string changed() {
        painted = {};
        frameTick();
        const QRect area = painted.boundingRect();
        if (area.isEmpty()) return "none";
        if (area.height() == height()) return "all";
        const double cell = cellSize().height;
        return std::to_string(std::lround(area.top() / cell)) + "+" +
               std::to_string(std::lround(area.height() / cell));
    }
    QImage picture() { return grab().toImage(); }
};

struct SettingCase {
    const char* what;
    std::function<void(View&)> set;
    const char* first;  ///< what the change paints
    const char* second; ///< and the same value once more
};

const SettingCase settings[] = {
    {"font smoothing", [](View& view) { view.setFontSmoothing(false); }, "all", "all"},
    {"bright colours", [](View& view) { view.setUseBrightColors(false); }, "all", "all"},
    {"base colours", [](View& view) { view.setCollapseBrightColorsToBase(false); }, "all", "none"},
    {"contrast", [](View& view) { view.setMinimumContrastRatio(4); }, "all", "none"},
    {"translucent cells", [](View& view) { view.setTranslucentCellBackgrounds(true); }, "all", "none"},
    {"a colour", [](View& view) { view.setNativeForegroundColor({.red = 1}); }, "all", "all"},
    {"the colour of links", [](View& view) { view.setLinkColor(platform::Color{}); }, "all", "all"},
    {"a link", [](View& view) { view.setLinkHighlightRanges({{{.line = 1, .range = {0, 3}}}}); }, "all",
     "none"},
    {"the same source", [](View& view) { view.setFrameSource(view.source); }, "all", "all"},
    {"how the GPU gets its rows",
     [](View& view) { view.setGpuBufferingMode(GpuBufferingMode::perFrameAggregated); }, "all", "all"},
    {"how it blends letters", [](View& view) { view.setGpuTextBlending(GpuTextBlending::linearCorrected); },
     "all", "all"},
    {"focus", [](View& view) { view.setTerminalHasFocus(true); }, "all", "all"},
    {"a redraw", [](View& view) { view.requestRedraw(); }, "none", "none"},
};

TEST(TerminalRenderView, PaintsWhatASettingChanges) {
    for (const SettingCase& setting : settings) {
        View view;
        setting.set(view);
        EXPECT_EQ(view.changed(), setting.first) << setting.what;
        setting.set(view);
        EXPECT_EQ(view.changed(), setting.second) << setting.what << ", again";
    }
}

TEST(TerminalRenderView, PaintsNoMoreThanTheRowsAroundAChange) {
    View view;
    view.source->frame.cursorVisible = false;
    view.changed();
    view.source->store.setCell(*view.source->lines[2], 0, {.text = "x"});
    EXPECT_EQ(view.changed(), "2+2"); // and half a row above and below
}

TEST(TerminalRenderView, KeepsThePictureWithoutAFrameAndIsEmptyWithoutASource) {
    View view;
    view.setNativeBackgroundColor({});
    view.setNativeForegroundColor({.red = 1});
    view.source->store.setCell(*view.source->lines[1], 1, {.text = "█"});
    view.changed();
    const QImage text = view.picture();
    view.source->hasFrame = false;
    EXPECT_EQ(view.changed(), "none");
    EXPECT_EQ(view.picture(), text);

    view.source.reset();
    view.frameTick();
    const QImage empty = view.picture();
    EXPECT_NE(empty, text);
    for (int y = 0; y < empty.height(); ++y)
        for (int x = 0; x < empty.width(); ++x) ASSERT_EQ(empty.pixel(x, y), 0xFF000000) << x << ", " << y;
    EXPECT_EQ(view.caretFrame(), platform::Rect{});

    view.setNativeBackgroundColor({.red = 1, .green = 1, .blue = 1});
    view.frameTick();
    EXPECT_EQ(view.picture().pixel(5, 5), 0xFFFFFFFF);
}

TEST(TerminalRenderView, TellsTheFirstSizeAndEveryOther) {
    std::string told;
    TerminalRenderView view;
    view.onGridSizeChange = [&](std::int64_t columns, std::int64_t rows) {
        told += std::to_string(columns) + "x" + std::to_string(rows) + " ";
    };
    const platform::Size cell = view.cellSize();
    const auto resize = [&](int columns, int rows) {
        view.resize(static_cast<int>(columns * cell.width), static_cast<int>(rows * cell.height) + 1);
    };
    resize(20, 5);
    view.show();
    resize(30, 5);
    resize(30, 5);
    EXPECT_EQ(told, "20x5 30x5 ");
}

TEST(TerminalRenderView, FindsTheCellAtAPoint) {
    View view;
    const platform::Size cell = view.cellSize();
    using Cell = TerminalRenderView::Cell;
    EXPECT_EQ(view.cell({.x = cell.width * 2, .y = 100 - cell.height}), (Cell{.column = 2, .row = 1}));
    EXPECT_EQ(view.cell({.x = -5, .y = 105}), Cell{});
    EXPECT_EQ(view.cell({.x = 1e300, .y = std::nan("")}), (Cell{.column = 2'147'483'646, .row = 0}));
    EXPECT_EQ(
        view.rect(0, 0, 2),
        (platform::Rect{.x = 0, .y = 100 - cell.height, .width = 2 * cell.width, .height = cell.height}));
}

TEST(TerminalRenderView, ShowsProgressForAWhile) {
    View view;
    const QImage before = view.picture();
    view.showProgress({.state = ProgressReportState::error, .progress = 50}, std::chrono::hours(1));
    EXPECT_TRUE(runUntil([&] { return view.picture() != before; })); // it glides in
    view.showProgress({.state = ProgressReportState::set, .progress = 70}, std::chrono::milliseconds(1));
    EXPECT_TRUE(runUntil([&] { return !view.progressReport(); }));
    EXPECT_EQ(view.picture(), before);
}

/// A view that the GPU draws, and another one of the same source.
struct TwoViews {
    View drawn;
    View painted;

    TwoViews() {
        painted.setFrameSource(drawn.source);
        write("a█");
        EXPECT_TRUE(drawn.setUseGpu(true));
    }
    void write(std::string_view text) {
        drawn.source->store.setCell(*drawn.source->lines[1], 0, {.text = text.substr(0, 1)});
        drawn.source->store.setCell(*drawn.source->lines[1], 1, {.text = text.substr(1)});
        drawn.requestRedraw();
        painted.frameTick(); // so they look alike only when the GPU's frame has come
    }
    bool lookAlikeSoon() {
        return runUntil([this] { return drawn.picture() == painted.picture(); });
    }
};

TEST(TerminalRenderView, LetsTheGpuDrawWhatThePainterPaints) {
    TwoViews views;
    EXPECT_TRUE(views.lookAlikeSoon());
    views.write("b▒");
    EXPECT_TRUE(views.lookAlikeSoon());
    for (View* const view : {&views.drawn, &views.painted}) {
        view->setNativeBackgroundColor({.red = 1});
        view->resize(260, 120);
    }
    EXPECT_TRUE(views.lookAlikeSoon());
    for (View* const view : {&views.drawn, &views.painted}) view->hide();
    views.write("c█");
    for (View* const view : {&views.drawn, &views.painted}) view->show();
    EXPECT_TRUE(views.lookAlikeSoon());
    ASSERT_TRUE(views.drawn.setUseGpu(false));
    views.write("d▒");
    EXPECT_TRUE(views.lookAlikeSoon());
}

TEST(TerminalRenderView, ShowsNoLateFrameWhenItsSourceIsGone) {
    TwoViews views;
    ASSERT_TRUE(views.lookAlikeSoon());
    const QImage text = views.drawn.picture();
    views.drawn.gpuRenderer()->waitForCompletionAfterCommit = true;
    views.drawn.frameTick(); // the news that it is finished is on its way
    views.drawn.setFrameSource(nullptr);
    views.painted.setFrameSource(nullptr);
    views.drawn.frameTick();
    views.painted.frameTick();
    const QImage empty = views.painted.picture();
    ASSERT_NE(empty, text);
    for (int turn = 0; turn < 20; ++turn) {
        EXPECT_EQ(views.drawn.picture(), empty);
        QCoreApplication::processEvents();
    }
    for (View* const view : {&views.drawn, &views.painted}) view->setFrameSource(views.drawn.source);
    EXPECT_EQ(views.drawn.picture(), empty);
    EXPECT_TRUE(runUntil([&] { return views.drawn.picture() == text; }));
}

TEST(TerminalRenderView, MayGoWhileItsFrameIsUnderWay) {
    for (int round = 0; round < 6; ++round) {
        auto view = std::make_unique<View>();
        ASSERT_TRUE(view->setUseGpu(true));
        for (int turn = 0; turn < round; ++turn) QCoreApplication::processEvents();
        view->frameTick();
        if (round % 2 == 0) view->source.reset(); // the rows are gone first
        if (round % 3 == 0) ASSERT_TRUE(view->setUseGpu(false));
        view.reset();
        QCoreApplication::processEvents();
    }
}

TEST(TerminalRenderView, GoesOnWhenTheGpuIsLost) {
    TwoViews views;
    ASSERT_TRUE(views.lookAlikeSoon());
    const std::shared_ptr<FrameRenderer> lost = views.drawn.gpuRenderer();
    lost->loseDevice();
    views.write("b▒");
    EXPECT_TRUE(runUntil([&] { return views.drawn.gpuRenderer() != lost; }));
    EXPECT_TRUE(views.drawn.isUsingGpuRenderer());
    EXPECT_TRUE(views.lookAlikeSoon());

    views.drawn.setUseGpu(false);
    ASSERT_TRUE(views.drawn.setUseGpu(true));
    views.drawn.gpuRenderer()->loseDevice(); // before it drew anything
    EXPECT_TRUE(runUntil([&] { return !views.drawn.isUsingGpuRenderer(); }));
    EXPECT_TRUE(views.lookAlikeSoon());
}

} // namespace

} // namespace cobaltine
