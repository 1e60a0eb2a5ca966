#include "engine/view/BellPolicy.h"
#include "engine/view/ProgressMotion.h"
#include "engine/view/ScrollKnob.h"
#include "tests/engine/view/ShownView.h"

#include <QImage>
#include <cmath>
#include <limits>

// What a view shows besides text, with a clock that the test turns.

namespace cobaltine {
namespace {

using namespace std::chrono_literals;

struct Looks : testing::Test, ShownView {
    platform::Duration now = 1h;
    std::vector<std::string> heard;

    Looks() {
        view.desktop().uptime = [this] { return now; };
        view.desktop().reducesMotion = [] { return false; };
        view.resize(view.sizeFor(80, 20).toSize());
        view.show();
    }
    void bell(TerminalView&, BellStyle) override { heard.emplace_back("bell"); }
    void scrolled(TerminalView&, double) override { heard.emplace_back("scrolled"); }
    void progressReport(TerminalView&, const ProgressReport& report) override {
        heard.push_back(report.progress                               ? std::to_string(*report.progress)
                        : report.state == ProgressReportState::remove ? "remove"
                                                                      : "some");
    }
    std::vector<std::string> news() { return std::exchange(heard, {}); }

    /// Shows all that is on its way, and returns the pixels.
    QImage picture() {
        lateAnswerTo("");
        TerminalView::Parts& parts = view.parts();
        parts.locked([](Terminal& terminal) { terminal.updateFullScreen(); });
        parts.frames.request();
        EXPECT_TRUE(runUntil([&] {
            return parts.locked([](Terminal& terminal) { return !terminal.getUpdateRange(); });
        })) << "no frame came";
        return view.grab().toImage();
    }
};

using Scrolling = Looks;

TEST_F(Scrolling, goesWhereItIsTold) {
    for (int line = 0; line < 41; ++line) view.feed("\r\nline");
    const std::int64_t last = 22; // 42 lines, of which 20 are seen
    ASSERT_EQ(view.terminal()->normalBuffer().lines().count(), last + 20);
    const auto row = [&] {
        return view.parts().locked([](Terminal& terminal) { return terminal.buffer().yDisp(); });
    };

    for (std::int64_t each = 0; each <= last; ++each) {
        view.scrollTo(each);
        view.scrollToPosition(view.scrollPosition());
        EXPECT_EQ(row(), each) << "a position leads somewhere else";
    }
    struct Case {
        std::function<void(TerminalView&)> scroll;
        std::int64_t row;
        bool userScrolling;
    };
    constexpr auto most = std::numeric_limits<std::int64_t>::max();
    constexpr auto least = std::numeric_limits<std::int64_t>::min();
    const Case cases[] = {
        {[](auto& view) { view.scrollTo(-5); }, 0, true},
        {[](auto& view) { view.scrollTo(most); }, last, false},
        {[](auto& view) { view.scrollUp(3); }, last - 3, true},
        {[](auto& view) { view.scrollUp(least); }, last, false},
        {[](auto& view) { view.scrollUp(most); }, 0, true},
        {[](auto& view) { view.scrollDown(5); }, 5, true},
        {[](auto& view) { view.scrollDown(least); }, 0, true},
        {[](auto& view) { view.scrollDown(most); }, last, false},
        {[](auto& view) { view.pageUp(); }, 2, true},
        {[](auto& view) { view.scrollToPosition(0.5); }, 11, true},
        {[](auto& view) { view.scrollToPosition(0.99); }, 21, true},
        {[](auto& view) { view.scrollToPosition(std::nan("")); }, 0, true},
        {[](auto& view) { view.scrollToPosition(1e300); }, last, false},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(&each - cases);
        each.scroll(view);
        EXPECT_EQ(row(), each.row);
        EXPECT_EQ(view.parts().locked([](Terminal& terminal) { return terminal.userScrolling; }),
                  each.userScrolling);
    }
    news();
    view.scrollTo(last);
    EXPECT_TRUE(news().empty()) << "told of a move that was none";
}

TEST_F(Scrolling, aFullScreenProgramDoesNotHideWhatIsTypedBehindIt) {
    for (int line = 0; line < 100; ++line) view.feed("\r\nline");
    view.scrollTo(50);
    view.feed("\033[?1049h");
    view.scrollUp(1); // as a selection does that goes beyond the upper edge
    view.feed("\033[?1049l");
    EXPECT_LT(view.scrollPosition(), 1);
    view.ensureCaretIsVisible();
    EXPECT_EQ(view.scrollPosition(), 1);
}

TEST_F(Scrolling, shiftWithThePageKeysIsAlwaysTheUsers) {
    const auto press = [&](Qt::KeyboardModifiers modifiers) {
        QKeyEvent event(QEvent::KeyPress, Qt::Key_PageUp, modifiers);
        QCoreApplication::sendEvent(&view, &event);
        return answerTo("");
    };
    for (int line = 0; line < 100; ++line) view.feed("\r\nline");
    view.feed("\033[?1h\033[>31u");
    EXPECT_EQ(press({}), "^[5~");
    EXPECT_EQ(view.scrollPosition(), 1);
    EXPECT_EQ(press(Qt::ShiftModifier), "");
    EXPECT_LT(view.scrollPosition(), 1);
    const double position = view.scrollPosition();
    EXPECT_EQ(press(Qt::ShiftModifier | Qt::KeypadModifier), "");
    EXPECT_LT(view.scrollPosition(), position);
    view.feed("\033[?1049h");
    EXPECT_EQ(press(Qt::ShiftModifier), "^[5;2~");
}

TEST_F(Scrolling, hearsFingersAndTheWheelUnderAlt) {
    for (int line = 0; line < 100; ++line) view.feed("\r\nline");
    view.scrollTo(50);
    const auto turn = [&](QPoint points, QPoint angle, Qt::KeyboardModifiers modifiers = {}) {
        QWheelEvent event({}, {}, points, angle, {}, modifiers, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&view, &event);
        return view.parts().locked([](Terminal& terminal) { return terminal.buffer().yDisp(); });
    };
    const int twoLines = static_cast<int>(std::ceil(2 * view.parts().size.geometry().cell.height));
    EXPECT_EQ(turn({0, twoLines}, {0, 480}), 48) << "more than the fingers went";
    EXPECT_EQ(turn({}, {0, 120}, Qt::AltModifier), 45);
}

TEST_F(Scrolling, theKnobComesAndGoesAndCanBeTaken) {
    for (int line = 0; line < 200; ++line) view.feed("\r\nline");
    ViewScroller& scroller = view.parts().scroller;
    const auto isShown = [&](platform::Duration time) {
        now += time;
        scroller.timePassed();
        return scroller.isVisible();
    };
    picture();
    EXPECT_FALSE(isShown(0s)) << "nobody has scrolled";
    QWheelEvent wheel({}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(&view, &wheel);
    EXPECT_TRUE(isShown(0s)) << "the text ends here, but the user looks for the knob";
    EXPECT_FALSE(isShown(2s));
    view.scrollTo(90);
    EXPECT_TRUE(isShown(1600ms)) << "while it fades";
    view.scrollTo(91);
    EXPECT_TRUE(isShown(1400ms));
    EXPECT_FALSE(isShown(400ms));

    view.scrollTo(90);
    picture();
    const auto mouse = [&](QEvent::Type type, double y) {
        const QPointF at(5, y);
        QMouseEvent event(type, at, scroller.mapToGlobal(at), Qt::LeftButton,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(&scroller, &event);
    };
    const double middle = view.height() / 2.0;
    const double before = view.scrollPosition();
    mouse(QEvent::MouseButtonPress, middle);
    mouse(QEvent::MouseMove, middle);
    EXPECT_EQ(view.scrollPosition(), before) << "the text jumps when the knob is taken";
    mouse(QEvent::MouseMove, -1000);
    EXPECT_EQ(view.scrollPosition(), 0);
    EXPECT_TRUE(isShown(1h)) << "it is held";
    mouse(QEvent::MouseButtonRelease, 0);
    EXPECT_TRUE(isShown(1400ms));
    picture();
    mouse(QEvent::MouseButtonPress, view.height() - 1);
    EXPECT_EQ(view.terminal()->normalBuffer().yDisp(), 20) << "a press beside it is a page";

    view.feed("\033[?1049h");
    picture();
    EXPECT_FALSE(isShown(0s)) << "nothing can be scrolled";
}

TEST_F(Scrolling, theLegacyLookTakesRoomFromTheText) {
    view.resize(view.sizeFor(80, 20).toSize());
    view.setScrollerStyle(ScrollerStyle::legacy);
    EXPECT_LT(view.terminalDimensions().cols, 80);
    view.resize(view.sizeFor(80, 20).toSize());
    EXPECT_TRUE(runUntil([&] { return view.terminalDimensions().cols == 80; }));
    for (int line = 0; line < 100; ++line) view.feed("\r\nline");
    auto* bar = view.findChild<QScrollBar*>();
    ASSERT_NE(bar, nullptr);
    EXPECT_TRUE(runUntil([&] { return bar->maximum() == 81; })) << "101 lines, of which 20 are seen";
    EXPECT_EQ(bar->value(), bar->maximum());
    bar->triggerAction(QAbstractSlider::SliderSingleStepSub);
    EXPECT_EQ(view.terminal()->normalBuffer().yDisp(), bar->maximum() - 1);
    picture(); // which ends what the step above asked for
    view.feed("\033[3J");
    EXPECT_TRUE(runUntil([&] { return bar->maximum() == 0; })) << "nothing is left to scroll to";

    view.parts().progress.report({.state = ProgressReportState::set, .progress = 40});
    view.resize(bar->width() / 2, view.height()); // nothing is left
    view.resize(view.sizeFor(80, 20).toSize());
    view.setScrollerStyle(ScrollerStyle::overlay);
    EXPECT_GT(view.terminalDimensions().cols, 80);
}

TEST(ScrollTrack, aKnobIsNeverTooShortToTake) {
    const ScrollTrack track{.length = 400, .proportion = 0.01, .position = 1};
    EXPECT_EQ(track.knobLength(), 24);
    EXPECT_EQ(track.knobStart(), 376);
    EXPECT_EQ(track.positionAt(188), 0.5);
    EXPECT_EQ((ScrollTrack{.length = 10, .proportion = 0.5}.knobLength()), 10);
}

using Progress = Looks;

TEST_F(Progress, isShownUntilItEndsOrFallsSilent) {
    struct Step {
        platform::Duration later;
        const char* output;
        std::vector<std::string> heard;
        bool isShown;
    };
    const Step steps[] = {
        {0s, "\033]9;4;0\a", {}, false}, // nothing to remove
        {0s, "\033]9;4;1;40\a", {"40"}, true},
        {14s, "\033]9;4;1;40\a", {"40"}, true},
        {14s, "", {}, true},
        {1s, "", {"remove"}, false},
        {60s, "\033]9;4;3\a\033]9;4;0\a", {"some", "remove"}, false},
    };
    for (const Step& step : steps) {
        SCOPED_TRACE(&step - steps);
        now += step.later;
        lateAnswerTo(step.output);
        view.parts().progress.timePassed();
        EXPECT_EQ(news(), step.heard);
        EXPECT_EQ(view.currentProgressReport().has_value(), step.isShown);
    }
    view.setProgressReportTimeout(std::nullopt);
    lateAnswerTo("\033]9;4;2;7\a");
    now += 24h;
    view.parts().progress.timePassed();
    EXPECT_TRUE(view.currentProgressReport());
    view.setAcceptsProgressReports(false);
    lateAnswerTo("\033]9;4;2;8\a");
    EXPECT_EQ(news(), std::vector<std::string>{"7"});
}

TEST(ProgressMotion, glidesToWhatIsReportedAndSlidesWithout) {
    using State = ProgressReportState;
    ProgressMotion motion;
    motion.show({State::set, 40}, 0s);
    EXPECT_EQ(motion.span(0s).end, 0);
    EXPECT_NEAR(motion.span(100ms).end, 0.2, 1e-9);
    motion.show({State::set, 40}, 100ms); // said again on the way
    EXPECT_NEAR(motion.span(200ms).end, 0.4, 1e-9);
    EXPECT_FALSE(motion.isMoving(200ms));
    motion.show({State::error, 250}, 1s);
    EXPECT_EQ(motion.span(2s).end, 1);

    motion.show({State::indeterminate, {}}, 2s);
    EXPECT_EQ(motion.span(2s).start, 0);
    EXPECT_EQ(motion.span(3200ms).end, 1);
    EXPECT_NEAR(motion.span(4400ms).start, 0, 1e-9);
    EXPECT_TRUE(motion.isMoving(1h));
    motion.show({State::pause, {}}, 5s);
    EXPECT_EQ(motion.span(6s).end, 1);
    EXPECT_FALSE(motion.isMoving(6s));
}

TEST(BellPolicy, letsTenBellsThroughInASecond) {
    constexpr std::uint64_t ms = 1'000'000;
    BellPolicy policy;
    EXPECT_TRUE(policy.shouldDeliver(5000 * ms));
    EXPECT_FALSE(policy.shouldDeliver(5100 * ms - 1));
    EXPECT_TRUE(policy.shouldDeliver(5100 * ms));
    EXPECT_TRUE(policy.shouldDeliver(5000 * ms)) << "the clock went back";
    policy.setStyle(BellStyle::sound);
    EXPECT_FALSE(policy.shouldDeliver(5001 * ms));
    policy.setStyle(BellStyle::visual);
    EXPECT_TRUE(policy.shouldDeliver(5001 * ms)) << "a changed style begins anew";
    policy.setStyle(BellStyle::none);
    EXPECT_FALSE(policy.shouldDeliver(9000 * ms));
}

TEST(BellStyle, isFoundByTheNameThatSettingsKeep) {
    for (const BellStyle style :
         {BellStyle::none, BellStyle::sound, BellStyle::visual, BellStyle::soundAndVisual})
        EXPECT_EQ(bellStyle(names(style).tagName), style);
    EXPECT_EQ(names(BellStyle::soundAndVisual).displayName, "Sound and Visual");
    EXPECT_EQ(bellStyle("Sound"), std::nullopt);
}

TEST(BellFlashes, neverBeginMoreThanThreeTimesInASecond) {
    BellFlashes flashes;
    std::vector<platform::Duration> begun;
    for (platform::Duration now = 0s; now < 10s; now += 100ms)
        if (flashes.begin(now)) begun.push_back(now);
    for (std::size_t i = 3; i < begun.size(); ++i) EXPECT_GT(begun[i] - begun[i - 3], 1s);
    EXPECT_GT(begun.size(), 25);

    BellFlashes one;
    one.begin(0s);
    EXPECT_EQ(one.opacity(0s), 0);
    EXPECT_NEAR(one.opacity(60ms), 0.35, 1e-9);
    EXPECT_EQ(one.opacity(200ms), 0);
    EXPECT_TRUE(one.areOver(200ms));
}

TEST_F(Looks, aProgramsGroundReachesEveryCornerAndLeavesItAgain) {
    view.resize(view.width() + 5, view.height() + 7); // strips beyond the cells
    view.setNativeBackgroundColor({.red = 0.2, .green = 0.2, .blue = 0.2});
    view.feed("\033[?25l");
    const QImage before = picture();
    const auto corners = [](const QImage& image) {
        const int right = image.width() - 1, bottom = image.height() - 1;
        std::set<QRgb> colors;
        for (const QPoint at : {QPoint(0, 0), QPoint(right, 0), QPoint(0, bottom), QPoint(right, bottom)})
            colors.insert(image.pixel(at));
        return colors;
    };
    EXPECT_EQ(corners(before), std::set{qRgb(51, 51, 51)});
    view.feed("\033]11;#336699\a");
    EXPECT_EQ(corners(picture()), std::set{qRgb(0x33, 0x66, 0x99)});
    view.feed("\033]10;#112233\a\033[?5h");
    EXPECT_EQ(corners(picture()), std::set{qRgb(0x11, 0x22, 0x33)}) << "reverse video";
    view.feed("\033[?5l\033]110\a\033]111\a");
    EXPECT_EQ(picture(), before);
}

TEST_F(Looks, aSettingIsSeenAtOnce) {
    using Settings = AppearanceSettings;
    struct Case {
        const char* name;
        std::function<void(Settings&)> change;
    };
    const Case cases[] = {
        {"useBrightColors", [](Settings& settings) { settings.useBrightColors = false; }},
        {"collapseBrightColorsToBase",
         [](Settings& settings) { settings.collapseBrightColorsToBase = false; }},
        {"minimumContrastRatio", [](Settings& settings) { settings.minimumContrastRatio = 21; }},
        {"customBlockGlyphs", [](Settings& settings) { settings.customBlockGlyphs = false; }},
        {"bidiHostPolicy",
         [](Settings& settings) { settings.bidiHostPolicy = BidiHostPolicy::legacyLeftToRight; }},
        {"selectedTextBackgroundColor",
         [](Settings& settings) { settings.selectedTextBackgroundColor = {.red = 1}; }},
        {"selectedTextForegroundColor",
         [](Settings& settings) { settings.selectedTextForegroundColor = {.red = 0.5}; }},
    };
    view.feed(
        "\033[?25l\033[1;31mbold\033[m \033[94mbright\033[m \u2554\u2550\u2592 \u05d0\u05d1\r\nselected");
    view.operations().setSelectionRange({.col = 0, .row = 1}, {.col = 8, .row = 1});
    Settings settings;
    for (const Case& each : cases) {
        const QImage before = picture();
        each.change(settings);
        view.setAppearanceSettings(settings);
        EXPECT_TRUE(runUntil([&] { return view.grab().toImage() != before; })) << each.name;
    }
}

/// Counts how often a widget is painted.
struct PaintCount : QObject {
    int count = 0;
    explicit PaintCount(QWidget& widget) { widget.installEventFilter(this); }
    bool eventFilter(QObject*, QEvent* event) override {
        count += event->type() == QEvent::Paint;
        return false;
    }
};

TEST_F(Looks, nothingMovesWhenNothingIsLeftToMove) {
    view.feed("\033[?25l\033[5mblinks\033[m\033]9;4;1;40\a\a");
    view.setBellStyle(BellStyle::visual);
    for (int line = 0; line < 100; ++line) view.feed("\r\nline");
    picture();
    view.scrollTo(50);
    picture();
    now += 1h;
    view.feed("\033]9;4;0\a");
    picture();
    view.parts().scroller.timePassed();
    view.parts().bell.timePassed();
    picture();
    QCoreApplication::processEvents();

    PaintCount paints(view);
    const auto isRunning = [](const QTimer* timer) { return timer->isActive(); };
    EXPECT_TRUE(std::ranges::none_of(view.findChildren<QTimer*>(), isRunning));
    for (int turn = 0; turn < 100; ++turn) QCoreApplication::processEvents();
    EXPECT_EQ(paints.count, 0);
}

} // namespace
} // namespace cobaltine
