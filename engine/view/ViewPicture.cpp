#include "engine/view/ViewPicture.h"

#include <QBackingStore>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <cmath>

namespace cobaltine {

namespace {

int roundedDown(double value) {
    return static_cast<int>(std::floor(value));
}
int roundedUp(double value) {
    return static_cast<int>(std::ceil(value));
}

} // namespace

ViewPicture::ViewPicture(QWidget& widget) : widget_(widget) {
    calm_.setSingleShot(true);
    QObject::connect(&calm_, &QTimer::timeout, [this] { waitForServer(); });
}

/// The widget counts in whole points, so at fractional scales it takes a little more.
QRegion ViewPicture::inWidget(const platform::PixelRect& area) const {
    if (area.isEmpty()) return {};
    const double scale = widget_.devicePixelRatioF();
    const QPoint start(roundedDown(area.x / scale), roundedDown(area.y / scale));
    const QPoint end(roundedUp(area.maxX() / scale), roundedUp(area.maxY() / scale));
    return QRect(start, QSize(end.x() - start.x(), end.y() - start.y()));
}

void ViewPicture::show(const QRegion& area, When when) {
    if (area.isEmpty()) return;
    if (when == When::now) {
        widget_.repaint(area);
        lastShown_ = area.begin()->topLeft();
    } else {
        widget_.update(area);
    }
}

/// Qt doesn't paint over what the X server may not have drawn yet, and asks it first. Done ahead, this is
/// spared to the next key. A translucent window would be cleared by it.
void ViewPicture::waitForServer() {
    const bool hasPainted = composed_.has_value(); // or Qt has no pixels yet
    if (!hasPainted || QGuiApplication::platformName() != "xcb") return;
    QBackingStore* const store = widget_.backingStore();
    if (!store || !store->handle() || store->window()->format().hasAlpha()) return;
    store->beginPaint(QRect(widget_.mapTo(widget_.window(), lastShown_), QSize(1, 1)));
    store->endPaint();
}

void ViewPicture::paintEvent(const QPaintEvent& event) {
    if (!composed_ || composed_->width() != picture.width() || composed_->height() != picture.height())
        composed_.emplace(picture.width(), picture.height());
    const double scale = widget_.devicePixelRatioF();
    const platform::PixelRect whole{.width = picture.width(), .height = picture.height()};
    for (const QRect& exposed : event.region()) {
        const int left = roundedDown(exposed.left() * scale);
        const int top = roundedDown(exposed.top() * scale);
        const platform::PixelRect area{.x = left,
                                       .y = top,
                                       .width = roundedUp((exposed.right() + 1) * scale) - left,
                                       .height = roundedUp((exposed.bottom() + 1) * scale) - top};
        picture.compose(area.intersected(whole), *composed_);
    }
    // With its ratio set and at the widget's corner, the image arrives pixel by pixel at every scale.
    const bool isTranslucent = widget_.window()->testAttribute(Qt::WA_TranslucentBackground);
    QImage image(reinterpret_cast<const uchar*>(composed_->row(0)), composed_->width(), composed_->height(),
                 isTranslucent ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    image.setDevicePixelRatio(scale);
    QPainter painter(&widget_);
    if (isTranslucent) painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.drawImage(QPointF(0, 0), image);
    painter.end();
    if (!widget_.isVisible()) discard(); // a host took this picture, and no frame would keep it up
}

void ViewPicture::discard() {
    picture.discard();
    composed_.reset();
}

} // namespace cobaltine
