#include "platform/qt/Desktop.h"

#include "platform/qt/KeyModifiers.h"

#include <QApplication>
#include <QDesktopServices>
#include <QStyle>
#include <QUrl>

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

} // namespace platform
