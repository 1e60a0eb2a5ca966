#include "app/sessions/TypedInput.h"

#include "engine/process/KittyKeyEncoder.h"

namespace tidewell {

std::optional<std::string> plainBytes(const cobaltine::TerminalKeyEvent& key,
                                      cobaltine::TerminalKeyboardModes modes) {
    if (key.event.eventType == cobaltine::KittyKeyboardEventType::release) return std::nullopt;
    modes.kittyFlags = {};
    return cobaltine::encodeKittyKey(key.event, modes);
}

} // namespace tidewell
