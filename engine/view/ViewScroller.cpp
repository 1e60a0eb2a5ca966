#include "engine/view/ViewScroller.h"

#include "engine/view/PaletteColor.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/PixelGrid.h"
#include "platform/canvas/Canvas.h"

#include <QSignalBlocker>

namespace cobaltine {

namespace {

constexpr int stripWidth = 12;
constexpr double knobWidth = 6;
constexpr double knobOpacity = 0.55;
constexpr platform::Duration step = std::chrono::milliseconds(16);

/// Upright, with round ends.
std::shared_ptr<const platform::Bitmap> paintKnob(double length, double scale, const platform::Color& color) {
    const auto pixels = [&](double points) { return static_cast<int>(platform::pixelAbove(points * scale)); };
    const auto bitmap = std::make_shared<platform::Bitmap>(pixels(knobWidth), pixels(length));
    platform::Path line;
    line.moveTo({.x = knobWidth / 2, .y = knobWidth / 2});
    line.lineTo({.x = knobWidth / 2, .y = length - knobWidth / 2});
    platform::Canvas(*bitmap, scale)
        .stroke(line, color, {.width = knobWidth, .cap = platform::LineCap::round});
    return bitmap;
}

} // namespace

ViewScroller::ViewScroller(TerminalView::Parts& parts)
    : QWidget(&parts.view), parts_(parts), timer_(&parts.view) {
    setCursor(Qt::ArrowCursor);
    hide();
    timer_.setSingleShot(true);
    timer_.setTimerType(Qt::PreciseTimer);
    QObject::connect(&timer_, &QTimer::timeout, [this] { timePassed(); });
}

void ViewScroller::setStyle(ScrollerStyle style) {
    if (style == this->style()) return;
    rest();
    if (style == ScrollerStyle::overlay) {
        bar_.reset();
    } else {
        bar_ = std::make_unique<QScrollBar>(Qt::Vertical, &parts_.view);
        bar_->setFocusPolicy(Qt::NoFocus);
        bar_->setCursor(Qt::ArrowCursor);
        QObject::connect(bar_.get(), &QScrollBar::valueChanged,
                         [this](int row) { parts_.view.scrollTo(row); });
        viewResized();
        bar_->show();
    }
    parts_.frames.requestScroller();
    parts_.size.update();
}

int ViewScroller::reservedWidth() const {
    return bar_ ? bar_->sizeHint().width() : 0;
}

void ViewScroller::apply(const ScrollerState& state) {
    track_.proportion = state.knobProportion;
    track_.position = state.doubleValue;
    if (bar_) return updateBar();
    if (!state.isEnabled) return rest();
    showKnob();
}

/// In lines, so that arrows and the wheel move by them.
void ViewScroller::updateBar() const {
    if (bar_->isSliderDown()) return;
    const QSignalBlocker isNotTheUser(*bar_);
    parts_.renderOwner->withSnapshot([&](const TerminalSnapshot& snapshot) {
        bar_->setRange(0,
                       static_cast<int>(std::max<std::int64_t>(0, snapshot.linesCount - snapshot.rowCount)));
        bar_->setPageStep(static_cast<int>(snapshot.rowCount));
        bar_->setValue(static_cast<int>(snapshot.firstRow));
    });
}

void ViewScroller::viewMoved() {
    if (bar_ || !parts_.frames.isSeen()) return;
    visibility_.show(parts_.desktop.uptime());
    timePassed();
}

void ViewScroller::viewResized() {
    const QSize size = parts_.view.size();
    track_.length = size.height();
    setGeometry(size.width() - stripWidth, 0, stripWidth, size.height());
    if (bar_) bar_->setGeometry(size.width() - reservedWidth(), 0, reservedWidth(), size.height());
    showKnob();
}

void ViewScroller::rest() {
    visibility_.hide();
    timePassed();
}

void ViewScroller::timePassed() {
    showKnob();
    const platform::Duration now = parts_.desktop.uptime();
    const auto end = visibility_.end();
    if (!end || visibility_.opacity(now) == 0) return timer_.stop();
    timer_.start(std::chrono::ceil<std::chrono::milliseconds>(std::max(*end - now, step)));
}

void ViewScroller::showKnob() {
    ViewPicture& picture = parts_.frames.picture;
    double opacity = visibility_.opacity(parts_.desktop.uptime());
    if (opacity < 1 && parts_.desktop.reducesMotion()) opacity = 0;
    setVisible(opacity > 0);
    if (opacity == 0) {
        visibility_.hide();
        return picture.show(picture.picture.setLayer(TerminalPicture::Layer::scrollKnob, std::nullopt));
    }
    // The desktop's text may have the very colour of the terminal's ground.
    constexpr double contrast = 7;
    platform::Color color = withMinimumContrast(paletteColor(parts_.view, QPalette::WindowText), contrast,
                                                parts_.colors.background());
    color.alpha = knobOpacity;
    const double length = track_.knobLength();
    const platform::Rect place{.x = x() + (stripWidth - knobWidth) / 2,
                               .y = track_.length - track_.knobStart() - length,
                               .width = knobWidth,
                               .height = length};
    picture.show(picture.picture.setLayer(TerminalPicture::Layer::scrollKnob,
                                          TerminalPicture::LayerContent{
                                              .place = place,
                                              .fill = paintKnob(length, parts_.size.geometry().scale, color),
                                              .opacity = opacity}),
                 ViewPicture::When::soon);
}

// ---- The mouse

void ViewScroller::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    grip_ = event->position().y() - track_.knobStart();
    if (grip_ < 0) return parts_.view.pageUp();
    if (grip_ >= track_.knobLength()) return parts_.view.pageDown();
    visibility_.hold();
    timePassed();
}

void ViewScroller::mouseMoveEvent(QMouseEvent* event) {
    if (visibility_.isHeld()) parts_.view.scrollToPosition(track_.positionAt(event->position().y() - grip_));
}

void ViewScroller::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || !visibility_.isHeld()) return;
    visibility_.release(parts_.desktop.uptime());
    timePassed();
}

} // namespace cobaltine
