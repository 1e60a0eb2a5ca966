#include "app/sessions/SuggestionBar.h"

#include "app/sessions/PageStyle.h"
#include "app/shell/AppTheme.h"
#include "app/shell/ScreenReader.h"
#include "platform/qt/Desktop.h"

#include <QFontDatabase>
#include <QPainter>
#include <QPainterPath>
#include <QVBoxLayout>
#include <algorithm>

namespace tidewell {

namespace {

constexpr int signSize = 20, signGap = 8, lineGap = 2;
constexpr QMargins pillPadding(12, 7, 12, 7), capsulePadding(10, 5, 10, 5);

QFont secondFont() {
    QFont font = AppTheme::font(TextSize::small);
    font.setPixelSize(11);
    return font;
}

QFont monospaced(QFont::Weight weight) {
    QFont font = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    font.setPixelSize(12);
    font.setWeight(weight);
    return font;
}

const QColor& tintOf(const CommandWarning& warning) {
    return warning.level == CommandWarning::Level::danger ? pageStyle::red : pageStyle::orange;
}

QString secondLine(const CommandWarning& warning, bool isConfirming) {
    if (isConfirming) return QStringLiteral("Enter ещё раз — выполнить всё равно · Esc — отмена");
    if (warning.byModel) return QStringLiteral("Проверка на устройстве (модель Apple)");
    return QStringLiteral("Проверка команд Tidewell");
}

/// A filled sign with its mark cut out: a triangle, or an octagon for danger.
void paintSign(QPainter& painter, const QRectF& place, const CommandWarning& warning) {
    const bool isDanger = warning.level == CommandWarning::Level::danger;
    const QPolygonF shape =
        isDanger
            ? QPolygonF(
                  {{7, 2.5}, {13, 2.5}, {17.5, 7}, {17.5, 13}, {13, 17.5}, {7, 17.5}, {2.5, 13}, {2.5, 7}})
            : QPolygonF({{10, 3}, {18, 17}, {2, 17}});
    const double mark = isDanger ? 6 : 8;
    painter.save();
    painter.translate(place.topLeft());
    painter.scale(place.width() / 20, place.height() / 20);
    const QColor tint = tintOf(warning);
    painter.setPen(QPen(tint, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(tint);
    painter.drawPolygon(shape);
    painter.setPen(QPen(pageStyle::overlay, 1.8, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(QPointF(10, mark), QPointF(10, mark + 3.6));
    painter.drawPoint(QPointF(10, mark + 6.5));
    painter.restore();
}

} // namespace

WarningPill::WarningPill(QWidget* parent) : QWidget(parent) {
    setRole(*this, QAccessible::Notification);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void WarningPill::showWarning(const CommandWarning& warning, bool isConfirming) {
    if (warning == warning_ && isConfirming == isConfirming_) return;
    warning_ = warning;
    isConfirming_ = isConfirming;
    setAccessibleName(QString::fromStdString(warning.reason));
    setAccessibleDescription(secondLine(warning, isConfirming));
    updateGeometry();
    update();
}

QSize WarningPill::sizeHint() const {
    const QFontMetrics first(AppTheme::font(TextSize::small, Weight::bold)), second(secondFont());
    const int text = std::max(first.horizontalAdvance(accessibleName()),
                              second.horizontalAdvance(accessibleDescription()));
    return QSize(signSize + signGap + text, first.height() + lineGap + second.height()).grownBy(pillPadding);
}

void WarningPill::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QColor outline = tintOf(warning_);
    outline.setAlphaF(isConfirming_ ? 0.9F : 0.45F);
    const double width = isConfirming_ ? 2 : 1, inset = width / 2;
    painter.setPen(QPen(outline, width));
    painter.setBrush(pageStyle::overlay);
    painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), 10 - inset, 10 - inset);

    const QRect inside = rect().marginsRemoved(pillPadding);
    paintSign(painter, QRectF(inside.left(), (height() - signSize) / 2.0, signSize, signSize), warning_);
    const QRect place = inside.adjusted(signSize + signGap, 0, 0, 0);
    const int room = place.width() + 1; // or a text that just fits would be shortened
    const auto write = [&](const QString& text, Qt::Alignment alignment) {
        painter.drawText(place, static_cast<int>(alignment) | Qt::TextSingleLine,
                         painter.fontMetrics().elidedText(text, Qt::ElideRight, room));
    };
    painter.setFont(AppTheme::font(TextSize::small, Weight::bold));
    painter.setPen(pageStyle::text);
    write(accessibleName(), Qt::AlignTop);
    painter.setFont(secondFont());
    painter.setPen(pageStyle::secondText);
    write(accessibleDescription(), Qt::AlignBottom);
}

SuggestionCapsule::SuggestionCapsule(QWidget* parent) : QWidget(parent) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void SuggestionCapsule::showSuggestion(const QString& typed, const QString& line) {
    if (typed == typed_ && line == accessibleName()) return;
    typed_ = typed;
    setAccessibleName(line);
    updateGeometry();
    update();
}

void SuggestionCapsule::setOpacity(double opacity) {
    opacity_ = opacity;
    update();
}

int SuggestionCapsule::Piece::width() const {
    return QFontMetrics(font).horizontalAdvance(text);
}

std::vector<SuggestionCapsule::Piece> SuggestionCapsule::pieces() const {
    return {{typed_, monospaced(QFont::Normal), pageStyle::secondText},
            {accessibleName().mid(typed_.size()), monospaced(QFont::DemiBold), pageStyle::text},
            {QStringLiteral("   → дописать"), monospaced(QFont::Normal), pageStyle::hint}};
}

QSize SuggestionCapsule::sizeHint() const {
    int width = 0;
    for (const Piece& piece : pieces()) width += piece.width();
    return QSize(width, 16).grownBy(capsulePadding);
}

void SuggestionCapsule::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(opacity_);
    painter.setPen(Qt::NoPen);
    painter.setBrush(pageStyle::overlay);
    painter.drawRoundedRect(rect(), height() / 2.0, height() / 2.0);
    QRect place = rect().marginsRemoved(capsulePadding);
    std::vector<Piece> texts = pieces();
    if (width() < sizeHint().width()) fit(texts, place.width());
    for (const Piece& piece : texts) {
        painter.setFont(piece.font);
        painter.setPen(piece.color);
        painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine, piece.text);
        place.setLeft(place.left() + piece.width());
    }
}

/// What matters is the place where the typed text ends, and the key that goes on from there.
void SuggestionCapsule::fit(std::vector<Piece>& pieces, int width) {
    Piece &typed = pieces[0], &rest = pieces[1];
    const int room = width - pieces[2].width();
    typed.text = QFontMetrics(typed.font).elidedText(typed.text, Qt::ElideLeft, room / 2);
    rest.text = QFontMetrics(rest.font).elidedText(rest.text, Qt::ElideRight, room - typed.width());
}

SuggestionBar::SuggestionBar(QWidget* parent)
    : QWidget(parent), pill_(new WarningPill(this)), capsule_(new SuggestionCapsule(this)) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(10, 10, 10, 10);
    column->setSpacing(6);
    column->addWidget(pill_);
    column->addWidget(capsule_);
    pill_->hide();
    capsule_->hide();
    hide();

    fade_.setStartValue(0.0);
    fade_.setEndValue(1.0);
    fade_.setDirection(QAbstractAnimation::Backward);
    connect(&fade_, &QVariantAnimation::valueChanged, capsule_,
            [this](const QVariant& value) { capsule_->setOpacity(value.toDouble()); });
    connect(&fade_, &QVariantAnimation::finished, this, [this] {
        if (fade_.direction() == QAbstractAnimation::Forward) return;
        capsule_->hide();
        setVisible(!pill_->isHidden());
    });
}

void SuggestionBar::showHints(const CommandHints& hints) {
    const bool goesOn = hints.suggestion && hints.suggestion->starts_with(hints.typedPart);
    if (hints.warning) pill_->showWarning(*hints.warning, hints.confirmPending.has_value());
    if (goesOn)
        capsule_->showSuggestion(QString::fromStdString(hints.typedPart),
                                 QString::fromStdString(*hints.suggestion));
    const bool isHeldBack = hints.confirmPending && hints.confirmPending != heldBack_;
    heldBack_ = hints.confirmPending;
    const bool wasSeen = pill_->isVisible();
    pill_->setVisible(hints.warning.has_value());
    fadeCapsule(goesOn);
    setVisible(hints.warning || !capsule_->isHidden());
    if (isHeldBack && wasSeen) announce(*pill_); // nothing runs, which nobody hears
}

void SuggestionBar::fadeCapsule(bool isOffered) {
    if (isOffered) capsule_->show();
    const auto direction = isOffered ? QAbstractAnimation::Forward : QAbstractAnimation::Backward;
    if (direction != fade_.direction()) {
        fade_.setDuration(platform::Desktop::system().reducesMotion() ? 0 : 100);
        fade_.setDirection(direction);
        fade_.start();
    }
    // It belongs to the tab that was left, or a warning would stand above it, and then fall.
    const bool isInTheWay = !capsule_->isVisible() || !pill_->isHidden();
    if (!isOffered && isInTheWay) fade_.setCurrentTime(0);
}

void SuggestionBar::place(const QRect& line) {
    if (isHidden()) return;
    layout()->activate();
    const QRect room = parentWidget()->rect();
    QRect place({}, sizeHint().boundedTo(room.size()));
    place.moveBottomLeft(room.bottomLeft());
    if (place.intersects(line)) place.moveRight(room.right());
    if (place.intersects(line) && line.top() >= place.height()) place.moveBottom(line.top() - 1);
    setGeometry(place);
}

} // namespace tidewell
