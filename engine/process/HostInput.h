#pragma once

#include "engine/process/HostKeyNames.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace cobaltine {

class Terminal;

// Keys and texts from a host that has a front end of its own, sent as a view sends them. The caller holds the
// terminal's lock.

/// A key as the web's UI Events tell it. The numbers are part of the interface, for hosts in other languages.
struct HostKeyEvent {
    HostKey names;
    std::uint32_t modifiers = 0; ///< the bits of `KittyKeyboardModifier`
    std::uint32_t type = 1;      ///< a press, a repeated one (2) or a release (3)
    /// What the key types. Leave it empty for a chord with Control or Alt: without the kitty protocol text
    /// wins over both.
    std::string text = {};
    // Characters of the same key, 0 where there is none.
    std::uint32_t shiftedKey = 0;
    std::uint32_t baseLayoutKey = 0; ///< on a US keyboard
    bool composing = false;
    bool backspaceSendsControlH = false;
};

enum class HostKeyResult : std::uint8_t {
    notHandled = 0, ///< the key types a text, which the host sends when it comes
    sent = 1,
    nothingToSend = 2,
};

HostKeyResult sendHostKey(Terminal& terminal, const HostKeyEvent& event);
/// False when there is nothing to send.
bool sendHostText(Terminal& terminal, std::string_view text);
/// False, and nothing sent, when the text could act by itself, unless that is allowed: then it goes out in a
/// harmless form.
bool sendHostTextPaste(Terminal& terminal, std::string_view text, bool allowUnsafe);

} // namespace cobaltine
