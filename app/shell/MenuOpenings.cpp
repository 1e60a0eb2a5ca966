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
    const bool isFirst = menu && menu->parentWidget() && !QApplication::activePopupWidget();
    if (isFirst) {
        QEvent leave(QEvent::Leave); // for the window, which knows where the pointer was
        QCoreApplication::sendEvent(menu->parentWidget()->window()->windowHandle(), &leave);
    }
    return false;
}

} // namespace tidewell
