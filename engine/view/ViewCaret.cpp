#include "engine/view/ViewCaret.h"

#include <utility>

namespace cobaltine {

namespace {

bool blinks(CursorStyle style) {
    return style == CursorStyle::blinkBlock || style == CursorStyle::blinkUnderline ||
           style == CursorStyle::blinkBar;
}

} // namespace

ViewCaret::ViewCaret(ViewPicture& picture) : picture_(picture) {
    timer_.setSingleShot(true);
    timer_.setTimerType(Qt::PreciseTimer); // one that comes too early must come twice
    QObject::connect(&timer_, &QTimer::timeout, [this] { fade(); });
}

platform::PixelRect ViewCaret::paint(const TerminalSnapshot& snapshot) {
    const platform::Instant now = platform::Clock::now();
    if (std::exchange(style_, snapshot.cursorStyle) != style_) blink_.start(now);
    isShown_ = snapshot.cursor && !snapshot.cursor->hidden && snapshot.cursor->screenRow >= 0 &&
               snapshot.cursor->screenRow < snapshot.rowCount;
    setTimer();
    if (!isShown_) return picture_.picture.paintCaret(snapshot, {});
    opacity_ = timer_.isActive() ? blink_.opacity(now) : 1;
    return picture_.picture.paintCaret(
        snapshot, TerminalPicture::Caret{.style = style_, .hasFocus = isAwake(), .opacity = opacity_});
}

void ViewCaret::setFocus(bool hasFocus) {
    hasFocus_ = hasFocus;
    blink_.start(platform::Clock::now());
    setTimer();
}

void ViewCaret::inputCame() {
    if (!resetsOnInput || !isAwake()) return;
    blink_.restart(platform::Clock::now());
    if (!timer_.isActive()) return;
    if (opacity_ < 1) fade(); // it comes back
    setTimer();
}

void ViewCaret::setTimer() {
    if (!isShown_ || !isAwake() || !blinks(style_) || picture_.isEmpty()) return timer_.stop();
    const platform::Instant now = platform::Clock::now();
    timer_.start(std::chrono::ceil<std::chrono::milliseconds>(blink_.nextChange(now) - now));
}

void ViewCaret::fade() {
    opacity_ = blink_.opacity(platform::Clock::now());
    picture_.show(picture_.picture.setLayerOpacity(TerminalPicture::Layer::caret, opacity_));
    setTimer();
}

} // namespace cobaltine
