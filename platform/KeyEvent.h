#pragma once

#include "platform/KeyCode.h"
#include "platform/OptionSet.h"

#include <cstdint>
#include <string>

namespace platform {

/// Alt is Option, Super is Command. An Alt that types characters (AltGr) is no modifier here, and no event
/// tells of it.
enum class KeyModifier : std::uint16_t {
    shift = 0x0001,
    control = 0x0002,
    option = 0x0004,
    command = 0x0008,
    capsLock = 0x0010,
    numericPad = 0x0020, ///< the key stands on the keypad
    function = 0x0040,   ///< the key has a `KeyCharacter`
    numLock = 0x0080,    ///< told of keys on the keypad only
    // Which of the two keys is held, where that is known; the plain flag is set as well.
    leftShift = 0x0100,
    rightShift = 0x0200,
    leftControl = 0x0400,
    rightControl = 0x0800,
    leftOption = 0x1000,
    rightOption = 0x2000,
    leftCommand = 0x4000,
    rightCommand = 0x8000,
};
using KeyModifiers = OptionSet<KeyModifier>;

/// What stands in the texts of a key that types none.
namespace KeyCharacter {

inline constexpr char32_t up = 0xF700;
inline constexpr char32_t down = 0xF701;
inline constexpr char32_t left = 0xF702;
inline constexpr char32_t right = 0xF703;
inline constexpr char32_t f1 = 0xF704; ///< and so on up to F35
inline constexpr char32_t f35 = 0xF726;
inline constexpr char32_t insert = 0xF727;
inline constexpr char32_t deleteForward = 0xF728;
inline constexpr char32_t home = 0xF729;
inline constexpr char32_t end = 0xF72B;
inline constexpr char32_t pageUp = 0xF72C;
inline constexpr char32_t pageDown = 0xF72D;
inline constexpr char32_t printScreen = 0xF72E;
inline constexpr char32_t scrollLock = 0xF72F;
inline constexpr char32_t pause = 0xF730;
inline constexpr char32_t menu = 0xF735;

constexpr bool contains(char32_t scalar) {
    return scalar >= 0xF700 && scalar <= 0xF7FF;
}

} // namespace KeyCharacter

/// A key that went down or up, or a change of the modifiers, free of any toolkit. Texts are UTF-8, and empty
/// when the key has none. Backspace's text is U+007F.
struct KeyEvent {
    enum class Type : std::uint8_t { down, up, flagsChanged };

    Type type = Type::down;
    KeyCode code{};
    std::string characters;                  ///< with all modifiers
    std::string charactersIgnoringModifiers; ///< with Shift at most
    std::string plainCharacters;             ///< what the key types with no modifier held
    std::string shiftedCharacters;           ///< what it types with Shift alone
    KeyModifiers modifiers;                  ///< after the change
    bool isRepeat = false;
};

} // namespace platform
