#include "app/shell/DoubleClicks.h"

#include <QApplication>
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
