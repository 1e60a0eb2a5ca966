#include "app/shell/CommandKeys.h"

#include "engine/view/TerminalView.h"
#include "platform/qt/KeyReader.h"

#include <QAction>
#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <algorithm>

namespace tidewell {

namespace {

/// Where the user could choose the command by hand.
bool isWithinReach(const QAction& action) {
    return std::ranges::any_of(action.associatedObjects(), [](QObject* place) {
        if (const auto* menu = qobject_cast<QMenu*>(place)) return menu->isEnabled();
        const auto* widget = qobject_cast<QWidget*>(place);
        return widget && widget->isVisible() && widget->isEnabled();
    });
}

/// Among these and in their menus.
QAction* commandAmong(const QList<QAction*>& actions, const QKeySequence& keys) {
    for (QAction* action : actions) {
        if (action->shortcuts().contains(keys) && isWithinReach(*action)) return action;
        if (!action->menu()) continue;
        if (QAction* inside = commandAmong(action->menu()->actions(), keys)) return inside;
    }
    return nullptr;
}

/// Commands stand in the menus or belong to the window itself, which may have thousands of children.
QAction* commandOf(const QWidget& window, const QKeySequence& keys) {
    if (QAction* own = commandAmong(window.actions(), keys)) return own;
    const auto* menus = window.findChild<QMenuBar*>({}, Qt::FindDirectChildrenOnly);
    return menus ? commandAmong(menus->actions(), keys) : nullptr;
}

} // namespace

CommandKeys::CommandKeys() {
    qApp->installEventFilter(this);
}

/// A press comes here only when Qt has found no command for it, or a terminal wanted it.
bool CommandKeys::eventFilter(QObject* receiver, QEvent* event) {
    if (event->type() != QEvent::KeyPress || !receiver->isWidgetType()) return false;
    const auto& press = *static_cast<QKeyEvent*>(event);
    const QWidget* window = QApplication::activeWindow();
    if (!press.modifiers().testFlag(Qt::ControlModifier) || !window || QApplication::activePopupWidget())
        return false;
    const auto byPlace = platform::chordByPlace(press);
    QAction* command = commandOf(*window, QKeySequence(byPlace.value_or(press.keyCombination())));
    if (command && command->isEnabled()) {
        command->trigger();
        return true;
    }
    // What can't be done now must not reach the terminal's program as another key.
    return command && dynamic_cast<cobaltine::TerminalView*>(receiver);
}

} // namespace tidewell
