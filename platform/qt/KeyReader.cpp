#include "platform/qt/KeyReader.h"

#include "platform/Text.h"
#include "platform/qt/Keymap.h"

#include <algorithm>
#include <iterator>
#include <xkbcommon/xkbcommon-keysyms.h>

namespace platform {

namespace {

constexpr std::uint16_t firstLinuxCode = 8; // X11 and Wayland add as many
constexpr std::uint16_t firstUnnamedCode = 128;

/// Keys that go by what they do, wherever the layout has put them.
struct FunctionKey {
    Qt::Key key;
    KeyCode code;
    std::string_view text;
};
constexpr FunctionKey functionKeys[] = {
    {Qt::Key_Escape, KeyCode::escape, "\x1b"},
    {Qt::Key_Return, KeyCode::enter, "\r"},
    {Qt::Key_Tab, KeyCode::tab, "\t"},
    {Qt::Key_Backtab, KeyCode::tab, "\t"},
    {Qt::Key_Backspace, KeyCode::backspace, "\x7f"},
};

struct ModifierKey {
    Qt::Key key;
    KeyModifier kind;
    KeyCode left, right;
};
constexpr ModifierKey modifierKeys[] = {
    {Qt::Key_Shift, KeyModifier::shift, KeyCode::leftShift, KeyCode::rightShift},
    {Qt::Key_Control, KeyModifier::control, KeyCode::leftControl, KeyCode::rightControl},
    {Qt::Key_Alt, KeyModifier::option, KeyCode::leftOption, KeyCode::rightOption},
    {Qt::Key_Meta, KeyModifier::command, KeyCode::leftCommand, KeyCode::rightCommand},
    {Qt::Key_Super_L, KeyModifier::command, KeyCode::leftCommand, KeyCode::rightCommand},
    {Qt::Key_Super_R, KeyModifier::command, KeyCode::leftCommand, KeyCode::rightCommand},
    {Qt::Key_CapsLock, KeyModifier::capsLock, KeyCode::capsLock, KeyCode::capsLock},
};

struct SideFlag {
    KeyCode code;
    KeyModifier kind;
    KeyModifier side;
};
constexpr SideFlag sideFlags[] = {
    {KeyCode::leftShift, KeyModifier::shift, KeyModifier::leftShift},
    {KeyCode::rightShift, KeyModifier::shift, KeyModifier::rightShift},
    {KeyCode::leftControl, KeyModifier::control, KeyModifier::leftControl},
    {KeyCode::rightControl, KeyModifier::control, KeyModifier::rightControl},
    {KeyCode::leftOption, KeyModifier::option, KeyModifier::leftOption},
    {KeyCode::rightOption, KeyModifier::option, KeyModifier::rightOption},
    {KeyCode::leftCommand, KeyModifier::command, KeyModifier::leftCommand},
    {KeyCode::rightCommand, KeyModifier::command, KeyModifier::rightCommand},
};

struct NamedCharacter {
    Qt::Key key;
    char32_t character;
};
constexpr NamedCharacter namedCharacters[] = {
    {Qt::Key_Up, KeyCharacter::up},
    {Qt::Key_Down, KeyCharacter::down},
    {Qt::Key_Left, KeyCharacter::left},
    {Qt::Key_Right, KeyCharacter::right},
    {Qt::Key_Insert, KeyCharacter::insert},
    {Qt::Key_Delete, KeyCharacter::deleteForward},
    {Qt::Key_Home, KeyCharacter::home},
    {Qt::Key_End, KeyCharacter::end},
    {Qt::Key_PageUp, KeyCharacter::pageUp},
    {Qt::Key_PageDown, KeyCharacter::pageDown},
    {Qt::Key_Print, KeyCharacter::printScreen},
    {Qt::Key_SysReq, KeyCharacter::printScreen},
    {Qt::Key_ScrollLock, KeyCharacter::scrollLock},
    {Qt::Key_Pause, KeyCharacter::pause},
    {Qt::Key_Menu, KeyCharacter::menu},
};

char32_t namedCharacter(int key) {
    if (key >= Qt::Key_F1 && key <= Qt::Key_F35)
        return KeyCharacter::f1 + static_cast<char32_t>(key - Qt::Key_F1);
    const auto* found = std::ranges::find(namedCharacters, key, &NamedCharacter::key);
    return found == std::end(namedCharacters) ? 0 : found->character;
}

/// On Wayland Qt doesn't say.
bool isOnKeypad(const QKeyEvent& event) {
    const std::uint32_t symbol = event.nativeVirtualKey();
    return event.modifiers().testFlag(Qt::KeypadModifier) ||
           (symbol >= XKB_KEY_KP_Space && symbol <= XKB_KEY_KP_Equal);
}

KeypadUse keypadUse(std::uint32_t symbol) {
    const bool navigates = symbol >= XKB_KEY_KP_Home && symbol <= XKB_KEY_KP_Delete;
    return navigates ? KeypadUse::navigation : KeypadUse::digits;
}

KeyCode codeOfPlace(const QKeyEvent& event) {
    const std::uint32_t scanCode = event.nativeScanCode();
    if (scanCode > firstLinuxCode)
        return keyCodeFromLinux(static_cast<std::uint16_t>(scanCode - firstLinuxCode),
                                keypadUse(event.nativeVirtualKey()));
    if (event.key() == Qt::Key_Space) return KeyCode::space;
    const auto letter = static_cast<char32_t>(
        event.key() >= Qt::Key_A && event.key() <= Qt::Key_Z ? event.key() - Qt::Key_A + 'a' : event.key());
    const std::size_t place = letter == U' ' ? std::u32string_view::npos : usCharacters.find(letter);
    return place == std::u32string_view::npos ? KeyCode{firstUnnamedCode} : static_cast<KeyCode>(place);
}

bool goesByFunction(KeyCode code) {
    return std::ranges::find(functionKeys, code, &FunctionKey::code) != std::end(functionKeys);
}

const ModifierKey* modifierKey(int key, KeyCode place) {
    // With Shift held, the Alt key has the symbol of Meta.
    const bool isOption = place == KeyCode::leftOption || place == KeyCode::rightOption;
    if (key == Qt::Key_Meta && isOption) key = Qt::Key_Alt;
    const auto* found = std::ranges::find(modifierKeys, key, &ModifierKey::key);
    return found == std::end(modifierKeys) ? nullptr : found;
}

std::string utf8(const QString& text) {
    return text.toStdString();
}

// As X11 and Wayland have them.
constexpr std::uint32_t capsLockState = 0x02;
constexpr std::uint32_t numLockState = 0x10;

bool isOn(std::uint32_t lock, const QKeyEvent& event) {
    return event.nativeScanCode() != 0 && (event.nativeModifiers() & lock) != 0;
}

void typesAlways(KeyEvent& result) {
    result.charactersIgnoringModifiers = result.characters;
    result.plainCharacters = result.shiftedCharacters = result.characters;
}

/// What the key of a sign types without Shift, where layouts agree: nearly all have their digits there, and
/// many have signs of the US one. Else nothing.
QString withoutShift(QChar sign, KeyCode code) {
    const auto place = static_cast<std::size_t>(code);
    if (place >= usCharacters.size()) return {};
    const char32_t plain = usCharacters[place];
    const bool isOnDigit = !sign.isDigit() && plain >= U'0' && plain <= U'9';
    return isOnDigit || usShiftedCharacters[place] == sign.unicode() ? QString(QChar(plain)) : QString();
}

/// What a key of letters, signs or digits types. Where the layout isn't known, Qt's name of the key must do.
void readTexts(const QKeyEvent& event, KeyEvent& result) {
    result.characters = utf8(event.text());
    if (isOnKeypad(event)) {
        if (event.key() == Qt::Key_Enter) result.characters = "\r";
        typesAlways(result);
    } else if (const auto texts = Keymap::shared().texts(event.nativeScanCode(), event.nativeModifiers())) {
        result.charactersIgnoringModifiers = texts->typed;
        result.plainCharacters = texts->plain;
        result.shiftedCharacters = texts->shifted;
    } else {
        const bool hasSign = event.key() > 0 && event.key() < Qt::Key_Escape;
        const QString sign = hasSign ? QString(QChar(event.key())) : QString();
        const bool isShifted = event.modifiers().testFlag(Qt::ShiftModifier);
        const bool isShiftedSign = isShifted && hasSign && !sign[0].isLetter();
        result.plainCharacters = utf8(isShiftedSign ? withoutShift(sign[0], result.code) : sign.toLower());
        result.shiftedCharacters = utf8(isShifted ? sign : sign.toUpper());
        result.charactersIgnoringModifiers = isShifted ? result.shiftedCharacters : result.plainCharacters;
    }
}

} // namespace

struct KeyReader::Key {
    explicit Key(const QKeyEvent& event)
        : id(event.nativeScanCode() != 0 ? event.nativeScanCode() : static_cast<std::uint32_t>(event.key())),
          code(codeOfPlace(event)),
          character(namedCharacter(event.key())) {
        if (const ModifierKey* modifier = modifierKey(event.key(), code)) {
            kind = modifier->kind;
            code = code == modifier->right ? modifier->right : modifier->left;
        } else if (const auto* found = std::ranges::find(functionKeys, event.key(), &FunctionKey::key);
                   found != std::end(functionKeys)) {
            code = found->code;
            text = found->text;
        } else if (goesByFunction(code)) {
            code = static_cast<KeyCode>(firstUnnamedCode + event.nativeScanCode() - firstLinuxCode);
        }
    }

    std::uint32_t id;
    KeyCode code;
    char32_t character;    ///< of a key that types nothing
    KeyModifier kind{};    ///< of a modifier key
    std::string_view text; ///< where it doesn't depend on the layout
};

KeyReader::KeyReader() {
    Keymap::shared();
}

std::optional<KeyEvent> KeyReader::read(const QKeyEvent& event) {
    if (event.key() == Qt::Key_AltGr || event.key() == Qt::Key_Mode_switch) return std::nullopt;
    const Key key(event);
    const bool isPress = event.type() != QEvent::KeyRelease;
    const auto before = held_.find(key.id);
    const bool wasHeld = before != held_.end();
    if (!isPress && (!wasHeld || event.isAutoRepeat())) return std::nullopt;

    const Held held =
        wasHeld ? before->second
                : Held{.code = key.code, .kind = key.kind, .capsLockWasOn = isOn(capsLockState, event)};
    if (isPress) {
        held_.insert_or_assign(key.id, held);
    } else {
        held_.erase(before);
    }
    if (held.kind != KeyModifier{}) return wasHeld && isPress ? std::nullopt : readModifier(event, key, held);

    KeyEvent result;
    result.type = isPress ? KeyEvent::Type::down : KeyEvent::Type::up;
    result.code = held.code;
    result.modifiers = modifiers(event, key);
    result.isRepeat = isPress && (wasHeld || event.isAutoRepeat());
    if (key.character != 0) {
        appendScalar(result.characters, key.character);
        typesAlways(result);
        result.modifiers.insert(KeyModifier::function);
    } else if (!key.text.empty()) {
        result.characters = key.text;
        typesAlways(result);
    } else {
        readTexts(event, result);
    }
    return result;
}

/// The state of the server is that before the event, and Qt's guess at the one after it is wrong with both
/// Shift keys down: the keys that are held count.
std::optional<KeyEvent> KeyReader::readModifier(const QKeyEvent& event, const Key& key,
                                                const Held& held) const {
    const bool isPress = event.type() != QEvent::KeyRelease;
    KeyEvent result;
    result.type = KeyEvent::Type::flagsChanged;
    result.code = held.code;
    result.modifiers = modifiers(event, key);
    if (held.kind != KeyModifier::capsLock) {
        const auto isHeld = [&](KeyModifier kind) {
            return std::ranges::any_of(held_, [&](const auto& other) { return other.second.kind == kind; });
        };
        result.modifiers.set(held.kind, isHeld(held.kind));
        // Alt with Shift counts as Meta there.
        if (event.key() == Qt::Key_Meta)
            result.modifiers.set(KeyModifier::command, isHeld(KeyModifier::command));
        return result;
    }
    // It switches on at its press, but off at its release.
    if (isPress == held.capsLockWasOn) return std::nullopt;
    result.modifiers.set(KeyModifier::capsLock, isPress);
    return result;
}

KeyModifiers KeyReader::modifiers(const QKeyEvent& event, const Key& key) const {
    const Qt::KeyboardModifiers flags = event.modifiers();
    KeyModifiers result;
    result.set(KeyModifier::shift, flags.testFlag(Qt::ShiftModifier));
    result.set(KeyModifier::control, flags.testFlag(Qt::ControlModifier));
    result.set(KeyModifier::option, flags.testFlag(Qt::AltModifier));
    result.set(KeyModifier::command, flags.testFlag(Qt::MetaModifier));
    result.set(KeyModifier::capsLock, isOn(capsLockState, event));
    result.set(KeyModifier::numericPad, isOnKeypad(event));
    result.set(KeyModifier::numLock, isOnKeypad(event) && isOn(numLockState, event));
    for (const auto& [id, held] : held_) {
        const auto* side = std::ranges::find(sideFlags, held.code, &SideFlag::code);
        if (side != std::end(sideFlags) && (result.contains(side->kind) || side->kind == key.kind))
            result.insert(side->side);
    }
    return result;
}

std::optional<QKeyCombination> chordByPlace(const QKeyEvent& event) {
    if (event.key() >= Qt::Key_A && event.key() <= Qt::Key_Z) return std::nullopt;
    const auto place = static_cast<std::size_t>(codeOfPlace(event));
    const char32_t character = place < usCharacters.size() ? usCharacters[place] : U' ';
    if (character == U' ') return std::nullopt;
    const bool isLetter = character >= U'a' && character <= U'z';
    const auto key = static_cast<Qt::Key>(isLetter ? character - U'a' + Qt::Key_A : character);
    return QKeyCombination(event.modifiers() & ~Qt::KeypadModifier, key);
}

} // namespace platform
