#include "platform/qt/WidgetRole.h"

#include <QAccessibleWidget>
#include <QWidget>

namespace platform {

namespace {

constexpr const char* roleProperty = "accessibleRole";

QAccessibleInterface* makeInterface(const QString&, QObject* object) {
    const QVariant role = object->property(roleProperty);
    if (!role.isValid()) return nullptr;
    return new QAccessibleWidget(static_cast<QWidget*>(object), QAccessible::Role(role.toInt()));
}

} // namespace

void setRole(QWidget& widget, QAccessible::Role role) {
    QAccessible::installFactory(makeInterface); // once
    widget.setProperty(roleProperty, role);
}

void announce(QWidget& notification) {
    if (!notification.isVisible()) return notification.show(); // Qt tells of that
    QAccessibleEvent event(&notification, QAccessible::ObjectShow);
    QAccessible::updateAccessibility(&event);
}

Voice::Voice(QWidget& place) : notification_(new QWidget(&place)) {
    setRole(*notification_, QAccessible::Notification);
    notification_->resize(0, 0);
    notification_->hide();
}

void Voice::say(const QString& text) {
    notification_->setAccessibleName(text);
    text.isEmpty() ? notification_->hide() : announce(*notification_);
}

} // namespace platform
