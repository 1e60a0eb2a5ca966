#include "app/sessions/TypedInput.h"

#include "engine/process/KittyKeyEncoder.h"

namespace tidewell {

std::optional<std::string> plainBytes(const cobaltine::TerminalKeyEvent& key) {
    if (key.event.eventType == cobaltine::KittyKeyboardEventType::release) return std::nullopt;
    return cobaltine::encodeKittyKey(key.event, {});
}

} // namespace tidewell
