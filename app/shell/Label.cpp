#include "app/shell/Label.h"

#include <QHelpEvent>
#include <QPainter>
#include <QToolTip>

namespace tidewell {

Label::Label(const QString& text, TextSize size, Weight weight, Color color, QWidget* parent)
    : QLabel(parent), size_(size), color_(color) {
    setTextFormat(Qt::PlainText);
    setFont(AppTheme::font(size, weight));
    setText(text);
}

void Label::setColor(Color color) {
    if (color == color_) return;
    color_ = color;
    update();
}

int Label::lineHeight(TextSize size) {
    switch (size) {
    case TextSize::title: return 28;
    case TextSize::body: return 20;
    case TextSize::small: return 16;
    }
    return 20;
}

QSize Label::sizeHint() const {
    if (wordWrap()) return QLabel::sizeHint();
    return {fontMetrics().horizontalAdvance(text()) + 1, lineHeight(size_)};
}

QSize Label::minimumSizeHint() const {
    return wordWrap() ? QLabel::minimumSizeHint() : QSize(0, lineHeight(size_));
}

void Label::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setPen(AppTheme::colors().*color_);
    const int side = static_cast<int>(alignment() & Qt::AlignHorizontal_Mask);
    if (wordWrap()) {
        painter.drawText(contentsRect(), side | Qt::AlignTop | Qt::TextWordWrap, text());
    } else {
        painter.drawText(rect(), side | Qt::AlignVCenter | Qt::TextSingleLine,
                         fontMetrics().elidedText(text(), Qt::ElideRight, width()));
    }
}

bool Label::event(QEvent* event) {
    if (event->type() == QEvent::ToolTip && toolTip().isEmpty()) {
        const bool isCut = !wordWrap() && fontMetrics().horizontalAdvance(text()) > width();
        if (!isCut) return false;
        QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), asToolTip(text()), this);
        return true;
    }
    return QLabel::event(event);
}

QString asToolTip(const QString& plainText) {
    if (plainText.isEmpty()) return {};
    constexpr qsizetype longestLine = 60; // Qt would break what is half as long
    const auto spaces = plainText.size() > longestLine ? QLatin1String("pre-wrap") : QLatin1String("pre");
    return QStringLiteral("<p style='white-space:%1'>%2</p>").arg(spaces, plainText.toHtmlEscaped());
}

} // namespace tidewell
