#include "platform/qt/Desktop.h"

#include <QApplication>
#include <QDesktopServices>
#include <QStyle>
#include <QUrl>

namespace platform {

static KeyModifiers modifiersNow() {
    const Qt::KeyboardModifiers held = QGuiApplication::queryKeyboardModifiers();
    KeyModifiers result;
    result.set(KeyModifier::shift, held.testFlag(Qt::ShiftModifier));
    result.set(KeyModifier::control, held.testFlag(Qt::ControlModifier));
    result.set(KeyModifier::option, held.testFlag(Qt::AltModifier));
    result.set(KeyModifier::command, held.testFlag(Qt::MetaModifier));
    return result;
}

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
        .heldModifiers = modifiersNow,
    };
}

} // namespace platform
