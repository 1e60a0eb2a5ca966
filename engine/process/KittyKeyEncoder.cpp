/*
 * Encodes one key event as the bytes a program expects, from the old sequences of terminals up to
 * the full kitty protocol, depending on the flags in force. encodeKittyKey first drops what must
 * not be reported, then splits the work by the kind of key: text without a key, functional keys
 * and character keys. Each branch chooses between an old form and the protocol's numbered
 * sequences, which share the helpers for modifiers, alternate keys and text. Nothing is kept
 * between calls, and an empty string means that nothing is to be sent.
 */
#include "engine/process/KittyKeyEncoder.h"

#include "engine/process/KeyText.h"
#include "platform/Text.h"

#include <string_view>
#include <utility>

namespace cobaltine {

namespace {

using Key = KittyFunctionalKey;
using Modifier = KittyKeyboardModifier;
using Type = KittyKeyboardEventType;
using Flag = KittyKeyboardFlag;

constexpr KittyKeyboardModifiers lockModifiers{Modifier::capsLock, Modifier::numLock};
// With any of these held, a key counts as a command and its text is not reported along with it.
constexpr KittyKeyboardModifiers chordModifiers{Modifier::alt, Modifier::ctrl, Modifier::super,
                                                Modifier::hyper, Modifier::meta};
// The modifiers that the old sequences can express; lock keys are tolerated beside them, see
// hasLegacyForm.
constexpr KittyKeyboardModifiers legacyModifiers{Modifier::shift, Modifier::alt, Modifier::ctrl};

constexpr bool isBetween(Key key, Key first, Key last) {
    return key >= first && key <= last;
}
// Distances and ranges of keys work on the numbers of the enumeration, so its order is part of the
// encoding.
constexpr int distance(Key first, Key key) {
    return std::to_underlying(key) - std::to_underlying(first);
}
constexpr Key moved(Key key, int by) {
    return static_cast<Key>(std::to_underlying(key) + by);
}

bool isModifierKey(const KittyKey& key) {
    const Key* functional = std::get_if<Key>(&key);
    // Counts everything from leftShift to the end of the enumeration as a modifier, besides the
    // two lock keys.
    return functional &&
           (*functional == Key::capsLock || *functional == Key::numLock || *functional >= Key::leftShift);
}

/// Keys that must go on working when a program crashed and left the protocol on.
bool isTypingKey(const KittyKey& key) {
    const Key* functional = std::get_if<Key>(&key);
    // Enter, Tab and Backspace; Escape lies just before the range and is treated separately.
    return functional && isBetween(*functional, Key::enter, Key::backspace);
}

bool isWithheld(const KittyKeyEvent& event, KittyKeyboardFlags flags) {
    const bool reportsAll = flags.contains(Flag::reportAllKeys);
    // Modifier keys are reported only if the program wants all keys, and then even during
    // composition. Any other key belongs to the input method while it composes.
    if (isModifierKey(event.key) ? !reportsAll : event.composing) return true;
    if (event.eventType != Type::release) return false;
    // A release needs reportEvents. For Enter, Tab and Backspace it also needs reportAllKeys, or a
    // shell that knows nothing of the protocol would get stray sequences.
    return !flags.contains(Flag::reportEvents) || (!reportsAll && isTypingKey(event.key));
}

bool reportsType(const KittyKeyEvent& event, KittyKeyboardFlags flags) {
    // A press is the default of the protocol and is not written out.
    return flags.contains(Flag::reportEvents) && event.eventType != Type::press;
}

/// The modifiers and the kind of event as a parameter, nothing for a plain press.
std::string modifierParameter(const KittyKeyEvent& event, KittyKeyboardFlags flags) {
    KittyKeyboardModifiers modifiers = event.modifiers;
    // Without the protocol Caps Lock and Num Lock must not show, or each arrow key would change
    // its sequence while one of them is on.
    if (flags.isEmpty()) modifiers.remove(lockModifiers);
    // The protocol counts from 1: Control (4) gives "5", and with a reported repeat "5:2". A
    // release without modifiers gives "1:3", as the kind needs the first number before it.
    const int value = modifiers.raw() + 1;
    if (reportsType(event, flags))
        return platform::formatted("%d:%d", value, std::to_underlying(event.eventType));
    return value == 1 ? std::string() : platform::formatted("%d", value);
}

std::string letterSequence(char letter, const std::string& parameter) {
    // The 1 only holds the first place when a parameter follows: Up is ESC [ A, and with Control
    // ESC [ 1 ; 5 A.
    return (parameter.empty() ? "\x1b[" : "\x1b[1;" + parameter) + letter;
}

std::string tildeSequence(int number, const std::string& parameter) {
    // Delete is ESC [ 3 ~, and with Control ESC [ 3 ; 5 ~.
    return platform::formatted("\x1b[%d%s%s~", number, parameter.empty() ? "" : ";", parameter.c_str());
}

std::string alternateKeys(char32_t key, const KittyKeyEvent& event) {
    if (isControlCharacter(key)) return {};
    std::string result;
    // The shifted character is told only while Shift is held and when it differs from the key
    // itself.
    if (event.modifiers.contains(Modifier::shift) && event.shiftedKey && *event.shiftedKey != key)
        result = platform::formatted(":%u", static_cast<unsigned>(*event.shiftedKey));
    const auto base = event.baseLayoutKey;
    if (!base || *base == key) return result;
    // The base key is left out when the text is that very character. It is also left out when the
    // text has several scalars, since value_or then supplies the base key for the comparison.
    if (!event.text.empty() && singleScalar(event.text).value_or(*base) == *base) return result;
    // The fields go by position, so a missing shifted key leaves its place empty. Key 1089 on the
    // place of C (99) gives "::99", and with Shift and 1057 ":1057:99".
    return result + platform::formatted(result.empty() ? "::%u" : ":%u", static_cast<unsigned>(*base));
}

bool reportsText(const KittyKeyEvent& event, KittyKeyboardFlags flags) {
    // Both flags are needed, as text is reported only inside the numbered form.
    return flags.contains({Flag::reportAllKeys, Flag::reportText}) && event.eventType != Type::release &&
           !event.modifiers.intersects(chordModifiers) && event.key != KittyKey(Key::escape);
}

std::string textCodes(std::string_view text) {
    std::string codes;
    while (!text.empty()) {
        const char32_t scalar = platform::takeScalar(text);
        // Control characters are skipped: "ab" gives "97:98", and a text of nothing else gives no
        // codes, so the field is dropped.
        if (!isControlCharacter(scalar))
            codes += platform::formatted(codes.empty() ? "%u" : ":%u", static_cast<unsigned>(scalar));
    }
    return codes;
}

std::string numberSequence(char32_t number, const KittyKeyEvent& event, KittyKeyboardFlags flags) {
    // The parts must come in this order: key with its alternates, modifiers with the kind of
    // event, then text.
    std::string result = platform::formatted("\x1b[%u", static_cast<unsigned>(number));
    if (flags.contains(Flag::reportAlternates) && std::holds_alternative<char32_t>(event.key))
        result += alternateKeys(number, event);
    const std::string parameter = modifierParameter(event, flags);
    if (!parameter.empty()) result += ";" + parameter;
    const std::string codes = reportsText(event, flags) ? textCodes(event.text) : std::string();
    // Without modifiers their field stays empty but keeps its separator: "a" with its text is ESC
    // [ 97 ; ; 97 u.
    if (!codes.empty()) result += (parameter.empty() ? ";;" : ";") + codes;
    return result + 'u';
}

// The kind tells how to read the value: as the final letter, as the number before a tilde, or as
// the number before a final u.
struct Form {
    enum class Kind { letter, tilde, number } kind;
    int value;
};

constexpr Form letter(char value) {
    return {Form::Kind::letter, value};
}
constexpr Form tilde(int value) {
    return {Form::Kind::tilde, value};
}
constexpr Form number(int value) {
    return {Form::Kind::number, value};
}

// Indexed by the number of the key, so the entries must follow the order of the enumeration. F3
// has a tilde form here; its old letter is supplied by legacyLetterKey.
constexpr Form firstForms[] = {
    number(27),  number(13),  number(9),   number(127), // escape, enter, tab, backspace
    tilde(2),    tilde(3),                              // insert, delete
    letter('A'), letter('B'), letter('D'), letter('C'), letter('H'), letter('F'), // arrows, home, end
    tilde(5),    tilde(6),                                                        // page up, page down
    letter('P'), letter('Q'), tilde(13),   letter('S'), tilde(15),   tilde(17),   // F1 …
    tilde(18),   tilde(19),   tilde(20),   tilde(21),   tilde(23),   tilde(24),   // … F12
};
// Catches a missing or extra entry, though not two that changed places.
static_assert(std::size(firstForms) == std::to_underlying(Key::f13));

// The ranges are tested from the highest down, so one comparison is enough for each. Menu must be
// tested before F13, whose open range would take it too. F15 is 57376 + 2, which is 57378.
Form formOf(Key key) {
    if (key >= Key::keypad0) return number(57399 + distance(Key::keypad0, key));
    if (key >= Key::capsLock) return number(57358 + distance(Key::capsLock, key));
    if (key == Key::menu) return number(57363);
    if (key >= Key::f13) return number(57376 + distance(Key::f13, key));
    return firstForms[std::to_underlying(key)];
}
// Checks the far end of the last range, so a key added to or missing from the middle of it stops
// the build.
static_assert(distance(Key::keypad0, Key::isoLevel5Shift) == 57454 - 57399);

std::string withMeta(const KittyKeyEvent& event, std::string_view bytes) {
    // Alt is told by an Escape in front: Alt with x is ESC x.
    return (event.modifiers.contains(Modifier::alt) ? "\x1b" : "") + std::string(bytes);
}

/// Escape, Enter, Tab and Backspace.
std::string legacyControlKey(Key key, const KittyKeyEvent& event, const TerminalKeyboardModes& modes) {
    // The old forms know no release, so nothing may go out for one.
    if (event.eventType == Type::release) return {};
    switch (key) {
    case Key::escape: return withMeta(event, "\x1b");
    case Key::enter: return withMeta(event, "\r");
    // Shift with Tab has a sequence of its own; with Alt as well, the Escape goes before that.
    case Key::tab: return withMeta(event, event.modifiers.contains(Modifier::shift) ? "\x1b[Z" : "\t");
    default:
        return withMeta(event,
                        modes.backarrowKeyMode || event.modifiers.contains(Modifier::ctrl) ? "\b" : "\x7f");
    }
}

/// Arrows, F1 to F4 and their like come as SS3 where no modifier needs a place.
std::string legacyLetterKey(Key key, const std::string& parameter, const TerminalKeyboardModes& modes) {
    // The table holds 13 for F3, which as a character would be a carriage return, so its letter is
    // given here.
    const char final = key == Key::f3 ? 'R' : static_cast<char>(formOf(key).value);
    // F1 to F4 use SS3 in every mode, the other letter keys only with application cursor keys: Up
    // is then ESC O A. A parameter has no room in that form, so Control with Up is ESC [ 1 ; 5 A
    // either way.
    const bool isSs3 = isBetween(key, Key::f1, Key::f4) || modes.applicationCursor;
    return isSs3 && parameter.empty() ? std::string("\x1bO") + final : letterSequence(final, parameter);
}

std::string legacyEditingKey(Key key, const std::string& parameter, const TerminalKeyboardModes& modes) {
    // F13 to F24 go out as F1 to F12 with Shift, and F25 to F35 below as F1 to F11 with Control.
    // The fixed parameter takes the place of the event's own: F13 is ESC [ 1 ; 2 P, F25 is ESC [ 1
    // ; 5 P. The new key lies outside both ranges, so the recursion goes one step deep.
    if (isBetween(key, Key::f13, Key::f24))
        return legacyEditingKey(moved(Key::f1, distance(Key::f13, key)), "2", modes);
    if (isBetween(key, Key::f25, Key::f35))
        return legacyEditingKey(moved(Key::f1, distance(Key::f25, key)), "5", modes);
    const Form form = formOf(key);
    if (form.kind == Form::Kind::letter || key == Key::f3) return legacyLetterKey(key, parameter, modes);
    // Keys with just a number, such as Caps Lock and Menu, have no old form and send nothing.
    return form.kind == Form::Kind::tilde ? tildeSequence(form.value, parameter) : std::string();
}

/// With Num Lock on the keypad types, whatever the program has switched on.
std::string legacyKeypadKey(Key key, const KittyKeyEvent& event, TerminalKeyboardModes modes) {
    // One letter for each key from keypad0 to keypadBegin, in the order of the enumeration.
    // keypadLeft is 18 places on and finds 't', the same letter as the digit 4.
    constexpr std::string_view applicationLetters = "pqrstuvwxy"   // 0 to 9
                                                    "nojmkMXl"     // . / * - + Enter = ,
                                                    "tvxryswqpnu"; // what the digits do in navigation
    // The empty flags take the lock keys out, so Num Lock alone does not count as a parameter; it
    // is asked for separately below.
    const std::string parameter = modifierParameter(event, {});
    // Enter types even when the event brings no text.
    const bool hasText = key == Key::keypadEnter || !event.text.empty();
    const bool types = hasText && event.modifiers.contains(Modifier::numLock);
    if (modes.applicationKeypad && parameter.empty() && !types)
        return {'\x1b', 'O', applicationLetters[static_cast<std::size_t>(distance(Key::keypad0, key))]};
    if (key == Key::keypadEnter) return withMeta(event, "\r");
    if (!event.text.empty()) return withMeta(event, event.text);

    // In the same order as keypadLeft to keypadDelete, because the distance is the index.
    // keypadBegin lies behind the range and sends nothing outside application mode.
    constexpr Key navigation[] = {Key::left,     Key::right, Key::up,  Key::down,   Key::pageUp,
                                  Key::pageDown, Key::home,  Key::end, Key::insert, Key::deleteKey};
    if (!isBetween(key, Key::keypadLeft, Key::keypadDelete)) return {};
    // Changes this function's own copy: navigation on the keypad does not follow the application
    // cursor mode, so its Up stays ESC [ A.
    modes.applicationCursor = false;
    return legacyEditingKey(navigation[distance(Key::keypadLeft, key)], parameter, modes);
}

bool hasLegacyForm(KittyKeyboardModifiers modifiers) {
    // True if no other modifier is held; Super, for one, makes it false.
    return (legacyModifiers | lockModifiers).contains(modifiers);
}

std::string legacyFunctionalKey(Key key, const KittyKeyEvent& event, const TerminalKeyboardModes& modes) {
    if (!hasLegacyForm(event.modifiers)) return {};
    if (isBetween(key, Key::escape, Key::backspace)) return legacyControlKey(key, event, modes);
    // The keypad range ends before the modifier keys, which go on to legacyEditingKey and find no
    // form there.
    if (isBetween(key, Key::keypad0, Key::keypadBegin)) return legacyKeypadKey(key, event, modes);
    return legacyEditingKey(key, modifierParameter(event, {}), modes);
}

/// Nothing for chords that no old terminal could report.
std::string legacyTextKey(char32_t key, const KittyKeyEvent& event, KittyKeyboardFlags flags) {
    const bool isMetaChord = flags.isEmpty() && event.modifiers.contains(Modifier::alt);
    const bool isControlShift = event.modifiers.contains({Modifier::shift, Modifier::ctrl});
    // Control with Shift would look like Control alone, so it is refused here and textKey sends a
    // numbered sequence. With Alt and no flags the old form is used nevertheless.
    if (!hasLegacyForm(event.modifiers) || (isControlShift && !isMetaChord)) return {};

    // With Shift held the character is the shifted one if the event tells it, otherwise the plain
    // key.
    const char32_t character =
        event.modifiers.contains(Modifier::shift) ? event.shiftedKey.value_or(key) : key;
    if (event.modifiers.contains(Modifier::ctrl)) {
        // Control with c gives 03, with Alt ESC 03. A character without a control byte goes on
        // below as if Control were not held.
        if (const auto byte = controlByte(character, event.baseLayoutKey))
            return withMeta(event, {&*byte, 1});
    }
    if (!event.text.empty()) return withMeta(event, event.text);
    // Without a text the character itself is written out as UTF-8.
    std::string typed;
    platform::appendScalar(typed, character);
    return withMeta(event, typed);
}

std::string functionalKey(Key key, const KittyKeyEvent& event, const TerminalKeyboardModes& modes) {
    const KittyKeyboardFlags flags = modes.kittyFlags;
    if (flags.isEmpty()) return legacyFunctionalKey(key, event, modes);

    const std::string parameter = modifierParameter(event, flags);
    // If the program wants all keys, none of the old forms below may be used.
    if (!flags.contains(Flag::reportAllKeys)) {
        const bool disambiguates = flags.contains(Flag::disambiguate);
        if (key == Key::escape && !disambiguates) return legacyControlKey(key, event, modes);
        // With disambiguate these three keep their plain bytes until something needs a parameter:
        // Enter is a carriage return, Control with Enter is ESC [ 13 ; 5 u.
        if (isTypingKey(key) && !(disambiguates && !parameter.empty()))
            return legacyControlKey(key, event, modes);
        // Without disambiguate arrows and their like may still come as SS3. F3 does not pass here,
        // as its form has a tilde.
        if (formOf(key).kind == Form::Kind::letter && !disambiguates)
            return legacyLetterKey(key, parameter, modes);
    }
    const Form form = formOf(key);
    switch (form.kind) {
    case Form::Kind::letter: return letterSequence(static_cast<char>(form.value), parameter);
    case Form::Kind::tilde: return tildeSequence(form.value, parameter);
    case Form::Kind::number: return numberSequence(static_cast<char32_t>(form.value), event, flags);
    }
    std::unreachable();
}

std::string textKey(char32_t key, const KittyKeyEvent& event, KittyKeyboardFlags flags) {
    if (flags.contains(Flag::reportAllKeys)) return numberSequence(key, event, flags);

    const bool disambiguates = flags.contains(Flag::disambiguate);
    const bool isChord = event.modifiers.intersects({Modifier::alt, Modifier::ctrl});
    // A repeat that has to be told apart from a press cannot be sent as bare text when it is a
    // chord.
    const bool isPlain =
        !disambiguates && !(event.eventType == Type::repeatPress && reportsType(event, flags));
    // Text without Alt or Control goes out as it is, even with disambiguate, and its release sends
    // nothing. A chord such as Control with a, when the program asked to disambiguate, goes on to
    // the numbered form.
    if (!event.text.empty() && (isPlain || !isChord))
        return event.eventType == Type::release ? "" : event.text;

    if (!disambiguates && !reportsType(event, flags)) {
        // An empty answer means that the chord has no old form, and the numbered one is used even
        // without flags: Control with Shift and a is ESC [ 97 ; 6 u.
        const std::string bytes = legacyTextKey(key, event, flags);
        if (!bytes.empty()) return bytes;
    }
    return numberSequence(key, event, flags);
}

std::string textWithoutKey(const KittyKeyEvent& event, const TerminalKeyboardModes& modes) {
    if (event.text.empty() || event.eventType == Type::release) return {};
    const auto character = singleScalar(event.text);
    // One character with a chord modifier is taken for the key itself. The text must be cleared,
    // or textKey could send it in place of the chord; with the key set, the call does not come
    // back here.
    if (character && event.modifiers.intersects(chordModifiers)) {
        KittyKeyEvent key = event;
        key.key = *character;
        key.text.clear();
        return encodeKittyKey(key, modes);
    }
    // The number 0 says that no key is known: "é" becomes ESC [ 0 ; ; 233 u.
    return reportsText(event, modes.kittyFlags) ? numberSequence(0, event, modes.kittyFlags) : event.text;
}

} // namespace

std::string encodeKittyKey(const KittyKeyEvent& event, const TerminalKeyboardModes& modes) {
    // Has to come first, since the branches below rely on events that must not be reported being
    // gone.
    if (isWithheld(event, modes.kittyFlags)) return {};
    if (std::holds_alternative<std::monostate>(event.key)) return textWithoutKey(event, modes);

    // An input method types through these two keys: Enter commits its text, Backspace edits it.
    if (isPrintableText(event.text)) {
        if (event.key == KittyKey(Key::enter)) return event.text;
        if (event.key == KittyKey(Key::backspace)) return {};
    }
    if (const Key* functional = std::get_if<Key>(&event.key)) return functionalKey(*functional, event, modes);
    // The empty and functional kinds are dealt with above, so get finds a character here.
    return textKey(std::get<char32_t>(event.key), event, modes.kittyFlags);
}

} // namespace cobaltine
