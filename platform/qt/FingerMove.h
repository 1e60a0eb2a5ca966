#pragma once

#include <QGuiApplication>
#include <QWheelEvent>

namespace platform {

/// How far the fingers went on a touchpad; nothing for a wheel. On X11 Qt's points depend on the driver.
inline QPoint fingerMove(const QWheelEvent& event) {
    return QGuiApplication::platformName() == "xcb" ? QPoint() : event.pixelDelta();
}

} // namespace platform
