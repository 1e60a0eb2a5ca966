/*
 * Turns keys, typed text and pastes from a host into input for the program, by the modes the
 * terminal has at that moment. A key is first resolved to a KittyKey; together with its text and
 * modifiers it goes through encodeKittyKey, and the bytes go to the terminal as user input. Typed
 * text takes the same way without a key, while a paste is left to the terminal. An empty encoding
 * means that there is nothing to send.
 */
#include "engine/process/HostInput.h"

#include "engine/model/CellArena.h"
#include "engine/model/GraphemeBreaker.h"
#include "engine/process/HostInputModes.h"
#include "engine/process/KeyText.h"
#include "engine/process/KittyKeyEncoder.h"
#include "engine/reports/PromptClicks.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

namespace {

// Numbers that are no Unicode scalar, such as 0xD800 or 0x110000, count as missing, just like 0.
std::optional<char32_t> scalarOf(std::uint32_t number) {
    return number != 0 && isUnicodeScalar(number) ? std::optional<char32_t>(number) : std::nullopt;
}

/// None for a key that only types its text.
std::optional<KittyKey> keyOf(const HostKeyEvent& event, const TerminalKeyboardModes& modes) {
    // Named keys count with or without modifiers; the conditions below are for character keys.
    if (const auto functional = functionalKey(event.names)) return *functional;
    using enum KittyKeyboardModifier;
    const auto modifiers = KittyKeyboardModifiers::fromRaw(static_cast<std::uint8_t>(event.modifiers));
    // Shift alone is not enough: without kitty flags, Shift with "A" gives no key, and the host's
    // text does the work.
    const bool isReported = !modes.kittyFlags.isEmpty() || modifiers.intersects({alt, ctrl, super});
    const std::string& name = event.names.key;
    // A name is a character only if its first character fills it: "a" passes, "Dead" does not.
    if (!isReported || name.empty() || firstCharacterLength(name) != name.size()) return std::nullopt;
    return *firstScalar(name);
}

bool send(Terminal& terminal, const KittyKeyEvent& event, const TerminalKeyboardModes& modes) {
    const std::string bytes = encodeKittyKey(event, modes);
    if (bytes.empty()) return false;
    sendUserInput(terminal, {reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
    return true;
}

} // namespace

HostKeyResult sendHostKey(Terminal& terminal, const HostKeyEvent& event) {
    using enum HostKeyResult;
    // The number comes from outside, so it is checked before the cast to the enumeration: 0 and 4
    // end here.
    if (event.type < 1 || event.type > 3) return nothingToSend;
    const auto type = static_cast<KittyKeyboardEventType>(event.type);
    TerminalKeyboardModes modes = keyboardModes(hostInputModes(terminal));
    // The host can switch this on for one key, but cannot switch off what the program has set.
    modes.backarrowKeyMode |= event.backspaceSendsControlH;
    const std::optional<KittyKey> key = keyOf(event, modes);
    // A press or repeat without a key is left for the text that follows; a release has no such
    // text.
    if (!key) return type == KittyKeyboardEventType::release ? nothingToSend : notHandled;
    const KittyKeyEvent known{.key = *key,
                              .modifiers =
                                  KittyKeyboardModifiers::fromRaw(static_cast<std::uint8_t>(event.modifiers)),
                              .eventType = type,
                              .text = event.text,
                              .shiftedKey = scalarOf(event.shiftedKey),
                              .baseLayoutKey = scalarOf(event.baseLayoutKey),
                              .composing = event.composing};
    return send(terminal, known, modes) ? sent : nothingToSend;
}

bool sendHostText(Terminal& terminal, std::string_view text) {
    TerminalKeyboardModes modes = keyboardModes(hostInputModes(terminal));
    modes.backarrowKeyMode = false;
    // With no key set the encoder returns the text itself, or its character codes if the program
    // asked for all keys along with their text.
    return send(terminal, {.text = std::string(text)}, modes);
}

bool sendHostTextPaste(Terminal& terminal, std::string_view text, bool allowUnsafe) {
    return terminal.paste({.text = std::string(text), .snapshot = {}}, allowUnsafe) ==
           TerminalPasteResult::textSent;
}

} // namespace cobaltine
