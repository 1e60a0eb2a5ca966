#include "app/sessions/TabChip.h"

#include "app/sessions/PageStyle.h"
#include "app/shell/AppTheme.h"
#include "app/shell/Icon.h"

#include <QEvent>
#include <QPainter>
#include <algorithm>

namespace tidewell {

namespace {

constexpr int dotSize = 6, gap = 6, crossSize = 9, textHeight = 17;
constexpr int longestName = 200; ///< or the cross of a long one could not be reached in a narrow window
constexpr QMargins padding(10, 5, 10, 5);

QColor white(double opacity) {
    return QColor::fromRgbF(1, 1, 1, static_cast<float>(opacity));
}

const QColor& dotColor(const SessionState& state) {
    switch (state.kind) {
    case SessionState::Kind::connecting: return pageStyle::orange;
    case SessionState::Kind::connected: return pageStyle::green;
    case SessionState::Kind::closed: break;
    }
    return pageStyle::gray;
}

/// Always there, but drawn only where it is of use.
class ChipCross final : public QAbstractButton {
  public:
    explicit ChipCross(TabChip* chip) : QAbstractButton(chip), chip_(*chip) {
        setFocusPolicy(Qt::NoFocus);
        setAccessibleName(QStringLiteral("Закрыть вкладку"));
        setToolTip(accessibleName());
        resize(crossSize + 8, crossSize + 8);
    }

  protected:
    void paintEvent(QPaintEvent*) override {
        if (!chip_.isChecked() && !chip_.underMouse()) return;
        QPainter painter(this);
        const double middle = width() / 2.0, reach = 9; // the icon's grid is larger than its cross
        paintIcon(painter, Icon::close,
                  QRectF(middle - reach / 1.3, middle - reach / 1.3, reach * 1.54, reach * 1.54),
                  white(chip_.isChecked() || underMouse() ? 1 : 0.65));
    }

  private:
    const TabChip& chip_;
};

} // namespace

TabChip::TabChip(const platform::Uuid& tab, const QString& name, QWidget* parent)
    : QAbstractButton(parent), id(tab), cross_(new ChipCross(this)) {
    setFocusPolicy(Qt::NoFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setCheckable(true);
    setAutoExclusive(true);
    setAccessibleName(name);
}

void TabChip::setName(const QString& name) {
    if (name == accessibleName()) return;
    setAccessibleName(name);
    updateGeometry();
    update();
}

void TabChip::showTab(const SessionState& state, bool isSelected) {
    const QString word = QString::fromUtf8(state.name().data(), static_cast<qsizetype>(state.name().size()));
    if (word != accessibleDescription()) {
        setAccessibleDescription(word);
        setToolTip(word);
        dot_ = dotColor(state);
        update();
    }
    setChecked(isSelected); // a click has done so already
    setFont(AppTheme::font(TextSize::small, isSelected ? Weight::bold : Weight::regular));
}

/// With room for the bold name, so that no chip moves when another comes to the front.
QSize TabChip::sizeHint() const {
    const QFontMetrics bold(AppTheme::font(TextSize::small, Weight::bold));
    const int text = std::min(bold.horizontalAdvance(accessibleName()), longestName);
    return QSize(dotSize + gap + text + gap + crossSize, textHeight).grownBy(padding);
}

void TabChip::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(white(isChecked() ? 0.14 : underMouse() ? 0.07 : 0));
    painter.drawRoundedRect(rect(), 7, 7);

    const QRect inside = rect().marginsRemoved(padding);
    painter.setBrush(dot_);
    painter.drawEllipse(QRectF(inside.left(), (height() - dotSize) / 2.0, dotSize, dotSize));
    painter.setPen(white(isChecked() ? 1 : 0.65));
    painter.drawText(inside.adjusted(dotSize + gap, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine,
                     fontMetrics().elidedText(accessibleName(), Qt::ElideMiddle, longestName));
}

void TabChip::resizeEvent(QResizeEvent*) {
    const int middle = width() - padding.right() - crossSize / 2 - 1;
    cross_->move(middle - cross_->width() / 2, (height() - cross_->height()) / 2);
}

bool TabChip::event(QEvent* event) {
    if (event->type() == QEvent::Enter || event->type() == QEvent::Leave) update();
    return QAbstractButton::event(event);
}

} // namespace tidewell
