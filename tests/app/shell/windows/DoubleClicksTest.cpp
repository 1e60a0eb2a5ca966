#include "app/shell/DoubleClicks.h"

#include "platform/qt/KeyRepeat.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QMenu>
#include <QPushButton>
#include <QTest>
#include <gtest/gtest.h>

using namespace tidewell;

namespace {

/// Two buttons in one place, and the keyboard elsewhere.
struct CoveredButton {
    CoveredButton() {
        keyboard.setGeometry(0, 50, 50, 20);
        for (QPushButton* button : {&below, &above}) button->setGeometry(0, 0, 50, 50);
        above.setFocusPolicy(Qt::NoFocus);
        QObject::connect(&below, &QPushButton::clicked, [this] { ++clicksBelow; });
        QObject::connect(&above, &QPushButton::clicked, [this] { ++clicksAbove; });
        window.show();
        window.activateWindow();
        keyboard.setFocus();
        QCoreApplication::processEvents();
    }

    const DoubleClicks doubleClicks;
    QWidget window;
    QPushButton keyboard{&window}, below{&window}, above{&window};
    int clicksBelow = 0, clicksAbove = 0;
};

const QPoint place(20, 20);

} // namespace

TEST(DoubleClicks, pressNothingThatTheFirstClickUncovered) {
    CoveredButton test;
    QObject::connect(&test.above, &QPushButton::clicked, &test.above, &QWidget::hide);
    QTest::mouseDClick(test.window.windowHandle(), Qt::LeftButton, {}, place);
    EXPECT_EQ(test.clicksAbove, 1);
    EXPECT_EQ(test.clicksBelow, 0);
    EXPECT_TRUE(test.keyboard.hasFocus());
    QTest::mouseClick(test.window.windowHandle(), Qt::LeftButton, {}, place);
    EXPECT_EQ(test.clicksBelow, 1);
}

TEST(DoubleClicks, areTwoClicksForWhatStays) {
    CoveredButton test;
    QTest::mouseDClick(test.window.windowHandle(), Qt::LeftButton, {}, place);
    EXPECT_EQ(test.clicksAbove, 2);
}

TEST(DoubleClicks, pressReturnOnlyForWhatHadTheKeyboard) {
    const platform::KeyRepeat keyRepeat;
    CoveredButton test;
    for (QPushButton* button : {&test.keyboard, &test.below}) button->setAutoDefault(true);
    QObject::connect(&test.keyboard, &QPushButton::clicked, &test.below, qOverload<>(&QWidget::setFocus));
    QWindow* window = test.window.windowHandle();

    QElapsedTimer passed;
    passed.start();
    for (int i = 0; i < 2; ++i) QTest::keyClick(window, Qt::Key_Return);
    EXPECT_TRUE(test.below.hasFocus());
    const bool wasSoon = passed.elapsed() < 500; // a busy machine may need longer
    if (wasSoon) EXPECT_EQ(test.clicksBelow, 0) << "nobody can have meant it yet";
    const auto isHeard = [&] {
        QTest::keyClick(window, Qt::Key_Return);
        return test.clicksBelow > 0;
    };
    EXPECT_TRUE(QTest::qWaitFor(isHeard, 30'000));
    const int heard = test.clicksBelow;

    test.keyboard.setFocus();
    QTest::keyClick(window, Qt::Key_Shift);
    QTest::keyPress(window, Qt::Key_Return);
    QTest::qWait(600); // it can be seen by now
    QTest::keyPress(window, Qt::Key_Return);
    EXPECT_TRUE(test.below.hasFocus());
    EXPECT_EQ(test.clicksBelow, heard) << "the key is still held";
    QTest::keyRelease(window, Qt::Key_Return);
}

TEST(DoubleClicks, closeAMenuOrOpenOne) {
    CoveredButton test;
    QMenu menu;
    menu.addAction("command");
    const QPoint besideTheButton = test.window.mapToGlobal(QPoint(200, 200));
    menu.popup(besideTheButton);
    QTest::mouseDClick(test.window.windowHandle(), Qt::LeftButton, {}, place);
    EXPECT_FALSE(menu.isVisible());
    EXPECT_EQ(test.clicksAbove, 1) << "the second one is for what lay there all the time";

    QObject::connect(&test.above, &QPushButton::clicked, [&] { menu.popup(besideTheButton); });
    QTest::mouseDClick(test.window.windowHandle(), Qt::LeftButton, {}, place);
    EXPECT_TRUE(menu.isVisible());
}

/// On Wayland the menu's window hears of every press, and newer versions of Qt call none of them a second
/// one.
TEST(DoubleClicks, leaveAMenuOpenThatHearsOfTheSecondClickAsAPress) {
    struct {
        const char* press;
        Qt::MouseButton button;
        QPoint place;
        quint64 after;
        bool closesMenu;
    } const cases[] = {
        {"the second one", Qt::LeftButton, place, 100, false},
        {"one that has moved on", Qt::LeftButton, place + QPoint(20, 0), 100, true},
        {"one with the other button", Qt::RightButton, place, 100, true},
        {"one that comes later", Qt::LeftButton, place, 1000, true},
    };
    quint64 now = 1000;
    for (const auto& second : cases) {
        CoveredButton test;
        QMenu menu;
        menu.addAction("command");
        const auto press = [&](QWidget& hears, Qt::MouseButton button, QPoint at) {
            const QPoint onScreen = test.window.mapToGlobal(at);
            QMouseEvent event(QEvent::MouseButtonPress, hears.mapFromGlobal(onScreen), onScreen, button,
                              button, Qt::NoModifier);
            event.setTimestamp(now);
            QCoreApplication::sendEvent(hears.windowHandle(), &event);
        };
        press(test.window, Qt::LeftButton, place);
        menu.popup(test.window.mapToGlobal(QPoint(200, 200)));
        now += second.after;
        press(menu, second.button, second.place);
        EXPECT_EQ(menu.isVisible(), !second.closesMenu) << second.press;
        now += 10'000;
    }
}
