#include "app/shell/ActivityWatch.h"

#include <QCoreApplication>
#include <QEvent>
#include <utility>

namespace tidewell {

ActivityWatch::ActivityWatch(VaultStore& store) : store_(store) {
    QCoreApplication::instance()->installEventFilter(this);
}

bool ActivityWatch::eventFilter(QObject*, QEvent* event) {
    switch (event->type()) {
    case QEvent::ShortcutOverride: // comes before the key itself
    case QEvent::KeyPress:
    case QEvent::InputMethod:
    case QEvent::MouseButtonPress:
    case QEvent::Wheel: break;
    default: return false;
    }
    if (event->type() == QEvent::KeyPress && std::exchange(keyCameTooLate_, false)) return true;
    if (store_.phase() != VaultStore::Phase::unlocked) return false;
    const auto now = platform::BootClock::now();
    if (now - store_.lastActivity() > std::chrono::minutes(1)) store_.tick(now);
    if (store_.phase() != VaultStore::Phase::unlocked) {
        keyCameTooLate_ = event->type() == QEvent::ShortcutOverride;
        return true;
    }
    store_.noteActivity();
    return false;
}

} // namespace tidewell
