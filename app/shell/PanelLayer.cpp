#include "app/shell/PanelLayer.h"

#include <QApplication>
#include <QEvent>
#include <QPainter>

namespace tidewell {

PanelLayer::PanelLayer(QWidget& page, QWidget* parent) : QWidget(parent), page_(page) {
    parent->installEventFilter(this);
    hide();
}

void PanelLayer::open(std::unique_ptr<Panel> owned) {
    Panel* panel = owned.release();
    const QPointer<QWidget> focus = window()->focusWidget();
    below().setEnabled(false);
    open_.push_back({panel, focus});
    panel->setParent(this);
    panel->closed = [this, panel] { remove(panel); };
    place();
    show();
    raise();
    panel->show();
    if (QWidget* first = panel->firstInput()) first->setFocus(Qt::OtherFocusReason);
}

void PanelLayer::remove(Panel* panel) {
    const auto place = std::ranges::find(open_, panel, &Open::panel);
    if (place == open_.end()) return;
    const QPointer<QWidget> focus = place->focusBefore;
    open_.erase(place);
    panel->hide();
    panel->deleteLater();
    below().setEnabled(true);
    if (open_.empty()) hide();
    if (focus) focus->setFocus(Qt::OtherFocusReason);
}

void PanelLayer::closeAll() {
    while (Panel* panel = top()) remove(panel);
}

void PanelLayer::place() {
    setGeometry(parentWidget()->rect());
    for (const Open& open : open_) {
        const int width = std::min(open.panel->preferredWidth(), this->width() - 32);
        const int height = std::min(open.panel->preferredHeight(width), this->height() - 16);
        const int top = open.panel->preferredTop().value_or((this->height() - height) * 2 / 5);
        open.panel->setGeometry((this->width() - width) / 2, top, width, height);
    }
}

void PanelLayer::paintEvent(QPaintEvent*) {
    QPainter(this).fillRect(rect(), AppTheme::colors().scrim);
}

bool PanelLayer::eventFilter(QObject* watched, QEvent* event) {
    if (watched == parentWidget() && event->type() == QEvent::Resize) place();
    return QWidget::eventFilter(watched, event);
}

} // namespace tidewell
