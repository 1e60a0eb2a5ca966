#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

/// A key by its place on the keyboard, whatever the layout puts there; the names are those of a US keyboard.
///
/// Keys without a name here have codes from 128 on.
enum class KeyCode : std::uint16_t {
    a = 0,
    s = 1,
    d = 2,
    f = 3,
    h = 4,
    g = 5,
    z = 6,
    x = 7,
    c = 8,
    v = 9,
    b = 11,
    q = 12,
    w = 13,
    e = 14,
    r = 15,
    y = 16,
    t = 17,
    digit1 = 18,
    digit2 = 19,
    digit3 = 20,
    digit4 = 21,
    digit6 = 22,
    digit5 = 23,
    equal = 24,
    digit9 = 25,
    digit7 = 26,
    minus = 27,
    digit8 = 28,
    digit0 = 29,
    rightBracket = 30,
    o = 31,
    u = 32,
    leftBracket = 33,
    i = 34,
    p = 35,
    enter = 36,
    l = 37,
    j = 38,
    apostrophe = 39,
    k = 40,
    semicolon = 41,
    backslash = 42,
    comma = 43,
    slash = 44,
    n = 45,
    m = 46,
    period = 47,
    tab = 48,
    space = 49,
    grave = 50,
    backspace = 51,
    escape = 53,

    rightCommand = 54,
    leftCommand = 55,
    leftShift = 56,
    capsLock = 57,
    leftOption = 58,
    leftControl = 59,
    rightShift = 60,
    rightOption = 61,
    rightControl = 62,

    keypadDecimal = 65,
    keypadMultiply = 67,
    keypadAdd = 69,
    keypadBegin = 71, ///< the 5 of a keypad that navigates
    keypadDivide = 75,
    keypadEnter = 76,
    keypadSubtract = 78,
    keypadEqual = 81,
    keypad0 = 82,
    keypad1 = 83,
    keypad2 = 84,
    keypad3 = 85,
    keypad4 = 86,
    keypad5 = 87,
    keypad6 = 88,
    keypad7 = 89,
    keypad8 = 91,
    keypad9 = 92,

    left = 123,
    right = 124,
    down = 125,
    up = 126,
};

/// What the keys type on a US keyboard, by code, alone and with Shift. A blank where no such key is.
inline constexpr std::u32string_view usCharacters = U"asdfhgzxcv bqweryt123465=97-80]ou[ip lj'k;\\,/nm.  `";
inline constexpr std::u32string_view usShiftedCharacters =
    U"ASDFHGZXCV BQWERYT!@#$^%+(&_*)}OU{IP LJ\"K:|<?NM>  ~";
static_assert(usShiftedCharacters.size() == usCharacters.size());

enum class KeypadUse : std::uint8_t {
    digits,
    navigation, ///< Num Lock is off, or Shift is held
};

/// The code of a key that Linux knows by a number (KEY_A and so on; X11 and Wayland add 8 to it).
///
/// A key of the keypad changes its code with its use. Ask with the use at its press when it is released.
KeyCode keyCodeFromLinux(std::uint16_t linuxCode, KeypadUse keypad);

} // namespace platform
