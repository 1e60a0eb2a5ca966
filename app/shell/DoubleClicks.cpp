#include "app/shell/DoubleClicks.h"

#include <QApplication>
#include <QMouseEvent>
#include <QWindow>

namespace tidewell {

namespace {

QWidget* widgetUnder(const QMouseEvent& event, const QWindow& window) {
    QWidget* whole = QWidget::find(window.winId());
    QWidget* part = whole ? whole->childAt(event.position().toPoint()) : nullptr;
    return part ? part : whole;
}

} // namespace

DoubleClicks::DoubleClicks() {
    qApp->installEventFilter(this);
}

bool DoubleClicks::eventFilter(QObject* receiver, QEvent* event) {
    // What a widget leaves alone goes on to those around it, but no longer as something from outside.
    if (event->type() == QEvent::MouseButtonPress && event->spontaneous() && receiver->isWidgetType())
        pressed_ = static_cast<QWidget*>(receiver);
    // It is stopped at the window: on the way to a widget it would already move the keyboard.
    if (event->type() != QEvent::MouseButtonDblClick || !receiver->isWindowType()) return false;
    return widgetUnder(*static_cast<QMouseEvent*>(event), *static_cast<QWindow*>(receiver)) != pressed_;
}

} // namespace tidewell
