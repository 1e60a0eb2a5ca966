#include "engine/view/TextBlink.h"

#include "engine/view/TerminalViewParts.h"

#include <QGuiApplication>

namespace cobaltine {

TextBlink::TextBlink(TerminalView::Parts& parts) : parts_(parts), timer_(&parts.view) {
    timer_.setInterval(700);
    QObject::connect(&timer_, &QTimer::timeout, [this] {
        bool& isShown = parts_.frames.look.textBlinkVisible;
        isShown = !isShown;
        parts_.frames.request();
    });
    QObject::connect(qGuiApp, &QGuiApplication::applicationStateChanged, &timer_, [this] { update(); });
}

void TextBlink::apply(bool hasBlinkingText) {
    hasBlinkingText_ = hasBlinkingText;
    update();
}

void TextBlink::update() {
    const bool blinks = hasBlinkingText_ && parts_.isActive() && parts_.frames.isSeen() &&
                        QGuiApplication::applicationState() == Qt::ApplicationActive &&
                        !parts_.desktop.reducesMotion();
    if (blinks == timer_.isActive()) return;
    if (blinks) return timer_.start();
    timer_.stop();
    const bool wasShown = std::exchange(parts_.frames.look.textBlinkVisible, true);
    if (!wasShown && hasBlinkingText_) parts_.frames.request();
}

} // namespace cobaltine
