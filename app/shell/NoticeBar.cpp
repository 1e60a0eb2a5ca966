#include "app/shell/NoticeBar.h"

#include "app/shell/Button.h"

#include <QHBoxLayout>
#include <QPainter>

namespace tidewell {

NoticeBar::NoticeBar(VaultStore& store, UIState& ui)
    : store_(store), ui_(ui), text_(new Label({}, TextSize::body, &ThemeColors::text1)) {
    setFixedHeight(40);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(54, 0, 18, 0);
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
    painter.fillRect(rect(), colors.panel);
    painter.fillRect(0, height() - 1, width(), 1, colors.line);
    const bool isError = store_.lastError().has_value();
    paintIcon(painter, isError ? Icon::caution : Icon::check, {24, 10, 20, 20},
              isError ? colors.danger : colors.success);
}

} // namespace tidewell
