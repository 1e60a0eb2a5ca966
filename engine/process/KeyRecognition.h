#pragma once

#include "engine/process/KittyKeyEvent.h"
#include "platform/KeyEvent.h"

#include <optional>

namespace cobaltine {

/// The key of an event when it types no character, or stands on the keypad. Return, Tab, Backspace and Escape
/// have a character.
std::optional<KittyFunctionalKey> functionalKey(const platform::KeyEvent& event);

/// What the key types on a US keyboard without modifiers.
std::optional<char32_t> baseLayoutKey(platform::KeyCode code);
/// The same with Shift.
std::optional<char32_t> shiftedBaseLayoutKey(platform::KeyCode code);

struct ModifierKeyChange {
    KittyFunctionalKey key;
    bool isDown;
};
/// Which modifier key a change of the modifiers comes from.
std::optional<ModifierKeyChange> modifierKeyChange(const platform::KeyEvent& event);

} // namespace cobaltine
