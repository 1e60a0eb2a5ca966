/*
 * Shows one message at a time, taken from notice(): an error of the store first, otherwise the
 * notice of the window's state, if there is one. Both sources call update() when they change, and
 * it brings text, colour and accessible name in line. Painting asks notice() again for the icon.
 */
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

NoticeBar::NoticeBar(VaultStore& store, UIState* ui)
    : store_(store), ui_(ui), text_(new Label({}, TextSize::body, &ThemeColors::text1)) {
    setRole(*this, QAccessible::Notification);
    // With a window state the height is ringRoom + 40 + 8, without one just 40.
    const int above = ui ? size::ringRoom : 0, below = ui ? 8 : 0; // a terminal begins at once
    setContentsMargins(0, above, 0, below);
    setFixedHeight(above + barHeight + below);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(54, 0, 18, 0);
    row->addWidget(text_, 1);
    auto* close = new Button(Icon::close, tr("Закрыть"));
    row->addWidget(close);
    connect(close, &Button::clicked, this, [this] {
        // The order is the same as in notice(), so a click acts on the message that is displayed,
        // not on one waiting behind it.
        if (store_.lastError())
            store_.dismissError();
        else if (ui_)
            ui_->setNotice({});
    });
    const auto refresh = [this] { update(); };
    subscriptions_.push_back(store.changed.subscribe(refresh));
    if (ui) subscriptions_.push_back(ui->changed.subscribe(refresh));
    update();
}

void NoticeBar::update() {
    const QString text = QString::fromStdString(notice().text);
    // Compared before setText() overwrites the old text. Otherwise nothing would count as new, and
    // without the comparison each unrelated change would be announced again.
    const bool isNew = text != text_->text();
    text_->setText(text);
    text_->setColor(notice().isFailure ? &ThemeColors::danger : &ThemeColors::text1);
    setAccessibleName(text);
    if (text.isEmpty())
        hide();
    else if (isNew)
        announce(*this);
    // The class's own update() hides the one that asks for a repaint, hence the qualified call.
    QWidget::update();
}

UIState::Notice NoticeBar::notice() const {
    if (const auto& error = store_.lastError()) return {.text = *error, .isFailure = true};
    return ui_ ? ui_->notice() : UIState::Notice();
}

void NoticeBar::paintEvent(QPaintEvent*) {
    const ThemeColors& colors = AppTheme::colors();
    const bool isFailure = notice().isFailure;
    QPainter painter(this);
    const QRect bar = contentsRect();
    painter.fillRect(bar, colors.panel);
    paintLine(painter, {0, bar.bottom(), width(), 1});
    paintIcon(painter, isFailure ? Icon::caution : Icon::check, {24, bar.top() + 10.0, 20, 20},
              isFailure ? colors.danger : colors.success);
}

} // namespace tidewell
