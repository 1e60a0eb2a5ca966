#include "app/sessions/PageControl.h"

#include "app/sessions/PageStyle.h"

#include <QEvent>
#include <QMenu>
#include <QPainter>

namespace tidewell {

PageControl::PageControl(Icon icon, const QString& name, const QString& help, QWidget* parent)
    : QAbstractButton(parent), icon_(icon) {
    setFocusPolicy(Qt::NoFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setAccessibleName(name);
    setToolTip(help);
}

void PageControl::setMenu(QMenu* menu) {
    menu_ = menu;
    menu->setParent(this, menu->windowFlags());
    connect(this, &QAbstractButton::pressed, this, [this] {
        menu_->exec(mapToGlobal(QPoint(0, height())));
        setDown(false);
    });
    updateGeometry();
}

QSize PageControl::sizeHint() const {
    return {menu_ ? 44 : 32, 28};
}

void PageControl::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (isEnabled() && (underMouse() || isDown())) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(255, 255, 255, isDown() ? 36 : 18));
        painter.drawRoundedRect(rect(), 7, 7);
    }
    QColor color = pageStyle::text;
    color.setAlphaF(isEnabled() ? 0.85F : 0.4F);
    paintIcon(painter, icon_, QRectF(menu_ ? 5 : 6, 4, 20, 20), color);
    if (menu_) paintIcon(painter, Icon::down, QRectF(25, 7, 14, 14), color);
}

bool PageControl::event(QEvent* event) {
    if (event->type() == QEvent::Enter || event->type() == QEvent::Leave) update();
    return QAbstractButton::event(event);
}

} // namespace tidewell
