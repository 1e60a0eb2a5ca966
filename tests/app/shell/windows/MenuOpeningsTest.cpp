#include "app/shell/MenuOpenings.h"

#include <QMenu>
#include <QPushButton>
#include <QTest>
#include <gtest/gtest.h>

using namespace tidewell;

TEST(MenuOpenings, takeThePointerOffWhatLiesBelow) {
    const MenuOpenings menuOpenings;
    QWidget window;
    QPushButton button(&window);
    button.setGeometry(0, 0, 100, 100);
    window.show();
    QTest::mouseMove(window.windowHandle(), QPoint(50, 50));
    ASSERT_TRUE(button.underMouse());

    QMenu menu(&window);
    menu.addAction("command");
    menu.popup(window.mapToGlobal(QPoint(50, 50)));
    EXPECT_FALSE(button.underMouse());
    menu.close();
    QTest::mouseMove(window.windowHandle(), QPoint(60, 50));
    EXPECT_TRUE(button.underMouse());
}
