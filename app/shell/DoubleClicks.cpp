#include "app/shell/DoubleClicks.h"

#include <QApplication>
#include <QMouseEvent>

namespace tidewell {

DoubleClicks::DoubleClicks() {
    qApp->installEventFilter(this);
}

bool DoubleClicks::eventFilter(QObject* receiver, QEvent* event) {
    const bool isSecond = event->type() == QEvent::MouseButtonDblClick;
    if (!isSecond && event->type() != QEvent::MouseButtonPress) return false;
    // A window hears of the second click as a press, too. Its widgets don't.
    if (!receiver->isWindowType()) {
        clicked_ = under_;
        return false;
    }
    const QPoint place = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
    under_ = QApplication::widgetAt(place);
    if (!isSecond) return false;
    // It is stopped here: on the way to a widget it would already move the keyboard.
    const QWidget* menu = QApplication::activePopupWidget();
    const bool wouldCloseMenu = menu && !menu->geometry().contains(place); // which the first click has opened
    return under_ != clicked_ || wouldCloseMenu;
}

} // namespace tidewell
