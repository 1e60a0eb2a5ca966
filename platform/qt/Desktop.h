#pragma once

#include "platform/KeyEvent.h"
#include "platform/Time.h"

#include <functional>
#include <string>

class QWidget;

namespace platform {

/// What a widget asks of the desktop around it. Tests and embedders put functions of their own in their
/// places. On the main thread.
struct Desktop {
    std::function<void()> beep;
    /// Exactly this address, in the program that is meant for it. False when there is none.
    std::function<bool(const std::string& address)> open;
    /// Whether the user wants no movement on the screen.
    std::function<bool()> reducesMotion;
    std::function<Duration()> uptime;
    std::function<KeyModifiers()> heldModifiers;

    static Desktop system();
};

/// Has the taskbar point at a window that the person doesn't work with.
void askForAttention(QWidget& window);

} // namespace platform
