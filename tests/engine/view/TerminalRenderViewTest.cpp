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

} // namespace

} // namespace cobaltine
