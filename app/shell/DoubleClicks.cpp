#include "app/shell/DoubleClicks.h"

#include "platform/qt/KeyRepeat.h"

#include <QApplication>
#include <QStyleHints>
#include <algorithm>

namespace tidewell {

DoubleClicks::DoubleClicks() {
    qApp->installEventFilter(this);
    connect(qApp, &QApplication::focusChanged, this, [this] { movedAt_ = platform::Clock::now(); });
}

/// The window is the place to stop it: on the way to a widget it would already move the keyboard.
bool DoubleClicks::eventFilter(QObject* receiver, QEvent* event) {
    if (!receiver->isWindowType()) return false;
    if (event->type() == QEvent::KeyPress) return isStray(*static_cast<QKeyEvent*>(event));
    if (event->type() == QEvent::MouseButtonRelease) last_.isOver = true;
    const bool isPress =
        event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    if (!isPress) return false;
    wasReturn_ = false;
    const auto& press = *static_cast<QMouseEvent*>(event);
    if (last_.isOver || press.timestamp() != last_.time) note(press);
    if (!last_.isSecond && event->type() != QEvent::MouseButtonDblClick) return false;
    const QPoint place = press.globalPosition().toPoint();
    const QWidget* menu = QApplication::activePopupWidget();
    const bool wouldCloseMenu = menu && !menu->geometry().contains(place); // which the first click has opened
    return QApplication::widgetAt(place) != clicked_ || wouldCloseMenu;
}

/// Measures as Qt does. Newer versions of it tell a menu on Wayland of a second press as of any other.
void DoubleClicks::note(const QMouseEvent& press) {
    const QStyleHints& hints = *QGuiApplication::styleHints();
    const QPoint place = press.globalPosition().toPoint();
    const QPoint way = place - last_.place;
    const bool isSecond =
        !last_.isSecond && press.button() == last_.button &&
        press.timestamp() - last_.time < static_cast<quint64>(hints.mouseDoubleClickInterval()) &&
        std::max(std::abs(way.x()), std::abs(way.y())) <= hints.mouseDoubleClickDistance();
    if (!isSecond) clicked_ = QApplication::widgetAt(place);
    last_ = {press.button(), place, press.timestamp(), isSecond};
}

bool DoubleClicks::isStray(const QKeyEvent& press) {
    const bool isReturn = press.key() == Qt::Key_Return || press.key() == Qt::Key_Enter;
    QWidget* owner = QApplication::activePopupWidget() ? nullptr : QApplication::focusWidget();
    const bool hasMoved = wasReturn_ && owner != answered_;
    const bool isSoon =
        platform::Clock::now() - movedAt_ < platform::Duration(std::chrono::milliseconds(500));
    if (isReturn && hasMoved && (platform::KeyRepeat::isOn() || isSoon)) return true;
    wasReturn_ = isReturn;
    answered_ = owner;
    return false;
}

} // namespace tidewell
