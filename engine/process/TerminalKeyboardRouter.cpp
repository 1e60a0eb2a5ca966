#include "engine/process/TerminalKeyboardRouter.h"

#include "engine/model/GraphemeBreaker.h"
#include "engine/process/EscapeSequences.h"
#include "engine/process/KeyRecognition.h"
#include "engine/process/KeyText.h"
#include "engine/process/KittyKeyEncoder.h"
#include "platform/Characters.h"

#include <utility>

namespace cobaltine {

namespace {

using platform::KeyCode;
using platform::KeyEvent;
using platform::KeyModifier;
using Key = KittyFunctionalKey;
using Type = KittyKeyboardEventType;

Type pressType(const KeyEvent& event) {
    return event.isRepeat ? Type::repeatPress : Type::press;
}

bool hasControlAndOption(const KeyEvent& event) {
    return event.modifiers.contains({KeyModifier::control, KeyModifier::option});
}

/// Return, Tab, Backspace and Escape: keys with a character that is no text for Meta and Control.
std::optional<Key> specialKey(KeyCode code) {
    switch (code) {
    case KeyCode::enter: return Key::enter;
    case KeyCode::tab: return Key::tab;
    case KeyCode::backspace: return Key::backspace;
    case KeyCode::escape: return Key::escape;
    default: return std::nullopt;
    }
}

/// Those, and the keys that move.
std::optional<Key> editingKey(const KeyEvent& event) {
    if (const auto key = specialKey(event.code)) return key;
    switch (firstScalar(event.charactersIgnoringModifiers).value_or(0)) {
    case platform::KeyCharacter::up: return Key::up;
    case platform::KeyCharacter::down: return Key::down;
    case platform::KeyCharacter::left: return Key::left;
    case platform::KeyCharacter::right: return Key::right;
    case platform::KeyCharacter::home: return Key::home;
    case platform::KeyCharacter::end: return Key::end;
    case platform::KeyCharacter::pageUp: return Key::pageUp;
    case platform::KeyCharacter::pageDown: return Key::pageDown;
    default: return std::nullopt;
    }
}

/// Keys that must go on working when a program crashed and left the protocol on.
bool isTypingKey(KeyCode code) {
    return code == KeyCode::enter || code == KeyCode::tab || code == KeyCode::backspace;
}

/// What a key of the keypad types, unless it is Enter or navigates.
std::string keypadText(Key key, const KeyEvent& event) {
    const bool types = key >= Key::keypad0 && key <= Key::keypadSeparator && key != Key::keypadEnter;
    if (!types) return {};
    return event.characters.empty() ? event.charactersIgnoringModifiers : event.characters;
}

/// What Control with a key sends without the protocol.
std::optional<char> controlByteOf(const KeyEvent& event) {
    const auto typed = singleScalar(event.charactersIgnoringModifiers);
    if (typed) {
        if (const auto byte = controlByte(*typed)) return byte;
    }
    const auto character = singleScalar(event.characters);
    if (character && (*character < 0x20 || *character == 0x7F)) return static_cast<char>(*character);
    return typed ? controlByte(*typed, baseLayoutKey(event.code)) : std::nullopt;
}

bool isControlSpace(const KeyEvent& event) {
    return event.modifiers.contains(KeyModifier::control) && event.code == KeyCode::space;
}

/// Programs know a key by what it types without Shift: Meta-< is Shift and Meta with the comma.
std::optional<char32_t> plainCharacter(const KeyEvent& event) {
    if (isControlSpace(event)) return U' ';
    const std::string& typed =
        event.plainCharacters.empty() ? event.charactersIgnoringModifiers : event.plainCharacters;
    return typesNothing(typed) ? std::nullopt : firstScalar(platform::lowercased(typed));
}

/// Programs know Meta's keys from the Latin alphabet. Where the layout has none, the place of the key tells.
std::string textWithMeta(const KeyEvent& event) {
    const std::string& typed = event.charactersIgnoringModifiers;
    const auto character = singleScalar(typed);
    const auto base = baseLayoutKey(event.code);
    if (!character || isLatin(*character) || !base) return typed;
    const bool isLetter = *base >= U'a' && *base <= U'z';
    if (!event.modifiers.contains(KeyModifier::shift)) return {static_cast<char>(*base)};
    return isLetter ? std::string{static_cast<char>(*base - U'a' + U'A')} : typed;
}

} // namespace

void TerminalKeyboardRouter::keyDown(const KeyEvent& event) {
    if (!event.isRepeat) reportedPresses_.erase(event.code);
    usesProtocol() ? keyDownWithProtocol(event) : keyDownWithoutProtocol(event);
}

void TerminalKeyboardRouter::keyDownWithProtocol(const KeyEvent& event) {
    const bool isChord = event.modifiers.contains(KeyModifier::command) || hasControlAndOption(event);
    if (isChord && sendPress(kittyEvent(event, pressType(event)), event)) return;

    const bool reportsEvents = host_.keyboardModes().kittyFlags.contains(KittyKeyboardFlag::reportEvents);
    const Type type = reportsEvents ? pressType(event) : Type::press;
    if (sendFunctionalKey(event, type)) return;

    const bool isMeta = event.modifiers.contains(KeyModifier::option) && optionActsAsMeta(event);
    if (isMeta && sendSpecialKey(event, type)) return;
    const bool hasControl = event.modifiers.contains(KeyModifier::control);
    if ((isMeta || hasControl) && sendPress(textKeyEvent(event, type), event)) return;
    editOrType(event);
}

void TerminalKeyboardRouter::keyDownWithoutProtocol(const KeyEvent& event) {
    if (event.modifiers.contains(KeyModifier::command)) {
        const bool isArrow = event.code >= KeyCode::left && event.code <= KeyCode::up;
        if (!isArrow) editOrType(event);
        return;
    }
    if (moveByOption(event) || sendLegacyFunctionalKey(event)) return;
    const bool hasOption = event.modifiers.contains(KeyModifier::option);
    const bool isMeta = hasOption && optionActsAsMeta(event);
    const bool hasControl = event.modifiers.contains(KeyModifier::control);
    if ((isMeta || hasControl) && sendSpecialKey(event, pressType(event))) return;
    if (isMeta) return sendWithMeta(event);
    if (hasControl) return hasOption ? editOrType(event) : sendWithControl(event);
    if (event.modifiers.contains(KeyModifier::function) && sendPlainFunctionKey(event)) return;
    editOrType(event);
}

/// What is left when the key is no chord for the program. A dead key before it may have changed its text.
void TerminalKeyboardRouter::editOrType(const KeyEvent& event) {
    if (const auto text = host_.textWithDeadKeys()) return typeText(*text, event);
    if (const auto key = editingKey(event)) return edit(*key, event);
    if (event.modifiers.intersects({KeyModifier::control, KeyModifier::command})) return;
    if (!typesNothing(event.characters)) typeText(event.characters, event);
}

void TerminalKeyboardRouter::edit(Key key, const KeyEvent& event) {
    if (scrollsPage(key)) return;
    KittyKeyEvent pressed{.key = swapHorizontal(key)};
    if (usesProtocol())
        pressed.modifiers = modifiers(event);
    else if (key == Key::tab) // of the others no old program knows a chord
        pressed.modifiers.set(KittyKeyboardModifier::shift, event.modifiers.contains(KeyModifier::shift));
    sendPress(pressed, event);
}

void TerminalKeyboardRouter::typeText(std::string_view text, const KeyEvent& event) {
    if (text.empty()) return;
    const KittyKeyboardFlags flags = host_.keyboardModes().kittyFlags;
    const bool isOfOption = isPrintableText(text) && typedWithOption(event);
    if (flags.isEmpty() || isOfOption) return host_.keyboardRouterSendText(text);

    const bool reportsRepeats =
        flags.contains({KittyKeyboardFlag::reportEvents, KittyKeyboardFlag::reportAllKeys});
    std::optional<KittyKeyEvent> key;
    if (firstCharacterLength(text) == text.size())
        key = textKeyEvent(event, reportsRepeats ? pressType(event) : Type::press, text);
    sendPress(key ? *key : KittyKeyEvent{.text = std::string(text)}, event);
}

void TerminalKeyboardRouter::insertText(std::string_view text) {
    if (!usesProtocol()) return host_.keyboardRouterSendText(text);
    sendKittyEvent({.text = std::string(text)});
}

/// A release is reported only for a press that was.
void TerminalKeyboardRouter::keyUp(const KeyEvent& event) {
    if (!reportedPresses_.contains(event.code)) return;
    const auto release = kittyEvent(event, Type::release); // with the name of the press
    reportedPresses_.erase(event.code);

    const bool reportsAll = host_.keyboardModes().kittyFlags.contains(KittyKeyboardFlag::reportAllKeys);
    if (release && (reportsAll || !isTypingKey(event.code))) sendKittyEvent(*release);
}

void TerminalKeyboardRouter::flagsChanged(const KeyEvent& event) {
    const KittyKeyboardFlags flags = host_.keyboardModes().kittyFlags;
    if (!flags.contains(KittyKeyboardFlag::reportAllKeys)) return;
    const auto change = modifierKeyChange(event);
    if (!change) return;
    KittyKeyEvent key{.key = change->key,
                      .modifiers = modifiers(event),
                      .eventType = change->isDown ? Type::press : Type::release};
    key.modifiers.set(KittyKeyboardModifier::alt, event.modifiers.contains(KeyModifier::option));
    sendKittyEvent(key);
}

/// Option with an arrow moves by words, whoever Option is otherwise. Full-screen programs get the chord.
bool TerminalKeyboardRouter::moveByOption(const KeyEvent& event) {
    constexpr platform::KeyModifiers others{KeyModifier::shift, KeyModifier::control, KeyModifier::command};
    if (!event.modifiers.contains(KeyModifier::option) || event.modifiers.intersects(others)) return false;
    if (host_.hasFullScreenProgram()) return false;

    const bool isApplication = host_.keyboardModes().applicationCursor;
    const bool isSwapped = host_.swapsHorizontalArrowKeys();
    using namespace EscapeSequences;
    switch (event.code) {
    case KeyCode::left: host_.keyboardRouterSend(isSwapped ? emacsForward : emacsBack); return true;
    case KeyCode::right: host_.keyboardRouterSend(isSwapped ? emacsBack : emacsForward); return true;
    case KeyCode::down: host_.keyboardRouterSend(isApplication ? moveDownApp : moveDownNormal); return true;
    case KeyCode::up: host_.keyboardRouterSend(isApplication ? moveUpApp : moveUpNormal); return true;
    default: return false;
    }
}

bool TerminalKeyboardRouter::sendLegacyFunctionalKey(const KeyEvent& event) {
    const bool hasOption = event.modifiers.contains(KeyModifier::option);
    if (event.modifiers.contains(KeyModifier::command) || (hasOption && !optionActsAsMeta(event)))
        return false;
    const auto key = functionalKey(event);
    const bool isChord = hasOption || event.modifiers.intersects({KeyModifier::shift, KeyModifier::control});
    if (key && !isChord && scrollsPage(*key)) return true;
    return sendFunctionalKey(event, pressType(event));
}

/// Without application cursor mode the page keys are the view's.
bool TerminalKeyboardRouter::scrollsPage(Key key) {
    const bool isUp = key == Key::pageUp || key == Key::keypadPageUp;
    const bool isDown = key == Key::pageDown || key == Key::keypadPageDown;
    if ((!isUp && !isDown) || host_.keyboardModes().applicationCursor) return false;
    host_.keyboardRouterScrollPage(isUp ? PageDirection::up : PageDirection::down);
    return true;
}

void TerminalKeyboardRouter::sendWithMeta(const KeyEvent& event) {
    if (event.modifiers.contains(KeyModifier::control)) {
        sendPress(textKeyEvent(event, pressType(event)), event);
    } else if (!typesNothing(event.charactersIgnoringModifiers)) {
        sendBytes(std::string(EscapeSequences::cmdEsc) + textWithMeta(event), event);
    }
}

void TerminalKeyboardRouter::sendWithControl(const KeyEvent& event) {
    if (event.code == KeyCode::space) return sendBytes({"\0", 1}, event);
    if (event.charactersIgnoringModifiers.empty()) return editOrType(event);
    if (const auto byte = controlByteOf(event)) sendBytes({&*byte, 1}, event);
}

/// Option that types characters is no modifier to a key that types none.
bool TerminalKeyboardRouter::sendPlainFunctionKey(const KeyEvent& event) {
    const char32_t character = firstScalar(event.charactersIgnoringModifiers).value_or(0);
    const char32_t number = character - platform::KeyCharacter::f1;
    if (number < EscapeSequences::cmdF.size()) {
        host_.keyboardRouterSend(EscapeSequences::cmdF[number]);
    } else if (character == platform::KeyCharacter::deleteForward) {
        host_.keyboardRouterSend(EscapeSequences::cmdDelKey);
    } else if (character == platform::KeyCharacter::pageUp) {
        host_.keyboardRouterScrollPage(PageDirection::up);
    } else if (character == platform::KeyCharacter::pageDown) {
        host_.keyboardRouterScrollPage(PageDirection::down);
    } else {
        return false;
    }
    return true;
}

bool TerminalKeyboardRouter::optionActsAsMeta(const KeyEvent& event) const {
    if (host_.optionAsMetaKey() && optionSideMatches(event)) return true;
    return host_.optionAsMetaKeyForFunctionalKeys() && (specialKey(event.code) || functionalKey(event));
}

/// A character of the layout's Option level.
bool TerminalKeyboardRouter::typedWithOption(const KeyEvent& event) const {
    return event.modifiers.contains(KeyModifier::option) && !optionActsAsMeta(event) &&
           !event.modifiers.intersects({KeyModifier::control, KeyModifier::command});
}

bool TerminalKeyboardRouter::optionSideMatches(const KeyEvent& event) const {
    const bool isLeft = event.modifiers.contains(KeyModifier::leftOption);
    const bool isRight = event.modifiers.contains(KeyModifier::rightOption);
    if (!isLeft && !isRight) return true;
    switch (host_.optionAsMetaSide()) {
    case OptionMetaSide::both: return true;
    case OptionMetaSide::left: return isLeft;
    case OptionMetaSide::right: return isRight;
    }
    std::unreachable();
}

bool TerminalKeyboardRouter::sendSpecialKey(const KeyEvent& event, Type type) {
    const auto key = specialKey(event.code);
    return key &&
           sendPress(KittyKeyEvent{.key = *key, .modifiers = modifiers(event), .eventType = type}, event);
}

KittyKeyboardModifiers TerminalKeyboardRouter::modifiers(const KeyEvent& event) const {
    KittyKeyboardModifiers result;
    result.set(KittyKeyboardModifier::shift, event.modifiers.contains(KeyModifier::shift));
    result.set(KittyKeyboardModifier::ctrl, event.modifiers.contains(KeyModifier::control));
    result.set(KittyKeyboardModifier::super, event.modifiers.contains(KeyModifier::command));
    result.set(KittyKeyboardModifier::capsLock, event.modifiers.contains(KeyModifier::capsLock));
    // The protocol's programs don't hear of Num Lock.
    result.set(KittyKeyboardModifier::numLock,
               event.modifiers.contains(KeyModifier::numLock) && !usesProtocol());
    result.set(KittyKeyboardModifier::alt,
               event.modifiers.contains(KeyModifier::option) && optionActsAsMeta(event));
    return result;
}

Key TerminalKeyboardRouter::swapHorizontal(Key key) const {
    if (!host_.swapsHorizontalArrowKeys()) return key;
    if (key == Key::left) return Key::right;
    return key == Key::right ? Key::left : key;
}

/// A key that is held keeps the name of its press, whatever becomes of Control and of the layout.
template <typename Name>
std::optional<Name> TerminalKeyboardRouter::heldName(KeyCode code) const {
    const auto held = reportedPresses_.find(code);
    const Name* name = held == reportedPresses_.end() ? nullptr : std::get_if<Name>(&held->second);
    return name ? std::optional(*name) : std::nullopt;
}

/// Programs know chords from the Latin alphabet, and few of them ask for the place of a key.
std::optional<char32_t> TerminalKeyboardRouter::keyName(const KeyEvent& event,
                                                        std::optional<char32_t> typed) const {
    if (const auto name = heldName<char32_t>(event.code)) return name;
    const bool isChord =
        modifiers(event).intersects({KittyKeyboardModifier::alt, KittyKeyboardModifier::ctrl});
    if (!typed || isLatin(*typed) || !isChord || !usesProtocol()) return typed;
    return baseLayoutKey(event.code).value_or(*typed);
}

std::optional<KittyKeyEvent> TerminalKeyboardRouter::kittyEvent(const KeyEvent& event, Type type) const {
    const auto key = functionalKey(event);
    if (!key) return textKeyEvent(event, type);
    return KittyKeyEvent{
        .key = heldName<Key>(event.code).value_or(*key), .modifiers = modifiers(event), .eventType = type};
}

std::optional<KittyKeyEvent> TerminalKeyboardRouter::textKeyEvent(const KeyEvent& event, Type type,
                                                                  std::string_view text) const {
    const auto typed = plainCharacter(event);
    const auto key = keyName(event, typed);
    if (!key) return std::nullopt;
    KittyKeyEvent result{
        .key = *key, .modifiers = modifiers(event), .eventType = type, .text = std::string(text)};
    const bool hasControl = event.modifiers.contains(KeyModifier::control);
    if (event.modifiers.contains(KeyModifier::shift) && !isControlSpace(event))
        result.shiftedKey = key != typed
                                ? shiftedBaseLayoutKey(event.code)
                                : firstScalar(hasControl ? event.shiftedCharacters : event.characters);
    const auto base = baseLayoutKey(event.code);
    if (base != key) result.baseLayoutKey = base;
    return result;
}

bool TerminalKeyboardRouter::sendFunctionalKey(const KeyEvent& event, Type type) {
    const auto key = functionalKey(event);
    if (!key) return false;
    return sendPress(KittyKeyEvent{.key = swapHorizontal(*key),
                                   .modifiers = modifiers(event),
                                   .eventType = type,
                                   .text = keypadText(*key, event)},
                     event);
}

/// A press after which the program may want to hear of the release.
bool TerminalKeyboardRouter::sendPress(const std::optional<KittyKeyEvent>& key, const KeyEvent& event) {
    if (!key || !sendKittyEvent(*key)) return false;
    if (host_.keyboardModes().kittyFlags.contains(KittyKeyboardFlag::reportEvents))
        reportedPresses_.try_emplace(event.code, key->key);
    return true;
}

bool TerminalKeyboardRouter::sendKittyEvent(const KittyKeyEvent& event) {
    TerminalKeyboardModes modes = host_.keyboardModes();
    const bool backspaceSendsControlH = host_.backspaceSendsControlH();
    modes.backarrowKeyMode |= backspaceSendsControlH;
    const std::string bytes = encodeKittyKey(event, modes);
    if (bytes.empty()) return false;
    host_.keyboardRouterSend({event, backspaceSendsControlH}, bytes);
    return true;
}

/// Bytes that are settled, with the key they come from.
void TerminalKeyboardRouter::sendBytes(std::string_view bytes, const KeyEvent& event) {
    const auto key = textKeyEvent(event, pressType(event));
    if (!key) return host_.keyboardRouterSend(bytes);
    host_.keyboardRouterSend({*key, host_.backspaceSendsControlH()}, bytes);
}

} // namespace cobaltine
