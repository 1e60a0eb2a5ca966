#pragma once

#include "app/sessions/AgentManager.h"
#include "app/shell/ActivityWatch.h"
#include "app/shell/MainWindow.h"
#include "tests/app/tools/OpenVault.h"

#include <QAbstractButton>
#include <QTest>

namespace tidewell {

/// A machine without a vault.
struct NoVault : TestMachine {
    VaultStore store = freshStore();
};

/// The window of a machine of its own. Things in it are found by their names, as people and screen readers
/// find them.
class TestWindow {
  public:
    template <typename Machine>
    explicit TestWindow(Machine& machine)
        : agent(*machine.surroundings),
          sessions(machine.store, agent, machine.mainQueue),
          pings(*machine.surroundings, machine.store, machine.mainQueue),
          updates(*machine.surroundings, machine.store, agent, machine.mainQueue),
          window(
              {machine.store, sessions, ui, pings, updates, KeyTools(machine.surroundings->askpassProgram)}) {
        window.show();
        window.activateWindow();
        QCoreApplication::processEvents();
    }

    /// The one that can be seen. Null when there is none.
    template <typename Widget = QWidget>
    Widget* find(const QString& name) const {
        for (Widget* widget : window.findChildren<Widget*>())
            if (widget->accessibleName() == name && widget->isVisible()) return widget;
        return nullptr;
    }
    void press(const QString& name) const {
        auto* button = find<QAbstractButton>(name);
        ASSERT_TRUE(button) << name.toStdString();
        button->click();
        QCoreApplication::processEvents();
    }
    /// In place of what is there.
    void type(const QString& field, const QString& text) const {
        QWidget* input = find(field);
        ASSERT_TRUE(input) << field.toStdString();
        input->setFocus();
        QTest::keyClick(input, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClicks(input, text);
    }
    static void pressKey(Qt::Key key) {
        QTest::keyClick(QApplication::focusWidget(), key);
        QCoreApplication::processEvents();
    }

    /// Until it is heard: questions take no keys before they have been seen.
    template <typename Condition>
    static void pressKeyUntil(Qt::Key key, Condition condition) {
        waitUntil([&] {
            if (!condition()) pressKey(key);
            return condition();
        });
    }

    AgentManager agent;
    TerminalSessions sessions;
    PingMonitor pings;
    UpdateChecker updates;
    UIState ui;
    MainWindow window;
};

} // namespace tidewell
