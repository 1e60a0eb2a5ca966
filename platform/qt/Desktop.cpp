#include "platform/qt/Desktop.h"

#include "platform/qt/KeyModifiers.h"

#include <QApplication>
#include <QDesktopServices>
#include <QStyle>
#include <QUrl>
#include <xcb/xcb.h>

namespace platform {

Desktop Desktop::system() {
    return {
        .beep = [] { QApplication::beep(); },
        .open =
            [](const std::string& address) {
                return QDesktopServices::openUrl(QUrl::fromEncoded(QByteArray::fromStdString(address)));
            },
        .reducesMotion =
            [] { return QApplication::style()->styleHint(QStyle::SH_Widget_Animation_Duration) == 0; },
        .uptime = [] { return Clock::now().time_since_epoch(); },
        .heldModifiers = [] { return keyModifiers(QGuiApplication::queryKeyboardModifiers()); },
    };
}

void askForAttention(QWidget& window) {
    QApplication::alert(&window);
    // Qt would send it with its next word to the X server, when the person is back at the window.
    const auto* x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    if (x11 && x11->connection()) xcb_flush(x11->connection());
}

} // namespace platform
