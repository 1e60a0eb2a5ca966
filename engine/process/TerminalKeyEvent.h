#pragma once

#include "engine/process/HostKeyNames.h"
#include "engine/process/KittyKeyEvent.h"

#include <cstdint>
#include <optional>
#include <string>
#include <utility>

namespace cobaltine {

/// The key behind bytes on their way to the program, for a host that passes keys on instead of bytes.
struct TerminalKeyEvent {
    KittyKeyEvent event;
    bool backspaceSendsControlH = false; ///< the host's setting when the key was pressed

    HostKey hostKey() const { return cobaltine::hostKey(event.key); }
    bool isText() const { return std::holds_alternative<std::monostate>(event.key); }
    std::uint32_t modifiers() const { return event.modifiers.raw(); }
    std::uint32_t eventType() const { return std::to_underlying(event.eventType); }
    const std::string& text() const { return event.text; }
    std::uint32_t shiftedKey() const { return event.shiftedKey.value_or(0); }
    std::uint32_t baseLayoutKey() const { return event.baseLayoutKey.value_or(0); }
    bool composing() const { return event.composing; }
};

} // namespace cobaltine
