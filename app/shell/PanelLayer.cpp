#include "app/shell/PanelLayer.h"

#include "app/shell/AppTheme.h"

#include <QApplication>
#include <QEvent>
#include <QPainter>
#include <algorithm>

namespace tidewell {

namespace {

constexpr int margin = 8;

class Scrim final : public QWidget {
  public:
    using QWidget::QWidget;

  private:
    void paintEvent(QPaintEvent*) override { QPainter(this).fillRect(rect(), AppTheme::colors().scrim); }
};

} // namespace

PanelLayer::PanelLayer(QWidget& page, QWidget* parent) : QWidget(parent), page_(page) {
    parent->installEventFilter(this);
    hide();
}

void PanelLayer::open(std::unique_ptr<Sheet> owned, std::function<void()> afterwards) {
    Sheet* sheet = owned.release();
    const QPointer<QWidget> focus = window()->focusWidget();
    below().setEnabled(false);
    open_.push_back({new Scrim(this), sheet, focus, std::move(afterwards)});
    sheet->setParent(this);
    sheet->closed = [this, sheet] { remove(sheet); };
    sheet->grown = [this, sheet] {
        const int top = sheet->y();
        place();
        sheet->move(sheet->x(), std::min(top, std::max(sheet->y(), height() - sheet->height() - margin)));
    };
    place();
    show();
    raise();
    open_.back().scrim->show();
    sheet->show();
    if (QWidget* first = sheet->firstInput()) first->setFocus(Qt::OtherFocusReason);
    changed.notify();
}

void PanelLayer::remove(Sheet* sheet) {
    const auto place = std::ranges::find(open_, sheet, &Open::sheet);
    if (place == open_.end()) return;
    const Open closed = std::move(*place);
    open_.erase(place);
    below().setEnabled(true);
    // Before the sheet is hidden, or the focus would wander through the window, and a screen reader with it.
    if (closed.focusBefore) closed.focusBefore->setFocus(Qt::OtherFocusReason);
    for (QWidget* gone : {closed.scrim, static_cast<QWidget*>(sheet)}) {
        gone->hide();
        gone->deleteLater();
    }
    if (open_.empty()) hide();
    if (closed.afterwards) closed.afterwards();
    changed.notify();
}

void PanelLayer::closeAll() {
    while (!open_.empty()) remove(open_.back().sheet);
}

bool PanelLayer::hasEdits() const {
    return std::ranges::any_of(open_, [](const Open& open) { return open.sheet->hasEdits(); });
}

void PanelLayer::place() {
    setGeometry(parentWidget()->rect());
    for (const Open& open : open_) {
        open.scrim->setGeometry(rect());
        const int width = std::min(open.sheet->preferredWidth(), this->width() - 32);
        const std::optional<int> highest = open.sheet->preferredTop();
        const int room = this->height() - highest.value_or(margin) - margin;
        const int height = std::min(open.sheet->preferredHeight(width), room);
        const int top = highest.value_or((this->height() - height) * 2 / 5);
        open.sheet->setGeometry((this->width() - width) / 2, top, width, height);
    }
}

bool PanelLayer::eventFilter(QObject* watched, QEvent* event) {
    if (watched == parentWidget() && event->type() == QEvent::Resize) place();
    return QWidget::eventFilter(watched, event);
}

} // namespace tidewell
