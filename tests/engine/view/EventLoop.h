#pragma once

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <functional>

namespace cobaltine {

/// Runs the event loop until the condition holds; false when that takes too long.
inline bool runUntil(const std::function<bool()>& condition) {
    const QDeadlineTimer deadline(20'000);
    while (!condition()) {
        if (deadline.hasExpired()) return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents, 20);
    }
    return true;
}

} // namespace cobaltine
