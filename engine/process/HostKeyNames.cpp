/*
 * Translates between the key names of web events and the kitty protocol's functional keys, in both
 * directions, from three constant tables. Towards a key, names of navigation on the keypad are
 * tried first, then the code, then the name. Towards names, the tables are searched by key in an
 * order that leads back to the same key. A character key has no table entry and goes by its text.
 */
#include "engine/process/HostKeyNames.h"

#include "platform/Text.h"

#include <algorithm>
#include <span>

namespace cobaltine {

namespace {

using enum KittyFunctionalKey;

// One row serves both directions: find searches by name, hostKey by key.
struct Name {
    std::string_view name;
    KittyFunctionalKey key;
};

// Names that do not tell the side stand for the left key, apart from "AltGraph". "Meta" and
// "Super" share leftSuper; the way back gives "MetaLeft" for it, as codeNames is searched before
// this table.
constexpr Name keyNames[] = {
    {"Escape", escape},
    {"Pause", pause},
    {"Enter", enter},
    {"ContextMenu", menu},
    {"Tab", tab},
    {"Shift", leftShift},
    {"Backspace", backspace},
    {"Control", leftControl},
    {"Insert", insert},
    {"Alt", leftAlt},
    {"Delete", deleteKey},
    {"Meta", leftSuper},
    {"ArrowUp", up},
    {"Super", leftSuper},
    {"ArrowDown", down},
    {"Hyper", leftHyper},
    {"ArrowLeft", left},
    {"AltGraph", rightAlt},
    {"ArrowRight", right},
    {"MediaPlay", mediaPlay},
    {"Home", home},
    {"MediaPause", mediaPause},
    {"End", end},
    {"MediaPlayPause", mediaPlayPause},
    {"PageUp", pageUp},
    {"MediaStop", mediaStop},
    {"PageDown", pageDown},
    {"MediaFastForward", mediaFastForward},
    {"CapsLock", capsLock},
    {"MediaRewind", mediaRewind},
    {"NumLock", numLock},
    {"MediaTrackNext", mediaTrackNext},
    {"ScrollLock", scrollLock},
    {"MediaTrackPrevious", mediaTrackPrevious},
    {"PrintScreen", printScreen},
    {"AudioVolumeDown", volumeDown},
    {"AudioVolumeUp", volumeUp},
    {"AudioVolumeMute", volumeMute},
    {"F1", f1},
    {"F2", f2},
    {"F3", f3},
    {"F4", f4},
    {"F5", f5},
    {"F6", f6},
    {"F7", f7},
    {"F8", f8},
    {"F9", f9},
    {"F10", f10},
    {"F11", f11},
    {"F12", f12},
    {"F13", f13},
    {"F14", f14},
    {"F15", f15},
    {"F16", f16},
    {"F17", f17},
    {"F18", f18},
    {"F19", f19},
    {"F20", f20},
    {"F21", f21},
    {"F22", f22},
    {"F23", f23},
    {"F24", f24},
    {"F25", f25},
    {"F26", f26},
    {"F27", f27},
    {"F28", f28},
    {"F29", f29},
    {"F30", f30},
    {"F31", f31},
    {"F32", f32},
    {"F33", f33},
    {"F34", f34},
    {"F35", f35},
};

/// Keys that the place on the keyboard tells apart.
constexpr Name codeNames[] = {
    {"Numpad0", keypad0},
    {"Numpad1", keypad1},
    {"Numpad2", keypad2},
    {"Numpad3", keypad3},
    {"Numpad4", keypad4},
    {"Numpad5", keypad5},
    {"Numpad6", keypad6},
    {"Numpad7", keypad7},
    {"Numpad8", keypad8},
    {"Numpad9", keypad9},
    {"NumpadDecimal", keypadDecimal},
    {"NumpadDivide", keypadDivide},
    {"NumpadMultiply", keypadMultiply},
    {"NumpadSubtract", keypadSubtract},
    {"NumpadAdd", keypadAdd},
    {"NumpadEnter", keypadEnter},
    {"NumpadEqual", keypadEqual},
    {"NumpadComma", keypadSeparator},
    {"ShiftLeft", leftShift},
    {"ShiftRight", rightShift},
    {"ControlLeft", leftControl},
    {"ControlRight", rightControl},
    {"AltLeft", leftAlt},
    {"AltRight", rightAlt},
    {"MetaLeft", leftSuper},
    {"MetaRight", rightSuper},
};

// The name is one that a key outside the keypad has too, so functionalKey looks here only when the
// code begins with "Numpad". The code is used on the way back.
struct KeypadName {
    std::string_view name;
    KittyFunctionalKey key;
    std::string_view code;
};

/// What the keypad does while it navigates: the names of other keys, with codes of its own.
constexpr KeypadName keypadNames[] = {
    {"ArrowLeft", keypadLeft, "Numpad4"}, {"ArrowRight", keypadRight, "Numpad6"},
    {"ArrowUp", keypadUp, "Numpad8"},     {"ArrowDown", keypadDown, "Numpad2"},
    {"PageUp", keypadPageUp, "Numpad9"},  {"PageDown", keypadPageDown, "Numpad3"},
    {"Home", keypadHome, "Numpad7"},      {"End", keypadEnd, "Numpad1"},
    {"Insert", keypadInsert, "Numpad0"},  {"Delete", keypadDelete, "NumpadDecimal"},
    {"Clear", keypadBegin, "Numpad5"},
};

std::optional<KittyFunctionalKey> find(std::span<const Name> names, std::string_view name) {
    const auto found = std::ranges::find(names, name, &Name::name);
    return found == names.end() ? std::nullopt : std::optional(found->key);
}

// For keypadLeft this gives "ArrowLeft" with "Numpad4", which functionalKey turns into keypadLeft
// again.
HostKey hostKey(KittyFunctionalKey key) {
    for (const KeypadName& each : keypadNames) {
        if (each.key == key) return {std::string(each.name), std::string(each.code)};
    }
    // Codes go first because they keep the side: rightAlt becomes "AltRight" and not "AltGraph".
    for (const std::span<const Name> names :
         {std::span<const Name>(codeNames), std::span<const Name>(keyNames)}) {
        const auto found = std::ranges::find(names, key, &Name::key);
        // The one name fills both fields, so functionalKey finds it whether it belongs to the
        // table of codes or to that of names.
        if (found != names.end()) return {std::string(found->name), std::string(found->name)};
    }
    // Reached by keys that stand in no table, such as isoLevel5Shift.
    return {};
}

} // namespace

std::optional<KittyFunctionalKey> functionalKey(const HostKey& names) {
    // This must come before the search by code, which would take "Numpad4" for the digit even when
    // the key means "ArrowLeft". With the name "4" nothing is found here, and the code then gives
    // keypad4.
    if (names.code.starts_with("Numpad")) {
        const auto* keypad = std::ranges::find(keypadNames, names.key, &KeypadName::name);
        if (keypad != std::end(keypadNames)) return keypad->key;
    }
    // The code decides before the name, so "Shift" with "ShiftRight" is rightShift, where the name
    // alone would give leftShift. A code such as "KeyA" is not in the table and leaves the answer
    // to the name; "a" is not there either, so the result is none.
    const auto byCode = find(codeNames, names.code);
    return byCode ? byCode : find(keyNames, names.key);
}

HostKey hostKey(const KittyKey& key) {
    if (const auto* functional = std::get_if<KittyFunctionalKey>(&key)) return hostKey(*functional);
    HostKey names;
    // A character fills just the name, and the code stays empty. A key that is neither kind leaves
    // both empty.
    if (const auto* character = std::get_if<char32_t>(&key)) platform::appendScalar(names.key, *character);
    return names;
}

} // namespace cobaltine
