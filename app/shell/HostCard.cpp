#include "app/shell/HostCard.h"

#include "app/shell/Icon.h"
#include "app/shell/Tile.h"

#include <QContextMenuEvent>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QPainterPath>
#include <QToolTip>
#include <algorithm>

namespace tidewell {

namespace {

constexpr int side = 15;
constexpr int faceTop = 2;
constexpr int faceBottom = 84;
constexpr int stateTop = 56;
constexpr int stateHeight = 24;
constexpr int gap = 12;
constexpr int jumpSign = 22; // the sign before the jump host's name

const QFontMetrics& smallMetrics() {
    static const QFontMetrics metrics(AppTheme::font(TextSize::small));
    return metrics;
}

int widthOf(const QString& text) {
    return smallMetrics().horizontalAdvance(text);
}

} // namespace

/// Something small that stands on the face.
class HostCard::Part final : public QAbstractButton {
  public:
    enum class Kind { connect, actions, updates };

    Part(Kind kind, const QString& name, HostCard* card) : QAbstractButton(card), kind_(kind) {
        setAccessibleName(name);
        const bool takesKeys = kind == Kind::actions || kind == Kind::updates; // Return on the card connects
        setFocusPolicy(takesKeys ? Qt::TabFocus : Qt::NoFocus);
    }

    int idealWidth() const { return widthOf(accessibleName()) + 34; }

  private:
    void paintEvent(QPaintEvent*) override {
        const ThemeColors& colors = AppTheme::colors();
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        switch (kind_) {
        case Kind::connect: {
            if (!card().underMouse() && !card().hasFocus()) return;
            painter.setBrush(isDown() ? colors.fillEdge : colors.fill);
            painter.drawRoundedRect(rect(), 6, 6);
            paintIcon(painter, Icon::connect, QRectF((width() - 20) / 2.0, (height() - 20) / 2.0, 20, 20),
                      Qt::white);
            return;
        }
        case Kind::actions: {
            QColor shade = colors.text1;
            shade.setAlphaF(underMouse() || isDown() ? 0.06F : 0);
            painter.setBrush(shade);
            painter.drawRoundedRect(rect(), 6, 6);
            paintIcon(painter, Icon::more, QRectF(rect()).adjusted(4, 4, -4, -4), colors.text2);
            return;
        }
        case Kind::updates:
            painter.setBrush(colors.lamp);
            painter.drawRoundedRect(rect(), 6, 6);
            paintIcon(painter, Icon::update, QRectF(3, 2, 16, 16), colors.lampText);
            painter.setFont(AppTheme::font(TextSize::small, Weight::bold));
            painter.setPen(colors.lampText);
            painter.drawText(rect().adjusted(22, 0, 0, 0), Qt::AlignVCenter, accessibleName());
            return;
        }
    }

    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return click();
        QAbstractButton::keyPressEvent(event);
    }

    const QWidget& card() const { return *parentWidget(); }

    Kind kind_;
};

HostCard::HostCard(Content content, const Requests& requests, QWidget* parent)
    : QAbstractButton(parent),
      content_(std::move(content)),
      requests_(requests),
      connect_(new Part(Part::Kind::connect, tr("Подключиться"), this)),
      actions_(new Part(Part::Kind::actions, tr("Действия"), this)),
      time_(new Label({}, TextSize::small, &ThemeColors::text2, this)),
      water_(waterLevel()) {
    time_->setAttribute(Qt::WA_TransparentForMouseEvents);
    setFocusPolicy(Qt::StrongFocus);
    setProperty("radius", size::cardRadius);
    connect(this, &HostCard::clicked, this, [this] { requests_.connect(content_.host); });
    connect(connect_, &Part::clicked, this, [this] { requests_.connect(content_.host); });
    connect(actions_, &Part::clicked, this, [this] {
        requests_.actions(content_.host, actions_->mapToGlobal(QPoint(0, actions_->height())));
    });
    describe();
}

void HostCard::setContent(Content content) {
    if (content == content_) return;
    content_ = std::move(content);
    describe();
    placeParts();
    update();
    if (water_ == waterLevel()) return;
    if (!rising_) {
        rising_ = new QVariantAnimation(this);
        rising_->setDuration(240);
        connect(rising_, &QVariantAnimation::valueChanged, this, [this](const QVariant& value) {
            water_ = value.toDouble();
            update();
        });
    }
    rising_->stop();
    rising_->setStartValue(water_);
    rising_->setEndValue(waterLevel());
    rising_->start();
}

/// For screen readers, and the parts that come and go with what is known.
void HostCard::describe() {
    setAccessibleName(content_.name);
    QStringList words{note_.text(), content_.address, content_.state, content_.time, content_.updates};
    words.removeAll(QString());
    setAccessibleDescription(words.join(QStringLiteral(", ")));

    time_->setText(content_.time);
    if (content_.updates.isEmpty()) {
        if (updates_) updates_->deleteLater(); // it may be on the stack
        updates_ = nullptr;
        return;
    }
    if (!updates_) {
        updates_ = new Part(Part::Kind::updates, content_.updates, this);
        connect(updates_, &Part::clicked, this, [this] { requests_.upgrade(content_.host); });
        updates_->show();
    }
    updates_->setAccessibleName(content_.updates);
    updates_->update();
}

QWidget* HostCard::followInTabOrder(QWidget* before) {
    if (before) setTabOrder(before, this);
    if (updates_) setTabOrder(this, updates_);
    setTabOrder(updates_ ? updates_ : static_cast<QWidget*>(this), actions_);
    return actions_;
}

double HostCard::waterLevel() const {
    switch (content_.connection) {
    case Connection::none: return 0;
    case Connection::connecting: return 4;
    case Connection::connected: return 28;
    }
    return 0;
}

/// Where the row is too narrow, the state's word yields first, then the time, then the end of the jump host's
/// name.
void HostCard::placeParts() {
    const int shift = static_cast<int>(lift_);
    actions_->setGeometry(width() - 35, 8 + shift, 28, 28);
    connect_->setGeometry(width() - 45, stateTop + shift, 36, stateHeight);

    const int state = content_.state.isEmpty() ? 0 : 14 + widthOf(content_.state) + gap;
    const int jump = content_.jump.isEmpty() ? 0 : jumpSign + 4 + widthOf(content_.jump) + gap;
    const int time = content_.time.isEmpty() ? 0 : widthOf(content_.time) + 1 + gap;
    const int updates = updates_ ? updates_->idealWidth() + gap : 0;
    const int room = connect_->x() - side;
    const bool showsState = state + jump + time + updates <= room;
    const bool showsTime = jump + time + updates +
                               (showsState                 ? state
                                : content_.state.isEmpty() ? 0
                                                           : 14) <=
                           room;

    int left = side;
    stateLeft_ = showsState ? left : 0;
    if (state) left += showsState ? state : 14;
    jumpLeft_ = jump ? left : 0;
    jumpWidth_ = std::min(jump, side + room - left - (showsTime ? time : 0) - updates);
    const int signOnly = jump ? jumpSign + gap : 0;
    if (jumpWidth_ < std::min(jump, signOnly + 64)) jumpWidth_ = signOnly; // "че…" says less than the sign
    left += jumpWidth_;
    time_->setVisible(time && showsTime);
    if (time) {
        time_->setGeometry(left, stateTop + shift, time - gap, stateHeight);
        if (showsTime) left += time;
    }
    if (updates_) updates_->setGeometry(left, stateTop + 2 + shift, updates - gap, 20);
}

/// The face rises under the pointer and sinks when it is pressed, with all that stands on it.
void HostCard::lift() {
    const double wanted = isDown() ? 2 : underMouse() ? -2 : 0;
    if (!lifting_) {
        if (wanted == lift_) return;
        lifting_ = new QVariantAnimation(this);
        lifting_->setDuration(80);
        connect(lifting_, &QVariantAnimation::valueChanged, this, [this](const QVariant& value) {
            lift_ = value.toDouble();
            placeParts();
            update();
        });
    }
    if (lifting_->endValue() == wanted) return;
    lifting_->stop();
    lifting_->setStartValue(lift_);
    lifting_->setEndValue(wanted);
    lifting_->start();
}

void HostCard::paintEvent(QPaintEvent*) {
    const ThemeColors& colors = AppTheme::colors();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(colors.server(content_.color));
    painter.drawRoundedRect(QRectF(0, 8, width(), height - 8), size::cardRadius, size::cardRadius);

    const QRectF face(0, faceTop + lift_, width(), faceBottom - faceTop);
    painter.setBrush(colors.line);
    painter.drawRoundedRect(face, size::cardRadius, size::cardRadius);
    painter.setBrush(colors.panel);
    const QRectF inner = face.adjusted(1, 1, -1, 0);
    painter.drawRoundedRect(inner, size::cardRadius - 1, size::cardRadius - 1);
    if (water_ > 0) paintWater(painter, inner);
    paintTexts(painter);
}

void HostCard::paintWater(QPainter& painter, const QRectF& face) const {
    QPainterPath water(QPointF(face.left() - 10, face.bottom() - water_));
    for (double left = water.currentPosition().x(); left < face.right(); left += 92) {
        const double top = face.bottom() - water_;
        water.quadTo(left + 23, top - 5, left + 46, top);
        water.quadTo(left + 69, top + 5, left + 92, top);
    }
    water.lineTo(water.currentPosition().x(), face.bottom());
    water.lineTo(face.left() - 10, face.bottom());
    QPainterPath shape;
    shape.addRoundedRect(face, size::cardRadius - 1, size::cardRadius - 1);
    painter.fillPath(water & shape, AppTheme::colors().water);
}

QRect HostCard::namePlace() const {
    return {side, 11, width() - side - 40, 20};
}

QRect HostCard::addressPlace() const {
    return {side, 31, width() - 2 * side, 16};
}

QString HostCard::cutTexts() const {
    const QFontMetrics nameMetrics(AppTheme::font(TextSize::body, Weight::bold));
    QStringList texts;
    if (nameMetrics.horizontalAdvance(content_.name) > namePlace().width()) texts += content_.name;
    if (widthOf(content_.address) > addressPlace().width()) texts += content_.address;
    if (jumpLeft_ && jumpWidth_ - gap - jumpSign < widthOf(content_.jump)) texts += content_.jump;
    return texts.join(QLatin1Char('\n'));
}

void HostCard::paintTexts(QPainter& painter) const {
    const ThemeColors& colors = AppTheme::colors();
    painter.save();
    painter.translate(0, lift_);
    const auto write = [&](const QRect& place, const QString& text) {
        if (place.width() <= painter.fontMetrics().horizontalAdvance(QChar(u'…'))) return;
        painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine,
                         painter.fontMetrics().elidedText(text, Qt::ElideMiddle, place.width()));
    };
    painter.setPen(colors.text1);
    painter.setFont(AppTheme::font(TextSize::body, Weight::bold));
    write(namePlace(), content_.name);
    painter.setPen(note_.text().isEmpty() ? colors.text2 : colors.text1);
    painter.setFont(AppTheme::font(TextSize::small));
    write(addressPlace(), note_.text().isEmpty() ? content_.address : note_.text());

    if (content_.connection != Connection::none) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(content_.connection == Connection::connected ? colors.success : colors.waiting);
        painter.drawEllipse(QRectF(side, stateTop + 8, 8, 8));
        painter.setPen(colors.text2);
        if (stateLeft_) write({stateLeft_ + 14, stateTop, width(), stateHeight}, content_.state);
    }
    if (jumpLeft_) {
        paintIcon(painter, Icon::jump, QRectF(jumpLeft_ - 1, stateTop + 4, 16, 16), colors.text2);
        write({jumpLeft_ + jumpSign, stateTop, jumpWidth_ - gap - jumpSign, stateHeight}, content_.jump);
    }
    painter.restore();
}

void HostCard::resizeEvent(QResizeEvent*) {
    placeParts();
}

void HostCard::contextMenuEvent(QContextMenuEvent* event) {
    const bool isPointer = event->reason() == QContextMenuEvent::Mouse;
    requests_.actions(content_.host,
                      isPointer ? event->globalPos() : actions_->mapToGlobal(QPoint(0, actions_->height())));
}

void HostCard::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return click();
    // Arrows lead to other cards, which the page knows.
    if (event->key() >= Qt::Key_Left && event->key() <= Qt::Key_Down) return event->ignore();
    QAbstractButton::keyPressEvent(event);
}

bool HostCard::event(QEvent* event) {
    if (event->type() == QEvent::ToolTip) {
        QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), asToolTip(cutTexts()), this);
        return true;
    }
    const bool done = QAbstractButton::event(event);
    switch (event->type()) {
    case QEvent::Enter:
    case QEvent::Leave:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease: lift(); break;
    case QEvent::FocusIn:
    case QEvent::FocusOut: connect_->update(); break;
    default: break;
    }
    return done;
}

} // namespace tidewell
