/*
 * Finds out from a platform key event which functional key it is, what its place types on a US
 * keyboard, and which modifier key went up or down. Functional keys are looked for by key code on
 * the keypad first, then by the character that stands for them. The US characters come from
 * strings indexed by key code, so the layout in use has no influence on them. A modifier key is
 * known by its code, and its state is read from the modifiers of the event.
 */
#include "engine/process/KeyRecognition.h"

#include "engine/process/KeyText.h"

#include <algorithm>

namespace cobaltine {

namespace {

using platform::KeyCode;
using platform::KeyModifier;
using platform::KeyModifiers;
using Key = KittyFunctionalKey;

// Matched by key code, because the character of a keypad digit does not tell it from the same
// digit in the top row.
struct KeypadKey {
    KeyCode code;
    Key key;
};

constexpr KeypadKey keypadKeys[] = {
    {KeyCode::keypadDecimal, Key::keypadDecimal},
    {KeyCode::keypadMultiply, Key::keypadMultiply},
    {KeyCode::keypadAdd, Key::keypadAdd},
    {KeyCode::keypadBegin, Key::keypadBegin},
    {KeyCode::keypadDivide, Key::keypadDivide},
    {KeyCode::keypadEnter, Key::keypadEnter},
    {KeyCode::keypadSubtract, Key::keypadSubtract},
    {KeyCode::keypadEqual, Key::keypadEqual},
    {KeyCode::keypad0, Key::keypad0},
    {KeyCode::keypad1, Key::keypad1},
    {KeyCode::keypad2, Key::keypad2},
    {KeyCode::keypad3, Key::keypad3},
    {KeyCode::keypad4, Key::keypad4},
    {KeyCode::keypad5, Key::keypad5},
    {KeyCode::keypad6, Key::keypad6},
    {KeyCode::keypad7, Key::keypad7},
    {KeyCode::keypad8, Key::keypad8},
    {KeyCode::keypad9, Key::keypad9},
};

// onKeypad is the key to report when the same character comes from the keypad, and is empty where
// the table knows no such key.
struct CharacterKey {
    char32_t character;
    Key key;
    std::optional<Key> onKeypad = std::nullopt;
};

/// Beside F1 to F35.
constexpr CharacterKey characterKeys[] = {
    {platform::KeyCharacter::up, Key::up, Key::keypadUp},
    {platform::KeyCharacter::down, Key::down, Key::keypadDown},
    {platform::KeyCharacter::left, Key::left, Key::keypadLeft},
    {platform::KeyCharacter::right, Key::right, Key::keypadRight},
    {platform::KeyCharacter::insert, Key::insert, Key::keypadInsert},
    {platform::KeyCharacter::deleteForward, Key::deleteKey, Key::keypadDelete},
    {platform::KeyCharacter::home, Key::home, Key::keypadHome},
    {platform::KeyCharacter::end, Key::end, Key::keypadEnd},
    {platform::KeyCharacter::pageUp, Key::pageUp, Key::keypadPageUp},
    {platform::KeyCharacter::pageDown, Key::pageDown, Key::keypadPageDown},
    {platform::KeyCharacter::printScreen, Key::printScreen},
    {platform::KeyCharacter::scrollLock, Key::scrollLock},
    {platform::KeyCharacter::pause, Key::pause},
    {platform::KeyCharacter::menu, Key::menu},
};

// own is the bit of this very key, bothSides the bits of the left and right one together, and
// either the bit that does not tell the side.
struct ModifierKey {
    KeyCode code;
    Key key;
    KeyModifier own;
    KeyModifiers bothSides;
    KeyModifier either;
};

constexpr KeyModifiers shifts{KeyModifier::leftShift, KeyModifier::rightShift};
constexpr KeyModifiers controls{KeyModifier::leftControl, KeyModifier::rightControl};
constexpr KeyModifiers options{KeyModifier::leftOption, KeyModifier::rightOption};
constexpr KeyModifiers commands{KeyModifier::leftCommand, KeyModifier::rightCommand};

// Caps Lock has no sides, so all three fields hold the same bit, and its state is whether that bit
// is set.
constexpr ModifierKey modifierKeys[] = {
    {KeyCode::rightCommand, Key::rightSuper, KeyModifier::rightCommand, commands, KeyModifier::command},
    {KeyCode::leftCommand, Key::leftSuper, KeyModifier::leftCommand, commands, KeyModifier::command},
    {KeyCode::leftShift, Key::leftShift, KeyModifier::leftShift, shifts, KeyModifier::shift},
    {KeyCode::capsLock, Key::capsLock, KeyModifier::capsLock, KeyModifier::capsLock, KeyModifier::capsLock},
    {KeyCode::leftOption, Key::leftAlt, KeyModifier::leftOption, options, KeyModifier::option},
    {KeyCode::leftControl, Key::leftControl, KeyModifier::leftControl, controls, KeyModifier::control},
    {KeyCode::rightShift, Key::rightShift, KeyModifier::rightShift, shifts, KeyModifier::shift},
    {KeyCode::rightOption, Key::rightAlt, KeyModifier::rightOption, options, KeyModifier::option},
    {KeyCode::rightControl, Key::rightControl, KeyModifier::rightControl, controls, KeyModifier::control},
};

// Relies on the four arrow codes lying side by side, with left the lowest and up the highest.
bool isArrow(KeyCode code) {
    return code >= KeyCode::left && code <= KeyCode::up;
}

std::optional<char32_t> characterAt(KeyCode code, std::u32string_view characters) {
    // In the strings a space marks a place without a character, so the space bar itself has to be
    // answered before the lookup.
    if (code == KeyCode::space) return U' ';
    const auto index = static_cast<std::size_t>(code);
    // Codes beyond the end of the string have no character either.
    if (index >= characters.size() || characters[index] == U' ') return std::nullopt;
    return characters[index];
}

} // namespace

std::optional<Key> functionalKey(const platform::KeyEvent& event) {
    // The keypad is settled before any character is looked at, so keypadEnter and the digits keep
    // their own keys.
    const auto* keypad = std::ranges::find(keypadKeys, event.code, &KeypadKey::code);
    if (keypad != std::end(keypadKeys)) return keypad->key;

    const char32_t character = firstScalar(event.charactersIgnoringModifiers).value_or(0);
    // The offset carries over from one enumeration to the other, which needs F1 to F35 to be
    // consecutive in both: the character of F5 lies 4 above that of F1 and gives Key::f1 + 4.
    if (character >= platform::KeyCharacter::f1 && character <= platform::KeyCharacter::f35)
        return static_cast<Key>(static_cast<char32_t>(Key::f1) + character - platform::KeyCharacter::f1);

    const auto* found = std::ranges::find(characterKeys, character, &CharacterKey::character);
    if (found == std::end(characterKeys)) return std::nullopt;
    // The numericPad modifier does not count for the arrow keys' own codes. Home with that
    // modifier becomes keypadHome, while an arrow key with it stays an arrow.
    const bool isOnKeypad = event.modifiers.contains(KeyModifier::numericPad) && !isArrow(event.code);
    // Keys without a keypad twin, such as Pause, stay what they are even with the modifier.
    return isOnKeypad && found->onKeypad ? found->onKeypad : found->key;
}

std::optional<char32_t> baseLayoutKey(KeyCode code) {
    return characterAt(code, platform::usCharacters);
}

std::optional<char32_t> shiftedBaseLayoutKey(KeyCode code) {
    return characterAt(code, platform::usShiftedCharacters);
}

std::optional<ModifierKeyChange> modifierKeyChange(const platform::KeyEvent& event) {
    const auto* found = std::ranges::find(modifierKeys, event.code, &ModifierKey::code);
    if (found == std::end(modifierKeys)) return std::nullopt;
    // If left Shift goes up while right Shift is held, the general shift bit stays set, but the
    // side bits are known and leftShift is missing, so the key is up. Where an event has no side
    // bit at all, the general bit decides.
    const bool isSideKnown = event.modifiers.intersects(found->bothSides);
    return ModifierKeyChange{found->key, event.modifiers.contains(isSideKnown ? found->own : found->either)};
}

} // namespace cobaltine
