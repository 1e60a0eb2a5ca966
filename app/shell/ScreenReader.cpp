#include "app/shell/ScreenReader.h"

#include "app/shell/AccessibleLine.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QPointer>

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

/// Who has the keyboard and knows it: fields tell of their cursor while they are getting it.
QPointer<QWidget> keyboardOwner;

bool isOfKeyboard(const QAccessibleEvent& event) {
    switch (event.type()) {
    case QAccessible::TextCaretMoved:
    case QAccessible::TextSelectionChanged: return true;
    case QAccessible::Focus: return event.child() < 0;
    default: return false;
    }
}

/// Readers keep what they heard of something hidden, and Qt never corrects it: they would not read it again
/// once it shows. So what shows is new to them.
void beginAnew(QObject* shown) {
    QAccessible::deleteAccessibleInterface(
        QAccessible::uniqueId(QAccessible::queryAccessibleInterface(shown)));
}

/// Another window is active than before.
bool isActivity(const QAccessibleEvent& event) {
    return event.type() == QAccessible::StateChanged &&
           static_cast<const QAccessibleStateChangeEvent&>(event).changedStates().active;
}

/// As if the keyboard were at the entry in the list, which is what readers read out.
void tellChosen(const QComboBox& choice) {
    markChosen(choice);
    if (!choice.hasFocus()) return;
    QAccessibleEvent chosen(choice.view(), QAccessible::Focus);
    chosen.setChild(choice.currentIndex());
    passOn(chosen);
}

/// When a list or a menu closes, Qt tells of the window after the place in it. Readers would stay at the
/// window.
void leadBackFrom(const QAccessibleEvent& event) {
    QWidget* owner = QApplication::focusWidget();
    if (!owner) return;
    const bool isShown = event.type() == QAccessible::ObjectShow && event.object() == owner;
    const bool isBack =
        isActivity(event) && owner->window()->windowHandle() == QGuiApplication::focusWindow();
    if (!isShown && !isBack) return;
    QAccessibleEvent place(owner, QAccessible::Focus);
    passOn(place);
}

void filter(QAccessibleEvent* event) {
    const auto* widget = qobject_cast<QWidget*>(event->object());
    if (widget && !widget->isVisible() && event->type() == QAccessible::StateChanged) return;
    if (widget && event->type() == QAccessible::ObjectShow) beginAnew(event->object());
    // While a list or a menu is open, Qt says again that the window below it is active. Readers would leave
    // the list for that window.
    if (isActivity(*event) && QApplication::activePopupWidget()) return;
    const bool hasKeyboard = widget && widget->hasFocus() && QApplication::focusWidget() == keyboardOwner;
    if (widget && isOfKeyboard(*event) && !hasKeyboard) return;
    const auto* choice = qobject_cast<const QComboBox*>(widget);
    if (choice && event->type() == QAccessible::ValueChanged) return tellChosen(*choice);
    const auto* line = qobject_cast<const QLineEdit*>(widget);
    const bool isSecret = line && line->echoMode() != QLineEdit::Normal;
    isSecret ? passOnCovered(*event) : passOn(*event);
    leadBackFrom(*event);
}

} // namespace

FieldEvents::FieldEvents()
    : follower_(QObject::connect(qApp, &QApplication::focusChanged,
                                 [](QWidget*, QWidget* owner) { keyboardOwner = owner; })) {
    QAccessible::installFactory(makeAccessibleLine);
    handlerBefore = QAccessible::installUpdateHandler(filter);
}

FieldEvents::~FieldEvents() {
    QObject::disconnect(follower_);
    QAccessible::installUpdateHandler(handlerBefore);
    QAccessible::removeFactory(makeAccessibleLine);
}

} // namespace tidewell
