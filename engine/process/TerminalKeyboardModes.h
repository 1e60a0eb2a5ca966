#pragma once

#include "engine/process/KittyKeyboardFlags.h"

#include <cstdint>

namespace cobaltine {

/// The modes of a terminal that decide what its keys send.
struct TerminalKeyboardModes {
    KittyKeyboardFlags kittyFlags; ///< none: keys send what they always sent
    bool applicationCursor = false;
    bool applicationKeypad = false;
    bool backarrowKeyMode = false; ///< Backspace sends 08 instead of 7F

    bool operator==(const TerminalKeyboardModes&) const = default;
};

} // namespace cobaltine
