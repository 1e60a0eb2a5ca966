#include "app/shell/NoticeBar.h"

#include "app/shell/Button.h"

#include <QHBoxLayout>
#include <QPainter>

namespace tidewell {

namespace {

constexpr int barHeight = 40;

} // namespace

NoticeBar::NoticeBar(VaultStore& store, UIState& ui)
    : store_(store), ui_(ui), text_(new Label({}, TextSize::body, &ThemeColors::text1)) {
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
    const auto& error = store_.lastError();
    text_->setText(QString::fromStdString(error.value_or(ui_.notice())));
    text_->setColor(error ? &ThemeColors::danger : &ThemeColors::text1);
    setVisible(!text_->text().isEmpty());
    QWidget::update();
}

void NoticeBar::paintEvent(QPaintEvent*) {
    const ThemeColors& colors = AppTheme::colors();
    QPainter painter(this);
    const int top = size::ringRoom;
    painter.fillRect(0, top, width(), barHeight, colors.panel);
    painter.fillRect(0, top + barHeight - 1, width(), 1, colors.line);
    const bool isError = store_.lastError().has_value();
    paintIcon(painter, isError ? Icon::caution : Icon::check, {24, top + 10.0, 20, 20},
              isError ? colors.danger : colors.success);
}

} // namespace tidewell
