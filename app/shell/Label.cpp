#include "app/shell/Label.h"

#include <QHelpEvent>
#include <QPainter>
#include <QRegularExpression>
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
    return {0, lineHeight(size_)};
}

int Label::heightForWidth(int width) const {
    if (!wordWrap()) return -1;
    const QMargins margins = contentsMargins();
    const QRect room = QRect(0, 0, width, QWIDGETSIZE_MAX).marginsRemoved(margins);
    const QRect lines = fontMetrics().boundingRect(room, Qt::TextWordWrap, brokenFor(room.width()));
    return margins.top() + lines.height() + margins.bottom();
}

QString Label::brokenFor(int width) const {
    static const QRegularExpression letter(QStringLiteral(R"((\X))"));
    const QString breakAfterLetter = QStringLiteral("\\1") + QChar(0x200B);
    QStringList words = text().split(QLatin1Char(' '));
    for (QString& word : words)
        if (fontMetrics().horizontalAdvance(word) > width) word.replace(letter, breakAfterLetter);
    return words.join(QLatin1Char(' '));
}

void Label::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setPen(AppTheme::colors().*color_);
    const int side = static_cast<int>(alignment() & Qt::AlignHorizontal_Mask);
    if (wordWrap()) {
        painter.drawText(contentsRect(), side | Qt::AlignTop | Qt::TextWordWrap,
                         brokenFor(contentsRect().width()));
    } else {
        painter.drawText(rect(), side | Qt::AlignVCenter | Qt::TextSingleLine,
                         fontMetrics().elidedText(text(), cut_, width()));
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
