/*
 * Builds the top row of a page and stacks the page's parts below it. Buttons are appended to the
 * row after the title and the search button, so the order of calls is their order from left to
 * right.
 */
#include "app/shell/PageHeader.h"

#include "app/shell/Label.h"
#include "app/shell/NoticeBar.h"
#include "app/shell/ScrollArea.h"
#include "app/shell/Services.h"

#include <QHBoxLayout>
#include <QResizeEvent>
#include <QVBoxLayout>

namespace tidewell {

PageHeader::PageHeader(const QString& title, UIState& ui) : row_(new QHBoxLayout(this)) {
    setFixedHeight(size::header - size::ringRoom);
    row_->setContentsMargins(24, size::ringRoom, 24, 0);
    row_->setSpacing(8);
    row_->addWidget(new Label(title, TextSize::title, Weight::bold, &ThemeColors::text1), 1);
    auto* search = new Button(Icon::search, tr("Найти сервер"));
    // The state is captured by reference and must outlive the header.
    connect(search, &Button::clicked, this, [&ui] { ui.setQuickConnect(true); });
    row_->addWidget(search);
}

Button& PageHeader::addButton(Button::Kind kind, const QString& text, Icon icon) {
    auto* button = new Button(kind, text, icon);
    row_->addWidget(button);
    return *button;
}

Button& PageHeader::addYielding(const QString& text, Icon icon) {
    // Only the latest button added this way is remembered and made compact.
    yielding_ = &addButton(Button::Kind::plain, text, icon);
    return *yielding_;
}

void PageHeader::resizeEvent(QResizeEvent* event) {
    // At a width of 619 the button is compact, at 620 it has its text again.
    if (yielding_) yielding_->setCompact(event->size().width() < 620);
}

void layOutPage(QWidget& page, QWidget& header, const Services& services, QScrollArea& scroll,
                QWidget& content, QWidget& empty) {
    auto* column = new QVBoxLayout(&page);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(&header);
    column->addWidget(new NoticeBar(services.store, &services.ui));
    column->addWidget(&scroll, 1);
    // Shares the stretch with the scroll area; a hidden widget takes no room in the layout.
    column->addWidget(&empty, 1);
    makePlain(scroll, &content);
}

} // namespace tidewell
