/*
 * Packs the input modes of a terminal into one number and unpacks the part that key encoding
 * needs. The two functions must agree on the place of each bit.
 */
#include "engine/process/HostInputModes.h"

#include "engine/terminal/Terminal.h"

namespace cobaltine {

// Application cursor keys and Backspace mode together, with no other mode, give 0x10001.
std::uint32_t hostInputModes(const Terminal& terminal) {
    const TerminalModes& modes = terminal.modes;
    return std::uint32_t{modes.applicationCursor} | std::uint32_t{modes.applicationKeypad} << 1 |
           std::uint32_t{modes.bracketedPaste} << 2 | std::uint32_t{modes.kittyPasteEvents} << 3 |
           std::uint32_t{terminal.keyboardEnhancementFlags().raw()} << 8 |
           std::uint32_t{modes.backarrowKey} << 16;
}

// The mask keeps the five kitty flags in bits 8 to 12. The two paste bits have no part in key
// encoding and are dropped: 0x10105 gives flags 1, application cursor and Backspace mode.
TerminalKeyboardModes keyboardModes(std::uint32_t hostInputModes) {
    return {.kittyFlags = KittyKeyboardFlags::fromRaw(static_cast<std::uint8_t>(hostInputModes >> 8 & 0x1F)),
            .applicationCursor = (hostInputModes & 1) != 0,
            .applicationKeypad = (hostInputModes >> 1 & 1) != 0,
            .backarrowKeyMode = (hostInputModes >> 16 & 1) != 0};
}

} // namespace cobaltine
