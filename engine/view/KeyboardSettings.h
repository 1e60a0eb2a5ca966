#pragma once

#include "engine/process/TerminalKeyboardHost.h"
#include "platform/KeyEvent.h"

#include <functional>

namespace cobaltine {

/// How a view's user wants the keys. Each change counts from the next key on.
struct KeyboardSettings {
    bool optionAsMetaKey = true; ///< Alt sends an escape before what the key types without it
    OptionMetaSide optionAsMetaSide = OptionMetaSide::both;
    /// Where Alt types characters, it is Meta at least for keys that type none.
    bool optionAsMetaKeyForFunctionalKeys = false;
    bool backspaceSendsControlH = false;
    /// Whether a chord with Super is for the program, where that asked for the kitty keyboard protocol.
    std::function<bool(const platform::KeyEvent&)> shouldSendCommandKeyToTerminal;
};

} // namespace cobaltine
