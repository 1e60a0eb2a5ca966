/*
 * Translates Linux key numbers into this program's key codes by binary search in a table sorted by
 * Linux number. Numbers without an entry are shifted past the named codes, so different keys stay
 * distinct. While the keypad navigates, its digits and decimal key bypass the table and get such
 * shifted codes too, except for the 5, which has a named code.
 */
#include "platform/KeyCode.h"

#include <algorithm>
#include <iterator>
#include <linux/input-event-codes.h>

namespace platform {

namespace {

using enum KeyCode;

struct Entry {
    std::uint16_t linuxCode;
    KeyCode code;
};

// Keep the order of the Linux numbers when adding a key, not that of the key codes.
constexpr Entry entries[] = {
    {KEY_ESC, escape},
    {KEY_1, digit1},
    {KEY_2, digit2},
    {KEY_3, digit3},
    {KEY_4, digit4},
    {KEY_5, digit5},
    {KEY_6, digit6},
    {KEY_7, digit7},
    {KEY_8, digit8},
    {KEY_9, digit9},
    {KEY_0, digit0},
    {KEY_MINUS, minus},
    {KEY_EQUAL, equal},
    {KEY_BACKSPACE, backspace},
    {KEY_TAB, tab},
    {KEY_Q, q},
    {KEY_W, w},
    {KEY_E, e},
    {KEY_R, r},
    {KEY_T, t},
    {KEY_Y, y},
    {KEY_U, u},
    {KEY_I, i},
    {KEY_O, o},
    {KEY_P, p},
    {KEY_LEFTBRACE, leftBracket},
    {KEY_RIGHTBRACE, rightBracket},
    {KEY_ENTER, enter},
    {KEY_LEFTCTRL, leftControl},
    {KEY_A, a},
    {KEY_S, s},
    {KEY_D, d},
    {KEY_F, f},
    {KEY_G, g},
    {KEY_H, h},
    {KEY_J, j},
    {KEY_K, k},
    {KEY_L, l},
    {KEY_SEMICOLON, semicolon},
    {KEY_APOSTROPHE, apostrophe},
    {KEY_GRAVE, grave},
    {KEY_LEFTSHIFT, leftShift},
    {KEY_BACKSLASH, backslash},
    {KEY_Z, z},
    {KEY_X, x},
    {KEY_C, c},
    {KEY_V, v},
    {KEY_B, b},
    {KEY_N, n},
    {KEY_M, m},
    {KEY_COMMA, comma},
    {KEY_DOT, period},
    {KEY_SLASH, slash},
    {KEY_RIGHTSHIFT, rightShift},
    {KEY_KPASTERISK, keypadMultiply},
    {KEY_LEFTALT, leftOption},
    {KEY_SPACE, space},
    {KEY_CAPSLOCK, capsLock},
    {KEY_KP7, keypad7},
    {KEY_KP8, keypad8},
    {KEY_KP9, keypad9},
    {KEY_KPMINUS, keypadSubtract},
    {KEY_KP4, keypad4},
    {KEY_KP5, keypad5},
    {KEY_KP6, keypad6},
    {KEY_KPPLUS, keypadAdd},
    {KEY_KP1, keypad1},
    {KEY_KP2, keypad2},
    {KEY_KP3, keypad3},
    {KEY_KP0, keypad0},
    {KEY_KPDOT, keypadDecimal},
    {KEY_KPENTER, keypadEnter},
    {KEY_RIGHTCTRL, rightControl},
    {KEY_KPSLASH, keypadDivide},
    {KEY_RIGHTALT, rightOption},
    {KEY_UP, up},
    {KEY_LEFT, left},
    {KEY_RIGHT, right},
    {KEY_DOWN, down},
    {KEY_KPEQUAL, keypadEqual},
    {KEY_LEFTMETA, leftCommand},
    {KEY_RIGHTMETA, rightCommand},
};
// The binary search would miss keys in an unsorted table, so a misplaced entry stops the build.
static_assert(std::ranges::is_sorted(entries, {}, &Entry::linuxCode));

// The highest named code is 126, so a shifted number can't meet one: KEY_F1 is 59 and becomes 187.
constexpr std::uint16_t firstUnnamed = 128;

// The range from KEY_KP7 to KEY_KPDOT covers the digits and the decimal key, but minus and plus
// lie among them and keep their meaning.
bool navigates(std::uint16_t linuxCode) {
    return linuxCode >= KEY_KP7 && linuxCode <= KEY_KPDOT && linuxCode != KEY_KPMINUS &&
           linuxCode != KEY_KPPLUS;
}

} // namespace

KeyCode keyCodeFromLinux(std::uint16_t linuxCode, KeypadUse keypad) {
    const bool isNavigation = keypad == KeypadUse::navigation && navigates(linuxCode);
    if (isNavigation && linuxCode == KEY_KP5) return keypadBegin;
    const auto* entry = std::ranges::lower_bound(entries, linuxCode, {}, &Entry::linuxCode);
    // lower_bound gives the first entry not below the number, which may be a different key or the
    // end. KEY_KP7 is 71: as a digit it gives keypad7, while navigating 128 + 71 = 199.
    if (!isNavigation && entry != std::end(entries) && entry->linuxCode == linuxCode) return entry->code;
    return static_cast<KeyCode>(firstUnnamed + linuxCode);
}

} // namespace platform
