#include "engine/frames/TerminalSnapshot.h"
#include "engine/view/PointerSettings.h"
#include "engine/view/TerminalViewParts.h"
#include "tests/engine/view/PlainOwner.h"

#include <QContextMenuEvent>
#include <QCoreApplication>
#include <gtest/gtest.h>
#include <thread>

namespace cobaltine {
namespace {

/// A view that fills its window, with a hand on the mouse.
struct Desk : PlainOwner {
    TerminalView view;
    std::uint64_t time = 0;

    Desk() {
        view.setTerminalDelegate(this);
        view.resize(400, 200);
        view.feed("one two\r\nthree");
    }
    ~Desk() override { view.setTerminalDelegate(nullptr); }

    /// True when the view took it.
    bool act(QEvent::Type type, Qt::MouseButton button, QPointF cell, Qt::KeyboardModifiers modifiers = {}) {
        const platform::Size size = view.parts().size.geometry().cell;
        const QPointF at((cell.x() + 0.5) * size.width, (cell.y() + 0.5) * size.height);
        const bool isHeld = type != QEvent::MouseButtonRelease;
        QMouseEvent event(type, at, at, view.mapToGlobal(at),
                          type == QEvent::MouseMove ? Qt::NoButton : button, isHeld ? button : Qt::NoButton,
                          modifiers);
        event.setTimestamp(time);
        QCoreApplication::sendEvent(&view, &event);
        return event.isAccepted();
    }
    bool press(Qt::MouseButton button, QPointF cell) { return act(QEvent::MouseButtonPress, button, cell); }
    bool release(Qt::MouseButton button, QPointF cell) {
        return act(QEvent::MouseButtonRelease, button, cell);
    }
};

TEST(ViewPointer, countsClicksByTheirOwnTimes) {
    Desk desk;
    const auto click = [&](std::uint64_t time, QEvent::Type type) {
        desk.time = time;
        desk.act(type, Qt::LeftButton, {1, 0});
        desk.release(Qt::LeftButton, {1, 0});
        return desk.view.selectedText().value_or("-");
    };
    EXPECT_EQ(click(1000, QEvent::MouseButtonPress), "-");
    EXPECT_EQ(click(1200, QEvent::MouseButtonDblClick), "one");
    EXPECT_EQ(click(1400, QEvent::MouseButtonPress), "one two");
    EXPECT_EQ(click(9000, QEvent::MouseButtonPress), "-");
}

/// What others typed for the user still waits on the main queue, and so do the terminal's own answers.
TEST(ViewPointer, reportsInTheOrderInWhichTheUserActs) {
    Desk desk;
    desk.view.feed("\033[?1000h\033[?1006h\033[c");
    std::thread([&] { desk.view.send("typed"); }).join();
    desk.press(Qt::LeftButton, {2, 1});
    desk.view.send("behind");
    const std::string sent = desk.sent;
    EXPECT_LT(sent.find("typed"), sent.find("\033[<0;3;2M"));
    EXPECT_LT(sent.find("\033[<0;3;2M"), sent.find("behind"));
    EXPECT_NE(sent.find("behind"), std::string::npos);
    QCoreApplication::processEvents();
    EXPECT_EQ(desk.sent, sent) << "something came twice";
}

TEST(ViewPointer, leavesTheMenuToTheWindowUnlessTheProgramHasTheButton) {
    Desk desk;
    const auto asksForMenu = [&] {
        const bool isLeft = !desk.press(Qt::RightButton, {0, 0});
        QContextMenuEvent menu(QContextMenuEvent::Mouse, {}, {});
        menu.ignore();
        QCoreApplication::sendEvent(&desk.view, &menu);
        desk.release(Qt::RightButton, {0, 0});
        return std::pair(isLeft, !menu.isAccepted());
    };
    EXPECT_EQ(asksForMenu(), std::pair(true, true));
    desk.view.feed("\033[?1000h\033[?1006h");
    EXPECT_EQ(asksForMenu(), std::pair(false, false));
}

TEST(ViewPointer, showsWhatAPressWouldDo) {
    Desk desk;
    const auto shapeWith = [&](Qt::KeyboardModifiers modifiers) {
        desk.act(QEvent::MouseMove, Qt::NoButton, {1, 1}, modifiers);
        return desk.view.cursor().shape();
    };
    EXPECT_EQ(shapeWith({}), Qt::IBeamCursor);
    EXPECT_EQ(shapeWith(Qt::AltModifier), Qt::CrossCursor);
    desk.view.feed("\033[?1000h");
    QCoreApplication::processEvents();
    EXPECT_EQ(shapeWith({}), Qt::ArrowCursor);
    EXPECT_EQ(shapeWith(Qt::ShiftModifier), Qt::IBeamCursor);
    PointerSettings settings = desk.view.pointerSettings();
    settings.allowMouseReporting = false;
    settings.scrollSensitivity = 0;
    desk.view.setPointerSettings(settings);
    EXPECT_EQ(shapeWith({}), Qt::IBeamCursor);
    EXPECT_EQ(desk.view.pointerSettings().scrollSensitivity, 0.05);
}

TEST(ViewPointer, hitsTheLetterThatIsSeen) {
    Desk desk;
    desk.view.feed("\033[?1000h\033[?1006h");
    const std::int64_t lastColumn = desk.view.terminalDimensions().cols - 1;
    const auto pressAt = [&](const char* text, std::int64_t column) {
        desk.view.feed(std::string("\033[H\033[2J") + text);
        desk.view.renderOwner().updateSnapshot({});
        desk.sent.clear();
        desk.press(Qt::LeftButton, QPointF(static_cast<double>(column), 0));
        return std::exchange(desk.sent, {});
    };
    EXPECT_EQ(pressAt("אבג", lastColumn), "\033[<0;1;1M") << "from right to left";
    EXPECT_EQ(pressAt("\033#6wide", 7), "\033[<0;4;1M") << "on a line of double width";
}

} // namespace
} // namespace cobaltine
