/*
 * An event filter on the whole application catches the Show of a menu that has a parent widget and
 * sends a Leave to the native window under it.
 */
#include "app/shell/MenuOpenings.h"

#include <QApplication>
#include <QEvent>
#include <QMenu>
#include <QWindow>

namespace tidewell {

MenuOpenings::MenuOpenings() {
    qApp->installEventFilter(this);
}

bool MenuOpenings::eventFilter(QObject* receiver, QEvent* event) {
    const auto* menu = event->type() == QEvent::Show ? qobject_cast<QMenu*>(receiver) : nullptr;
    // A submenu opens while another popup is active, so it is passed over.
    if (!menu || !menu->parentWidget() || QApplication::activePopupWidget()) return false;
    // The window knows where the pointer was.
    if (QWindow* const below = menu->parentWidget()->window()->windowHandle()) {
        QEvent leave(QEvent::Leave);
        QCoreApplication::sendEvent(below, &leave);
    }
    return false;
}

} // namespace tidewell
