#pragma once

#include "engine/process/KittyKeyEvent.h"
#include "engine/process/TerminalKeyboardModes.h"

#include <string>

namespace cobaltine {

/// The bytes that a terminal sends for a key: those of old, or what the kitty keyboard protocol makes of it.
/// None when the program is not to hear of the event.
std::string encodeKittyKey(const KittyKeyEvent& event, const TerminalKeyboardModes& modes);

} // namespace cobaltine
