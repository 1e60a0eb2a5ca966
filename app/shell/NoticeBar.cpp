#include "app/shell/NoticeBar.h"

#include "app/shell/Button.h"
#include "app/shell/ScreenReader.h"
#include "app/shell/Tile.h"

#include <QHBoxLayout>
#include <QPainter>

namespace tidewell {

namespace {

constexpr int barHeight = 40;

} // namespace

NoticeBar::NoticeBar(VaultStore& store, UIState& ui)
    : store_(store), ui_(ui), text_(new Label({}, TextSize::body, &ThemeColors::text1)) {
    setRole(*this, QAccessible::Notification);
    setFixedHeight(size::ringRoom + barHeight + 8);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(54, size::ringRoom, 18, 8);
    row->addWidget(text_, 1);
    auto* close = new Button(Icon::close, tr("Закрыть"));
    row->addWidget(close);
    connect(close, &Button::clicked, this, [this] {
        if (store_.lastError())
            store_.dismissError();
        else
            ui_.setNotice({});
    });
    const auto refresh = [this] { update(); };
    subscriptions_ = {store.changed.subscribe(refresh), ui.changed.subscribe(refresh)};
    update();
}

void NoticeBar::update() {
    const QString text = QString::fromStdString(store_.lastError().value_or(ui_.notice().text));
    const bool isNew = text != text_->text();
    text_->setText(text);
    text_->setColor(isFailure() ? &ThemeColors::danger : &ThemeColors::text1);
    setAccessibleName(text);
    if (text.isEmpty())
        hide();
    else if (isNew)
        announce(*this);
    QWidget::update();
}

bool NoticeBar::isFailure() const {
    return store_.lastError() || ui_.notice().isFailure;
}

void NoticeBar::paintEvent(QPaintEvent*) {
    const ThemeColors& colors = AppTheme::colors();
    QPainter painter(this);
    const int top = size::ringRoom;
    painter.fillRect(0, top, width(), barHeight, colors.panel);
    paintLine(painter, {0, top + barHeight - 1, width(), 1});
    paintIcon(painter, isFailure() ? Icon::caution : Icon::check, {24, top + 10.0, 20, 20},
              isFailure() ? colors.danger : colors.success);
}

} // namespace tidewell
