#include "platform/qt/KeyRepeat.h"

#include "platform/qt/Keymap.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <utility>

namespace platform {

namespace {

quint32 heldKey = 0; ///< the one that was pressed last; 0 once it is released
bool repeats = false;

quint32 idOf(const QKeyEvent& event) {
    return event.nativeScanCode() != 0 ? event.nativeScanCode() : static_cast<quint32>(event.key());
}

void keyDown(const QKeyEvent& press) {
    repeats = std::exchange(heldKey, idOf(press)) == idOf(press);
}

void keyUp() {
    heldKey = 0;
    repeats = false;
}

} // namespace

KeyRepeat::KeyRepeat() {
    Keymap::shared(); // releases are true from now on
    QCoreApplication::instance()->installEventFilter(this);
}

bool KeyRepeat::isOn() {
    return repeats;
}

bool KeyRepeat::eventFilter(QObject* receiver, QEvent* event) {
    if (!receiver->isWindowType()) return false;
    switch (event->type()) {
    case QEvent::ShortcutOverride: // comes before each press, also before that of a command
        keyDown(*static_cast<QKeyEvent*>(event));
        break;
    case QEvent::KeyRelease: {
        const auto& release = *static_cast<QKeyEvent*>(event);
        if (!release.isAutoRepeat() && idOf(release) == heldKey) keyUp(); // on Wayland repeats have some, too
        break;
    }
    case QEvent::FocusOut: keyUp(); break; // the release will go elsewhere
    default: break;
    }
    return false;
}

} // namespace platform
