#include "app/shell/PageHeader.h"

#include "app/shell/Label.h"

#include <QHBoxLayout>
#include <QResizeEvent>

namespace tidewell {

PageHeader::PageHeader(const QString& title, UIState& ui) : row_(new QHBoxLayout(this)) {
    setFixedHeight(size::header - size::ringRoom);
    row_->setContentsMargins(24, size::ringRoom, 24, 0);
    row_->setSpacing(8);
    row_->addWidget(new Label(title, TextSize::title, Weight::bold, &ThemeColors::text1), 1);
    auto* search = new Button(Icon::search, tr("Найти сервер"));
    connect(search, &Button::clicked, this, [&ui] { ui.setQuickConnect(true); });
    row_->addWidget(search);
}

Button& PageHeader::addButton(Button::Kind kind, const QString& text, Icon icon) {
    auto* button = new Button(kind, text, icon);
    row_->addWidget(button);
    return *button;
}

Button& PageHeader::addYielding(const QString& text, Icon icon) {
    yielding_ = &addButton(Button::Kind::plain, text, icon);
    return *yielding_;
}

void PageHeader::resizeEvent(QResizeEvent* event) {
    if (yielding_) yielding_->setCompact(event->size().width() < 620);
}

} // namespace tidewell
