#pragma once

#include "platform/OptionSet.h"

#include <cstdint>
#include <optional>
#include <string>
#include <variant>

namespace cobaltine {

/// Keys that the kitty keyboard protocol knows by a number instead of a character. The encoder relies on the
/// order.
enum class KittyFunctionalKey : std::uint8_t {
    escape,
    enter,
    tab,
    backspace,
    insert,
    deleteKey,
    up,
    down,
    left,
    right,
    home,
    end,
    pageUp,
    pageDown,
    f1,
    f2,
    f3,
    f4,
    f5,
    f6,
    f7,
    f8,
    f9,
    f10,
    f11,
    f12,
    f13,
    f14,
    f15,
    f16,
    f17,
    f18,
    f19,
    f20,
    f21,
    f22,
    f23,
    f24,
    f25,
    f26,
    f27,
    f28,
    f29,
    f30,
    f31,
    f32,
    f33,
    f34,
    f35,
    menu,
    capsLock,
    scrollLock,
    numLock,
    printScreen,
    pause,
    keypad0,
    keypad1,
    keypad2,
    keypad3,
    keypad4,
    keypad5,
    keypad6,
    keypad7,
    keypad8,
    keypad9,
    keypadDecimal,
    keypadDivide,
    keypadMultiply,
    keypadSubtract,
    keypadAdd,
    keypadEnter,
    keypadEqual,
    keypadSeparator,
    keypadLeft,
    keypadRight,
    keypadUp,
    keypadDown,
    keypadPageUp,
    keypadPageDown,
    keypadHome,
    keypadEnd,
    keypadInsert,
    keypadDelete,
    keypadBegin,
    mediaPlay,
    mediaPause,
    mediaPlayPause,
    mediaReverse,
    mediaStop,
    mediaFastForward,
    mediaRewind,
    mediaTrackNext,
    mediaTrackPrevious,
    mediaRecord,
    volumeDown,
    volumeUp,
    volumeMute,
    leftShift,
    leftControl,
    leftAlt,
    leftSuper,
    leftHyper,
    leftMeta,
    rightShift,
    rightControl,
    rightAlt,
    rightSuper,
    rightHyper,
    rightMeta,
    isoLevel3Shift,
    isoLevel5Shift,
};

/// The bits that the protocol reports, always plus 1.
enum class KittyKeyboardModifier : std::uint8_t {
    shift = 1,
    alt = 2,
    ctrl = 4,
    super = 8,
    hyper = 16,
    meta = 32,
    capsLock = 64,
    numLock = 128,
};
using KittyKeyboardModifiers = platform::OptionSet<KittyKeyboardModifier>;

enum class KittyKeyboardEventType : std::uint8_t { press = 1, repeatPress = 2, release = 3 };

/// A character is the one that the key types without modifiers, in lower case. Text may come without any key.
using KittyKey = std::variant<std::monostate, char32_t, KittyFunctionalKey>;

/// A key as the kitty keyboard protocol sees it; also the encoder's input where no program asked for the
/// protocol.
struct KittyKeyEvent {
    KittyKey key{};
    KittyKeyboardModifiers modifiers{};
    KittyKeyboardEventType eventType = KittyKeyboardEventType::press;
    /// What the key types. Leave it empty for a chord with Control or Alt: without the protocol text wins
    /// over both.
    std::string text{};
    std::optional<char32_t> shiftedKey{};    ///< what the key types with Shift
    std::optional<char32_t> baseLayoutKey{}; ///< what it types on a US keyboard
    bool composing = false;                  ///< an input method was at work

    bool operator==(const KittyKeyEvent&) const = default;
};

} // namespace cobaltine
