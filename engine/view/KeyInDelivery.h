#pragma once

#include "engine/process/TerminalKeyEvent.h"

#include <optional>

namespace cobaltine {

/// The key whose bytes are on their way to the program.
struct KeyInDelivery {
    std::optional<TerminalKeyEvent> event; ///< none for a key that typed plain text
    bool isRepeat = false;                 ///< it is held down
    /// Not for modifier keys and releases, of which programs may want to hear, too.
    bool isPress = true;
};

} // namespace cobaltine
