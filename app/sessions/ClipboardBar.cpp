#include "app/sessions/ClipboardBar.h"

#include "app/shell/Button.h"
#include "app/shell/Label.h"
#include "app/shell/ScreenReader.h"
#include "app/shell/Tile.h"

#include <QHBoxLayout>
#include <QPainter>

namespace tidewell {

ClipboardBar::ClipboardBar(QWidget* parent)
    : QWidget(parent), question_(new Label({}, TextSize::body, &ThemeColors::text1)) {
    setRole(*this, QAccessible::Notification);
    setAccessibleDescription(QStringLiteral("Ctrl+Shift+Y — разрешить, Ctrl+Shift+N — запретить"));
    setFocusPolicy(Qt::NoFocus);
    setCursor(Qt::ArrowCursor);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(12, 4, 8, 5);
    row->setSpacing(8);
    question_->setWordWrap(true); // what is asked stands at its end
    row->addWidget(question_, 1, Qt::AlignVCenter);
    for (const bool isAllowed : {true, false}) {
        const QString text = isAllowed ? QStringLiteral("Разрешить") : QStringLiteral("Запретить");
        auto* button = new Button(Button::Kind::plain, text);
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QAbstractButton::clicked, this, [this, isAllowed] { answer(isAllowed); });
        row->addWidget(button);
    }
}

void ClipboardBar::setServer(const QString& name) {
    constexpr qsizetype longestName = 40;
    const QString shown = name.size() > longestName ? name.left(longestName).trimmed() + QChar(u'…') : name;
    question_->setText(QStringLiteral("Программа на «%1» хочет прочитать буфер обмена").arg(shown));
    setAccessibleName(question_->text());
}

void ClipboardBar::answer(bool isAllowed) {
    if (timeToSee_.isOver() && answered) answered(isAllowed);
}

void ClipboardBar::paintEvent(QPaintEvent*) {
    timeToSee_.painted();
    QPainter painter(this);
    const ThemeColors& colors = AppTheme::colors();
    painter.fillRect(rect(), colors.panel);
    paintLine(painter, {0, height() - 1, width(), 1});
}

void ClipboardBar::showEvent(QShowEvent*) {
    timeToSee_.restart();
}

} // namespace tidewell
