#include "app/shell/CommandKeys.h"

#include "tests/app/shell/windows/TestWindow.h"

#include <QDialog>
#include <QKeyEvent>

namespace tidewell {
namespace {

TEST(CommandKeys, findCommandsOfTheMenusAlsoInADialog) {
    const CommandKeys commandKeys;
    for (const bool isInDialog : {false, true}) {
        OpenVault machine;
        TestWindow test(machine);
        QDialog dialog(&test.window);
        QWidget& window = isInDialog ? dialog : static_cast<QWidget&>(test.window);
        window.show();
        window.activateWindow();
        waitUntil([&] { return window.isActiveWindow(); });
        constexpr int de = 0x414; // Д, where others have L
        QKeyEvent press(QEvent::KeyPress, de, Qt::ControlModifier | Qt::ShiftModifier, 46, 0, 0);
        QApplication::sendEvent(&window, &press);
        EXPECT_EQ(machine.store.phase(), VaultStore::Phase::locked) << isInDialog;
    }
}

} // namespace
} // namespace tidewell
