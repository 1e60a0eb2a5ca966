#include "app/shell/ScreenReader.h"

#include <QLineEdit>

namespace tidewell {

namespace {

QAccessible::UpdateHandler handlerBefore = nullptr;

void filter(QAccessibleEvent* event);

void passOn(QAccessibleEvent& event) {
    if (handlerBefore) return handlerBefore(&event);
    QAccessible::installUpdateHandler(nullptr); // Qt's own way can only be reached without one
    QAccessible::updateAccessibility(&event);
    QAccessible::installUpdateHandler(filter);
}

void passOnCovered(QAccessibleEvent& event) {
    const auto cover = [](const QString& text) { return QString(text.size(), QChar(u'•')); };
    switch (event.type()) {
    case QAccessible::TextInserted: {
        const auto& typed = static_cast<QAccessibleTextInsertEvent&>(event);
        QAccessibleTextInsertEvent covered(event.object(), typed.changePosition(),
                                           cover(typed.textInserted()));
        return passOn(covered);
    }
    case QAccessible::TextRemoved: {
        const auto& gone = static_cast<QAccessibleTextRemoveEvent&>(event);
        QAccessibleTextRemoveEvent covered(event.object(), gone.changePosition(), cover(gone.textRemoved()));
        return passOn(covered);
    }
    case QAccessible::TextUpdated: {
        const auto& change = static_cast<QAccessibleTextUpdateEvent&>(event);
        QAccessibleTextUpdateEvent covered(event.object(), change.changePosition(),
                                           cover(change.textRemoved()), cover(change.textInserted()));
        return passOn(covered);
    }
    default: return passOn(event);
    }
}

void filter(QAccessibleEvent* event) {
    const auto* widget = qobject_cast<QWidget*>(event->object());
    const bool tellsOfKeyboard = event->type() == QAccessible::TextCaretMoved ||
                                 (event->type() == QAccessible::Focus && event->child() < 0);
    if (tellsOfKeyboard && widget && !widget->hasFocus()) return;
    const auto* line = qobject_cast<const QLineEdit*>(widget);
    const bool isSecret = line && line->echoMode() != QLineEdit::Normal;
    isSecret ? passOnCovered(*event) : passOn(*event);
}

} // namespace

FieldEvents::FieldEvents() {
    handlerBefore = QAccessible::installUpdateHandler(filter);
}

FieldEvents::~FieldEvents() {
    QAccessible::installUpdateHandler(handlerBefore);
}

} // namespace tidewell
