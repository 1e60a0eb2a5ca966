/*
 * Measures and paints a button that is either a tile with a border or flat, with text, a sign or
 * both. A change of text or form asks for a new layout and a repaint, and sizeHint and paintEvent
 * count the same sign and gap. paintEvent has paintGround draw what lies below and centres the
 * content in the rectangle it returns. While the button is busy, textBefore_ holds the earlier
 * text and also marks the state for focusNextPrevChild.
 */
#include "app/shell/Button.h"

#include "app/shell/AppStyle.h"
#include "app/shell/AppTheme.h"
#include "app/shell/Label.h"
#include "app/shell/Tile.h"

#include <QHelpEvent>
#include <QKeyEvent>
#include <QToolTip>
#include <algorithm>

namespace tidewell {

namespace {

constexpr int signGap = 8;

} // namespace

Button::Button(Kind kind, const QString& text, QWidget* parent) : QAbstractButton(parent), kind_(kind) {
    setText(text);
    // A click on something flat leaves the keyboard where it was.
    setFocusPolicy(isTile() ? Qt::StrongFocus : Qt::TabFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    if (kind == Kind::link) setCursor(Qt::PointingHandCursor);
}

Button::Button(Kind kind, const QString& text, Icon icon, QWidget* parent) : Button(kind, text, parent) {
    icon_ = icon;
}

// The name is not painted but remains as the accessible name and the tool tip.
Button::Button(Icon icon, const QString& name, QWidget* parent) : Button(Kind::flat, name, icon, parent) {
    setCompact(true);
}

// QAbstractButton does not get the text, so an & in it makes no shortcut and the accessible name
// has to be set here.
void Button::setText(const QString& text) {
    text_ = text;
    setAccessibleName(text);
    updateGeometry();
    update();
}

void Button::setCompact(bool isCompact) {
    if (isCompact == isCompact_) return;
    isCompact_ = isCompact;
    updateGeometry();
    update();
}

// A text begins the busy state or replaces the one shown; an empty text ends it. "Save", then
// "Saving", then "" shows "Save" again. An empty text without a busy state is ignored, so it
// cannot enable a button that was disabled for another reason.
void Button::setBusy(const QString& text) {
    if (text.isEmpty() && textBefore_.isEmpty()) return;
    const bool isDone = text.isEmpty();
    if (textBefore_.isEmpty()) {
        textBefore_ = text_;
        // Keeps a shorter text from shrinking the button and moving its neighbours.
        setMinimumWidth(width());
    }
    // Comes after textBefore_ is filled, because disabling the focused button makes Qt call
    // focusNextPrevChild, which reads it.
    setEnabled(isDone);
    setText(isDone ? std::exchange(textBefore_, {}) : text);
    if (isDone) setMinimumWidth(0);
}

/// Qt leads on from what gets disabled. The next one could do something else at a second Return.
bool Button::focusNextPrevChild(bool next) {
    const bool isGettingBusy = !isEnabled() && !textBefore_.isEmpty();
    // True tells Qt that the focus has been dealt with, so it stays on this button.
    return isGettingBusy || QAbstractButton::focusNextPrevChild(next);
}

QFont Button::textFont() const {
    const bool isBold = kind_ == Kind::main || kind_ == Kind::danger;
    return AppTheme::font(TextSize::body, isBold ? Weight::bold : Weight::regular);
}

// With a text of 50 and a sign: 50 + 28 + 28 = 106. A compact button has a fixed size, 4 px wider
// as a tile.
QSize Button::sizeHint() const {
    if (isCompact_) return {isTile() ? size::control + 4 : size::control, size::control};
    const int text = QFontMetrics(textFont()).horizontalAdvance(text_);
    return {text + 2 * size::buttonPadding + (icon_ ? size::icon + signGap : 0), size::control};
}

QColor Button::textColor() const {
    const ThemeColors& colors = AppTheme::colors();
    if (looksDisabled(*this)) return colors.text3;
    switch (kind_) {
    case Kind::main: return Qt::white;
    // The panel colour is near white in the light theme and dark in the dark one, where the danger
    // colour is pale, so it stands out on both.
    case Kind::danger: return colors.panel;
    case Kind::warning: return colors.danger;
    case Kind::link: return colors.accent;
    default: return colors.text1;
    }
}

QRect Button::paintGround(QPainter& painter) const {
    const ThemeColors& colors = AppTheme::colors();
    if (isTile()) {
        const QColor face = kind_ == Kind::main     ? colors.fill
                            : kind_ == Kind::danger ? colors.danger
                                                    : colors.panel;
        const QColor border = kind_ == Kind::main     ? colors.fillEdge
                              : kind_ == Kind::danger ? colors.danger.darker(130)
                                                      : colors.edge;
        return paintPushTile(painter, rect(),
                             {.face = face,
                              .border = border,
                              .isEnabled = !looksDisabled(*this),
                              .isDown = isDown(),
                              .isUnderMouse = underMouse()});
    }
    // Asks isEnabled(), unlike the tile above: a button disabled through its parent keeps its look
    // but does not answer the mouse.
    if (kind_ == Kind::flat && underMouse() && isEnabled()) {
        QColor shade = colors.text1;
        // A trace of the text colour darkens the light theme and brightens the dark one.
        shade.setAlphaF(0.06F);
        painter.setPen(Qt::NoPen);
        painter.setBrush(shade);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.drawRoundedRect(rect(), size::radius, size::radius);
    }
    return rect();
}

void Button::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QRect place = paintGround(painter);
    painter.setFont(textFont());
    const QColor color = textColor();
    const int textWidth = isCompact_ ? 0 : painter.fontMetrics().horizontalAdvance(text_);
    const int width = textWidth + (icon_ ? size::icon : 0) + (icon_ && !isCompact_ ? signGap : 0);
    // Content wider than the button starts at its left edge instead of before it.
    int left = place.left() + std::max(0, (place.width() - width) / 2);
    if (icon_) {
        paintIcon(painter, *icon_, QRectF(left, place.center().y() - 9, size::icon, size::icon), color);
        left += size::icon + signGap;
    }
    if (isCompact_) return;
    painter.setPen(color);
    painter.drawText(QRect(left, place.top(), place.right() - left + 1, place.height()),
                     Qt::AlignVCenter | Qt::TextSingleLine, text_);
}

void Button::keyPressEvent(QKeyEvent* event) {
    // QAbstractButton alone does not take Return as a click. click() does nothing on a disabled
    // button.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return click();
    QAbstractButton::keyPressEvent(event);
}

bool Button::event(QEvent* event) {
    // The ground depends on underMouse(), so coming and going both need a repaint.
    if (event->type() == QEvent::Enter || event->type() == QEvent::Leave) update();
    if (event->type() == QEvent::ToolTip && isCompact_) {
        QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), asToolTip(text_), this);
        return true;
    }
    return QAbstractButton::event(event);
}

} // namespace tidewell
