#include "app/shell/CommandKeys.h"

#include "platform/qt/KeyRepeat.h"
#include "tests/app/shell/windows/TestWindow.h"

#include <QDialog>
#include <QKeyEvent>
#include <QMenuBar>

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

TEST(CommandKeys, openTheMenusUnlessAProgramNeedsTheKey) {
    const CommandKeys commandKeys;
    const HostEntry host{.label = "web-01", .hostname = "127.0.0.1", .port = 1, .auth = AuthMethod::agent};
    const auto opens = [&](UIState::Page page, Qt::KeyboardModifiers modifiers) {
        OpenVault machine({.hosts = {host}});
        TestWindow test(machine);
        test.sessions.open(host);
        test.ui.setPage(page);
        waitUntil([&] { return test.window.isActiveWindow(); });
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_F10, modifiers);
        const bool isOpen = test.window.menuBar()->activeAction();
        if (QWidget* menu = QApplication::activePopupWidget()) menu->close();
        return isOpen;
    };
    EXPECT_TRUE(opens(UIState::Page::servers, {}));
    EXPECT_FALSE(opens(UIState::Page::terminal, {}));
    EXPECT_TRUE(opens(UIState::Page::terminal, Qt::ControlModifier));
}

TEST(CommandKeys, closeOneTabHoweverLongTheyAreHeld) {
    const platform::KeyRepeat keyRepeat;
    const HostEntry host{.label = "web-01", .hostname = "127.0.0.1", .port = 1, .auth = AuthMethod::agent};
    OpenVault machine({.hosts = {host}});
    TestWindow test(machine);
    for (int i = 0; i < 4; ++i) test.sessions.open(host);
    test.ui.setPage(UIState::Page::terminal);
    waitUntil([&] { return test.window.isActiveWindow(); });
    const auto tell = [&](bool isPress, bool isRepeat = false) { // without the presses of Ctrl and Shift
        QTest::simulateEvent(test.window.windowHandle(), isPress, Qt::Key_W,
                             Qt::ControlModifier | Qt::ShiftModifier, {}, isRepeat);
    };
    for (const std::size_t left : {3, 2}) {
        for (int i = 0; i < 3; ++i) {
            tell(true);
            tell(false, true); // as on Wayland
        }
        EXPECT_EQ(test.sessions.sessions().size(), left);
        tell(false);
    }
}

} // namespace
} // namespace tidewell
