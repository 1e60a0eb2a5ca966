#include "engine/process/TerminalKeyboardRouter.h"

#include "engine/process/KeyRecognition.h"
#include "platform/Text.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace cobaltine {
namespace {

using namespace std::literals;
using platform::KeyCode;
using platform::KeyEvent;
using platform::KeyModifier;
using platform::KeyModifiers;

/// Remembers what goes to the program; a page that the view scrolls stands there as "<up>" or "<down>".
struct Host : TerminalKeyboardHost {
    TerminalKeyboardModes modes;
    bool optionIsMeta = true;
    bool optionIsMetaForFunctionalKeys = false;
    OptionMetaSide metaSide = OptionMetaSide::both;
    bool sendsControlH = false;
    bool swapsArrows = false;
    std::optional<std::string> accented; ///< what dead keys make of the key
    std::string sent;
    std::vector<TerminalKeyEvent> keys;
    TerminalKeyboardRouter router{*this};

    TerminalKeyboardModes keyboardModes() const override { return modes; }
    bool optionAsMetaKey() const override { return optionIsMeta; }
    bool optionAsMetaKeyForFunctionalKeys() const override { return optionIsMetaForFunctionalKeys; }
    OptionMetaSide optionAsMetaSide() const override { return metaSide; }
    bool backspaceSendsControlH() const override { return sendsControlH; }
    bool swapsHorizontalArrowKeys() const override { return swapsArrows; }
    std::optional<std::string> textWithDeadKeys() override { return accented; }
    void keyboardRouterSend(const TerminalKeyEvent& event, std::string_view bytes) override {
        keys.push_back(event);
        sent += bytes;
    }
    void keyboardRouterSend(std::string_view bytes) override { sent += bytes; }
    void keyboardRouterSendText(std::string_view text) override { sent += text; }
    void keyboardRouterScrollPage(PageDirection direction) override {
        sent += direction == PageDirection::up ? "<up>" : "<down>";
    }
};

enum Layout { us, russian };

struct TextKey {
    KeyCode code;
    std::string_view us, usShifted, russian, russianShifted;
};

constexpr TextKey textKeys[] = {
    {KeyCode::a, "a", "A", "ф", "Ф"},
    {KeyCode::c, "c", "C", "с", "С"},
    {KeyCode::f, "f", "F", "а", "А"},
    {KeyCode::i, "i", "I", "ш", "Ш"},
    {KeyCode::o, "o", "O", "щ", "Щ"},
    {KeyCode::leftBracket, "[", "{", "х", "Х"},
    {KeyCode::slash, "/", "?", ".", ","},
    {KeyCode::semicolon, ";", ":", "ж", "Ж"},
    {KeyCode::digit0, "0", ")", "0", ")"},
    {KeyCode::digit2, "2", "@", "2", "\""},
    {KeyCode::digit3, "3", "#", "3", "№"},
    {KeyCode::digit8, "8", "*", "8", "*"},
    {KeyCode::grave, "`", "~", "ё", "Ё"},
    {KeyCode::space, " ", " ", " ", " "},
    {KeyCode::enter, "\r", "\r", "\r", "\r"},
    {KeyCode::tab, "\t", "\t", "\t", "\t"},
    {KeyCode::backspace, "\x7f", "\x7f", "\x7f", "\x7f"},
    {KeyCode::escape, "\x1b", "\x1b", "\x1b", "\x1b"},
    {KeyCode::keypad5, "5", "5", "5", "5"},
    {KeyCode::keypadAdd, "+", "+", "+", "+"},
    {KeyCode::keypadEnter, "\r", "\r", "\r", "\r"},
};

struct NamedKey {
    std::string_view name;
    KeyCode code;
    char32_t character = 0; ///< of a key that types nothing
    KeyModifiers modifiers{};
};

constexpr KeyCode other{200};
constexpr KeyModifiers keypad{KeyModifier::numericPad, KeyModifier::function};

constexpr NamedKey namedKeys[] = {
    {"Space", KeyCode::space},
    {"Return", KeyCode::enter},
    {"Tab", KeyCode::tab},
    {"Backspace", KeyCode::backspace},
    {"Escape", KeyCode::escape},
    {"Up", KeyCode::up, 0xF700, keypad},
    {"Down", KeyCode::down, 0xF701, keypad},
    {"Left", KeyCode::left, 0xF702, keypad},
    {"Right", KeyCode::right, 0xF703, keypad},
    {"Insert", other, 0xF727, KeyModifier::function},
    {"Delete", other, 0xF728, KeyModifier::function},
    {"Home", other, 0xF729, KeyModifier::function},
    {"End", other, 0xF72B, KeyModifier::function},
    {"PageUp", other, 0xF72C, KeyModifier::function},
    {"PageDown", other, 0xF72D, KeyModifier::function},
    {"PrintScreen", other, 0xF72E, KeyModifier::function},
    {"Pause", other, 0xF730, KeyModifier::function},
    {"Menu", other, 0xF735, KeyModifier::function},
    {"KP5", KeyCode::keypad5, 0, KeyModifier::numericPad},
    {"KPAdd", KeyCode::keypadAdd, 0, KeyModifier::numericPad},
    {"KPEnter", KeyCode::keypadEnter, 0, KeyModifier::numericPad},
    {"KPBegin", KeyCode::keypadBegin, 0xF739, keypad},
    {"KPUp", other, 0xF700, keypad},
    {"KPDelete", other, 0xF728, keypad},
    {"KPPageUp", other, 0xF72C, keypad},
    {"KPPageDown", other, 0xF72D, keypad},
    {"LeftShift", KeyCode::leftShift, 0, {KeyModifier::shift, KeyModifier::leftShift}},
    {"RightAlt", KeyCode::rightOption, 0, {KeyModifier::option, KeyModifier::rightOption}},
    {"CapsLock", KeyCode::capsLock, 0, KeyModifier::capsLock},
};

struct ModifierName {
    std::string_view prefix;
    KeyModifiers modifiers;
};

constexpr ModifierName modifierNames[] = {
    {"Shift-", KeyModifier::shift},
    {"Ctrl-", KeyModifier::control},
    {"Alt-", KeyModifier::option},
    {"LeftAlt-", {KeyModifier::option, KeyModifier::leftOption}},
    {"RightAlt-", {KeyModifier::option, KeyModifier::rightOption}},
    {"Super-", KeyModifier::command},
    {"Caps-", KeyModifier::capsLock},
    {"Num-", KeyModifier::numLock},
};

/// The event of a chord like "Ctrl-Shift-a" as the window system reports it. Letters are named by the US
/// keyboard.
KeyEvent chord(std::string_view name, Layout layout) {
    KeyEvent event;
    for (const auto* modifier = modifierNames; modifier != std::end(modifierNames);) {
        if (name.starts_with(modifier->prefix) && name.size() > modifier->prefix.size()) {
            event.modifiers.insert(modifier->modifiers);
            name.remove_prefix(modifier->prefix.size());
            modifier = modifierNames;
        } else {
            ++modifier;
        }
    }
    char32_t character = 0;
    if (name.size() > 1 && name[0] == 'F') {
        event.code = other;
        event.modifiers.insert(KeyModifier::function);
        character = 0xF704 + static_cast<char32_t>(std::stoi(std::string(name.substr(1)))) - 1;
    } else if (const auto* named = std::ranges::find(namedKeys, name, &NamedKey::name);
               named != std::end(namedKeys)) {
        event.code = named->code;
        event.modifiers.insert(named->modifiers);
        character = named->character;
    } else {
        const auto* key = std::ranges::find(textKeys, name, &TextKey::us);
        EXPECT_NE(key, std::end(textKeys)) << name;
        event.code = key->code;
    }
    if (character != 0) {
        platform::appendScalar(event.characters, character);
        event.plainCharacters = event.shiftedCharacters = event.charactersIgnoringModifiers =
            event.characters;
        return event;
    }
    const auto* key = std::ranges::find(textKeys, event.code, &TextKey::code);
    if (key == std::end(textKeys)) return event;
    event.plainCharacters = layout == us ? key->us : key->russian;
    event.shiftedCharacters = layout == us ? key->usShifted : key->russianShifted;
    event.charactersIgnoringModifiers =
        event.modifiers.contains(KeyModifier::shift) ? event.shiftedCharacters : event.plainCharacters;
    event.characters = event.charactersIgnoringModifiers;
    return event;
}

bool isModifierKey(KeyCode code) {
    return code >= KeyCode::rightCommand && code <= KeyCode::rightControl;
}

/// Presses a key and lets it go; with a star behind its name it is held until it repeats once.
std::string type(Host& host, std::string_view name, Layout layout = us) {
    host.sent.clear();
    const bool isHeld = name.ends_with('*');
    KeyEvent event = chord(name.substr(0, name.size() - (isHeld ? 1 : 0)), layout);
    if (isModifierKey(event.code)) {
        event.type = KeyEvent::Type::flagsChanged;
        host.router.flagsChanged(event);
        event.modifiers = {};
        host.router.flagsChanged(event);
        return host.sent;
    }
    host.router.keyDown(event);
    if (isHeld) {
        event.isRepeat = true;
        host.router.keyDown(event);
        event.isRepeat = false;
    }
    event.type = KeyEvent::Type::up;
    host.router.keyUp(event);
    return host.sent;
}

constexpr TerminalKeyboardModes normal{};
constexpr TerminalKeyboardModes application{
    .kittyFlags = {}, .applicationCursor = true, .applicationKeypad = true, .backarrowKeyMode = true};
constexpr TerminalKeyboardModes applicationCursor{.kittyFlags = {}, .applicationCursor = true};
constexpr TerminalKeyboardModes kitty(std::uint8_t flags) {
    return {.kittyFlags = KittyKeyboardFlags::fromRaw(flags)};
}

TEST(TerminalKeyboardRouter, turnsKeysIntoBytes) {
    struct Case {
        TerminalKeyboardModes modes;
        Layout layout;
        std::string_view key;
        std::string_view bytes;
    };
    const Case cases[] = {
        // Text and control bytes
        {normal, us, "a", "a"},
        {normal, us, "a*", "aa"},
        {normal, us, "Shift-a", "A"},
        {normal, us, "Ctrl-a", "\001"},
        {normal, us, "Ctrl-Shift-a", "\001"},
        {normal, us, "Ctrl-Space", "\000"sv},
        {normal, us, "Ctrl-2", "\000"sv},
        {normal, us, "Ctrl-3", "\033"},
        {normal, us, "Ctrl-[", "\033"},
        {normal, us, "Ctrl-/", "\037"},
        {normal, us, "Ctrl-Shift-/", "\177"},
        {normal, us, "Ctrl-8", "\177"},
        {normal, us, "Ctrl-Shift-`", "\036"},
        {normal, us, "Ctrl-0", "0"},
        {normal, us, "Ctrl-;", ""},
        {normal, us, "Alt-a", "\033a"},
        {normal, us, "Alt-Shift-a", "\033A"},
        {normal, us, "Ctrl-Alt-f", "\033\006"},
        {normal, us, "Ctrl-Alt-o", "\033\017"},
        {normal, us, "Ctrl-Alt-Shift-f", "\033\006"},
        {normal, us, "Ctrl-Alt-Shift-/", "\033\177"},
        {normal, us, "Ctrl-Alt-Shift-;", "\033:"},
        {normal, us, "Super-a", ""},
        {normal, us, "Super-Left", ""},

        {normal, russian, "c", "с"},
        {normal, russian, "Ctrl-c", "\003"},
        {normal, russian, "Ctrl-[", "\033"},
        {normal, russian, "Ctrl-Alt-f", "\033\006"},
        {normal, russian, "Ctrl-Alt-Shift-f", "\033\006"},
        {normal, russian, "Alt-c", "\033c"},
        {normal, russian, "Alt-Shift-c", "\033C"},
        {normal, russian, "Alt-;", "\033;"},
        {normal, russian, "Alt-/", "\033."},

        // Editing keys
        {normal, us, "Return", "\r"},
        {normal, us, "Tab", "\t"},
        {normal, us, "Shift-Tab", "\033[Z"},
        {normal, us, "Backspace", "\177"},
        {normal, us, "Backspace*", "\177\177"},
        {normal, us, "Escape", "\033"},
        {normal, us, "Ctrl-Return", "\r"},
        {normal, us, "Ctrl-Tab", "\t"},
        {normal, us, "Ctrl-Shift-Tab", "\033[Z"},
        {normal, us, "Shift-Backspace", "\177"},
        {normal, us, "Ctrl-Backspace", "\b"},
        {normal, us, "Alt-Return", "\033\r"},
        {normal, us, "Alt-Backspace", "\033\177"},
        {normal, us, "Ctrl-Alt-Backspace", "\033\b"},
        {normal, us, "Alt-Escape", "\033\033"},
        {application, us, "Backspace", "\b"},
        {application, us, "Ctrl-Backspace", "\b"},
        {application, us, "Alt-Backspace", "\033\b"},

        // Keys without text
        {normal, us, "Up", "\033[A"},
        {normal, us, "Left", "\033[D"},
        {normal, us, "Home", "\033[H"},
        {normal, us, "End", "\033[F"},
        {normal, us, "Insert", "\033[2~"},
        {normal, us, "Delete", "\033[3~"},
        {normal, us, "Shift-Up", "\033[1;2A"},
        {normal, us, "Ctrl-Left", "\033[1;5D"},
        {normal, us, "Ctrl-Alt-Left", "\033[1;7D"},
        {normal, us, "Caps-Up", "\033[A"},
        {normal, us, "Alt-Left", "\033b"},
        {normal, us, "Alt-Right", "\033f"},
        {normal, us, "Alt-Up", "\033[A"},
        {normal, us, "Alt-Home", "\033[1;3H"},
        {normal, us, "PageUp", "<up>"},
        {normal, us, "PageDown", "<down>"},
        {normal, us, "KPPageUp", "<up>"},
        {normal, us, "KPPageDown", "<down>"},
        {normal, us, "Shift-PageUp", "\033[5;2~"},
        {normal, us, "PrintScreen", ""},
        {normal, us, "Alt-PrintScreen", ""},
        {normal, us, "Ctrl-Alt-PrintScreen", ""},
        {application, us, "Up", "\033OA"},
        {application, us, "Down", "\033OB"},
        {application, us, "Right", "\033OC"},
        {application, us, "Left", "\033OD"},
        {application, us, "Home", "\033OH"},
        {application, us, "End", "\033OF"},
        {application, us, "Alt-Down", "\033OB"},
        {application, us, "Ctrl-Left", "\033[1;5D"},
        {application, us, "PageUp", "\033[5~"},
        {application, us, "PageDown", "\033[6~"},

        {normal, us, "F1", "\033OP"},
        {normal, us, "F2", "\033OQ"},
        {normal, us, "F3", "\033OR"},
        {normal, us, "F4", "\033OS"},
        {normal, us, "F5", "\033[15~"},
        {normal, us, "F6", "\033[17~"},
        {normal, us, "F7", "\033[18~"},
        {normal, us, "F8", "\033[19~"},
        {normal, us, "F9", "\033[20~"},
        {normal, us, "F10", "\033[21~"},
        {normal, us, "F11", "\033[23~"},
        {normal, us, "F12", "\033[24~"},
        {normal, us, "F13", "\033[1;2P"},
        {normal, us, "F17", "\033[15;2~"},
        {normal, us, "F27", "\033[1;5R"},
        {normal, us, "Shift-F3", "\033[1;2R"},
        {normal, us, "Ctrl-F5", "\033[15;5~"},

        {normal, us, "KP5", "5"},
        {normal, us, "KPAdd", "+"},
        {normal, us, "KPEnter", "\r"},
        {normal, us, "KPUp", "\033[A"},
        {normal, us, "KPDelete", "\033[3~"},
        {normal, us, "KPBegin", ""},
        {normal, us, "Alt-KP5", "\0335"},
        {application, us, "KP5", "\033Ou"},
        {application, us, "KPAdd", "\033Ok"},
        {application, us, "KPEnter", "\033OM"},
        {application, us, "KPUp", "\033Ox"},
        {application, us, "KPBegin", "\033Ou"},
        {application, us, "Ctrl-KPUp", "\033[1;5A"},
        {application, us, "Num-KP5", "5"},
        {application, us, "Num-KPAdd", "+"},
        {application, us, "Num-KPEnter", "\r"},
        {application, us, "Num-KPUp", "\033Ox"},
        {applicationCursor, us, "KPUp", "\033[A"},

        // The kitty protocol: 1, no sequence means two keys
        {kitty(1), us, "a", "a"},
        {kitty(1), us, "Shift-a", "A"},
        {kitty(1), us, "Ctrl-a", "\033[97;5u"},
        {kitty(1), us, "Ctrl-Shift-a", "\033[97;6u"},
        {kitty(1), us, "Alt-a", "\033[97;3u"},
        {kitty(1), us, "Ctrl-Alt-a", "\033[97;7u"},
        {kitty(1), us, "Ctrl-Alt-o", "\033[111;7u"},
        {kitty(2), us, "Ctrl-Alt-Shift-a", "\033[97;8u\033[97;8:3u"},
        {kitty(1), us, "Super-a", "\033[97;9u"},
        {kitty(1), us, "Ctrl-Space", "\033[32;5u"},
        {kitty(1), russian, "c", "с"},
        {kitty(1), russian, "Ctrl-c", "\033[99;5u"},
        {kitty(1), russian, "Ctrl-[", "\033[91;5u"},
        {kitty(1), russian, "Ctrl-`", "\033[96;5u"},
        {kitty(1), russian, "Alt-c", "\033[99;3u"},
        {kitty(1), russian, "Ctrl-Alt-c", "\033[99;7u"},
        {kitty(1), russian, "Super-c", "\033[1089;9u"},
        {kitty(1), us, "Escape", "\033[27u"},
        {kitty(1), us, "Return", "\r"},
        {kitty(1), us, "Shift-Return", "\033[13;2u"},
        {kitty(1), us, "Ctrl-Return", "\033[13;5u"},
        {kitty(1), us, "Alt-Return", "\033[13;3u"},
        {kitty(1), us, "Tab", "\t"},
        {kitty(1), us, "Shift-Tab", "\033[9;2u"},
        {kitty(1), us, "Backspace", "\177"},
        {kitty(1), us, "Ctrl-Backspace", "\033[127;5u"},
        {kitty(1), us, "Up", "\033[A"},
        {kitty(1), us, "Caps-Up", "\033[1;65A"},
        {kitty(1), us, "Alt-Left", "\033[1;3D"},
        {kitty(1), us, "Delete", "\033[3~"},
        {kitty(1), us, "PageUp", "\033[5~"},
        {kitty(1), us, "F1", "\033[P"},
        {kitty(1), us, "F3", "\033[13~"},
        {kitty(1), us, "F13", "\033[57376u"},
        {kitty(1), us, "PrintScreen", "\033[57361u"},
        {kitty(1), us, "Pause", "\033[57362u"},
        {kitty(1), us, "Menu", "\033[57363u"},
        {kitty(1), us, "KP5", "\033[57404u"},
        {kitty(1), us, "KPEnter", "\033[57414u"},
        {kitty(1), us, "Num-KP5", "\033[57404u"},
        {kitty(1), us, "KPUp", "\033[57419u"},
        {kitty(1), us, "KPBegin", "\033[57427u"},
        {kitty(1), us, "LeftShift", ""},

        // 2, repeats and releases
        {kitty(2), us, "a*", "aa\033[97;1:3u"},
        {kitty(2), us, "Ctrl-a", "\001\033[97;5:3u"},
        {kitty(2), us, "Up*", "\033[A\033[1;1:2A\033[1;1:3A"},
        {kitty(2), us, "F5", "\033[15~\033[15;1:3~"},
        {kitty(3), us, "Ctrl-a*", "\033[97;5u\033[97;5:2u\033[97;5:3u"},
        {kitty(3), us, "Escape", "\033[27u\033[27;1:3u"},
        {kitty(3), us, "Return", "\r"},
        {kitty(3), us, "Tab", "\t"},
        {kitty(3), us, "Backspace", "\177"},

        // 4, the key on other layouts
        {kitty(4), us, "Ctrl-a", "\001"},
        {kitty(4), us, "Escape", "\033"},
        {kitty(4), us, "F1", "\033OP"},
        {kitty(5), us, "Ctrl-a", "\033[97;5u"},
        {kitty(5), us, "Ctrl-Shift-a", "\033[97:65;6u"},
        {kitty(5), us, "Alt-Shift-/", "\033[47:63;4u"},
        {kitty(5), russian, "Ctrl-c", "\033[99;5u"},
        {kitty(5), russian, "Ctrl-Shift-c", "\033[99:67;6u"},
        {kitty(5), russian, "Alt-Shift-;", "\033[59:58;4u"},
        {kitty(5), russian, "Alt-/", "\033[46::47;3u"},

        // 8, all keys
        {kitty(8), us, "a", "\033[97u"},
        {kitty(8), us, "Shift-a", "\033[97;2u"},
        {kitty(8), us, "Shift-2", "\033[50;2u"},
        {kitty(8), us, "Caps-a", "\033[97;65u"},
        {kitty(8), us, "Return", "\033[13u"},
        {kitty(8), us, "Backspace", "\033[127u"},
        {kitty(8), us, "Up", "\033[A"},
        {kitty(8), us, "LeftShift", "\033[57441;2u"},
        {kitty(10), us, "a*", "\033[97u\033[97;1:2u\033[97;1:3u"},
        {kitty(10), us, "Return", "\033[13u\033[13;1:3u"},
        {kitty(10), us, "LeftShift", "\033[57441;2u\033[57441;1:3u"},
        {kitty(10), us, "RightAlt", "\033[57449;3u\033[57449;1:3u"},
        {kitty(10), us, "CapsLock", "\033[57358;65u\033[57358;1:3u"},

        // 16, the text with the key
        {kitty(24), us, "a", "\033[97;;97u"},
        {kitty(24), us, "Shift-a", "\033[97;2;65u"},
        {kitty(24), us, "Ctrl-a", "\033[97;5u"},
        {kitty(24), us, "KP5", "\033[57404;;53u"},
        {kitty(31), russian, "c", "\033[1089::99;;1089u\033[1089::99;1:3u"},
        {kitty(31), russian, "Shift-c", "\033[1089:1057:99;2;1057u\033[1089:1057:99;2:3u"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(testing::Message() << each.key << (each.layout == us ? "" : " (Russian)") << ", flags "
                                        << int{each.modes.kittyFlags.raw()}
                                        << (each.modes.applicationCursor ? ", application modes" : ""));
        Host host;
        host.modes = each.modes;
        EXPECT_EQ(type(host, each.key, each.layout), each.bytes);
    }
}

TEST(TerminalKeyboardRouter, knowsEveryKeyOfTheKeypad) {
    struct Case {
        KeyCode code;
        char32_t character;
        char applicationLetter;
        int number; ///< in the kitty protocol
    };
    const Case cases[] = {
        {KeyCode::keypad0, '0', 'p', 57399},
        {KeyCode::keypad1, '1', 'q', 57400},
        {KeyCode::keypad2, '2', 'r', 57401},
        {KeyCode::keypad3, '3', 's', 57402},
        {KeyCode::keypad4, '4', 't', 57403},
        {KeyCode::keypad5, '5', 'u', 57404},
        {KeyCode::keypad6, '6', 'v', 57405},
        {KeyCode::keypad7, '7', 'w', 57406},
        {KeyCode::keypad8, '8', 'x', 57407},
        {KeyCode::keypad9, '9', 'y', 57408},
        {KeyCode::keypadDecimal, '.', 'n', 57409},
        {KeyCode::keypadDivide, '/', 'o', 57410},
        {KeyCode::keypadMultiply, '*', 'j', 57411},
        {KeyCode::keypadSubtract, '-', 'm', 57412},
        {KeyCode::keypadAdd, '+', 'k', 57413},
        {KeyCode::keypadEnter, '\r', 'M', 57414},
        {KeyCode::keypadEqual, '=', 'X', 57415},
        {other, 0xF702, 't', 57417},
        {other, 0xF703, 'v', 57418},
        {other, 0xF700, 'x', 57419},
        {other, 0xF701, 'r', 57420},
        {other, 0xF72C, 'y', 57421},
        {other, 0xF72D, 's', 57422},
        {other, 0xF729, 'w', 57423},
        {other, 0xF72B, 'q', 57424},
        {other, 0xF727, 'p', 57425},
        {other, 0xF728, 'n', 57426},
        {KeyCode::keypadBegin, 0xF739, 'u', 57427},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.number);
        KeyEvent event;
        event.code = each.code;
        event.modifiers = KeyModifier::numericPad;
        platform::appendScalar(event.characters, each.character);
        event.charactersIgnoringModifiers = event.characters;
        Host host;
        host.modes = application;
        host.router.keyDown(event);
        host.modes = kitty(1);
        host.router.keyDown(event);
        EXPECT_EQ(host.sent, platform::formatted("\033O%c\033[%du", each.applicationLetter, each.number));
    }
}

TEST(TerminalKeyboardRouter, tellsTheModifierKeysOfBothSidesApart) {
    struct Case {
        KeyCode code;
        KeyModifier either, own, twin;
        int number; ///< in the kitty protocol
        int parameter;
    };
    using enum KeyModifier;
    const Case cases[] = {
        {KeyCode::leftShift, shift, leftShift, rightShift, 57441, 2},
        {KeyCode::leftControl, control, leftControl, rightControl, 57442, 5},
        {KeyCode::leftOption, option, leftOption, rightOption, 57443, 3},
        {KeyCode::leftCommand, command, leftCommand, rightCommand, 57444, 9},
        {KeyCode::rightShift, shift, rightShift, leftShift, 57447, 2},
        {KeyCode::rightControl, control, rightControl, leftControl, 57448, 5},
        {KeyCode::rightOption, option, rightOption, leftOption, 57449, 3},
        {KeyCode::rightCommand, command, rightCommand, leftCommand, 57450, 9},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.number);
        Host host;
        host.modes = kitty(10);
        KeyEvent event;
        event.type = KeyEvent::Type::flagsChanged;
        event.code = each.code;
        event.modifiers = {each.either, each.own, each.twin};
        host.router.flagsChanged(event);
        event.modifiers = {each.either, each.twin}; // which is still held
        host.router.flagsChanged(event);
        EXPECT_EQ(host.sent, platform::formatted("\033[%d;%du\033[%d;%d:3u", each.number, each.parameter,
                                                 each.number, each.parameter));
    }
}

TEST(TerminalKeyboardRouter, knowsTheUsKeyboardByPlace) {
    using enum KeyCode;
    const KeyCode places[] = {grave,     digit1,     digit2, digit3,      digit4,
                              digit5,    digit6,     digit7, digit8,      digit9,
                              digit0,    minus,      equal,  q,           w,
                              e,         r,          t,      y,           u,
                              i,         o,          p,      leftBracket, rightBracket,
                              backslash, a,          s,      d,           f,
                              g,         h,          j,      k,           l,
                              semicolon, apostrophe, z,      x,           c,
                              v,         b,          n,      m,           comma,
                              period,    slash,      space};
    std::u32string characters;
    for (const KeyCode place : places) characters += baseLayoutKey(place).value_or(U'\0');
    EXPECT_EQ(characters, U"`1234567890-=qwertyuiop[]\\asdfghjkl;'zxcvbnm,./ ");
    for (const KeyCode place : {enter, tab, backspace, escape, left, KeyCode{10}, KeyCode{200}})
        EXPECT_FALSE(baseLayoutKey(place));
}

TEST(TerminalKeyboardRouter, followsTheSettingsForOption) {
    Host host;
    host.metaSide = OptionMetaSide::left;
    EXPECT_EQ(type(host, "LeftAlt-a"), "\033a");
    EXPECT_EQ(type(host, "RightAlt-a"), "a");
    EXPECT_EQ(type(host, "Alt-a"), "\033a") << "which Option key it is may be unknown";
    EXPECT_EQ(type(host, "RightAlt-F5"), "\033[15~");
    EXPECT_EQ(type(host, "Ctrl-RightAlt-a"), "");
    host.modes = kitty(9);
    EXPECT_EQ(type(host, "RightAlt-a"), "a")
        << "text of the layout stays text, whatever the program asked for";

    host.optionIsMeta = false;
    EXPECT_EQ(type(host, "RightAlt"), "\033[57449;3u") << "as a key it is Alt all the same";

    host.modes = normal;
    EXPECT_EQ(type(host, "Alt-Return"), "\r");
    host.optionIsMetaForFunctionalKeys = true;
    EXPECT_EQ(type(host, "Alt-Return"), "\033\r");
    EXPECT_EQ(type(host, "Alt-a"), "a");
}

TEST(TerminalKeyboardRouter, sendsTheBackspaceThatTheUserChose) {
    Host host;
    host.sendsControlH = true;
    EXPECT_EQ(type(host, "Backspace"), "\b");
    EXPECT_EQ(type(host, "Alt-Backspace"), "\033\b");
}

TEST(TerminalKeyboardRouter, swapsArrowsForTextFromRightToLeft) {
    Host host;
    host.swapsArrows = true;
    EXPECT_EQ(type(host, "Left"), "\033[C");
    EXPECT_EQ(type(host, "Alt-Left"), "\033f");
    EXPECT_EQ(type(host, "Alt-Right"), "\033b");
    host.modes = kitty(3);
    EXPECT_EQ(type(host, "Left"), "\033[C\033[1;1:3C") << "press and release name the same key";
}

TEST(TerminalKeyboardRouter, callsAKeyTheSameFromItsPressToItsRelease) {
    struct Case {
        std::string_view pressed;
        Layout layoutBefore;
        std::string_view released;
        Layout layoutAfter;
        std::string_view bytes;
    };
    const Case cases[] = {
        {"Ctrl-c", russian, "c", russian, "\033[99;5u\033[99;1:2u\033[99;1:3u"},
        {"c", russian, "Ctrl-c", russian, "\033[1089u\033[1089;5:2u\033[1089;5:3u"},
        {"c", us, "c", russian, "\033[99u\033[99;1:2u\033[99;1:3u"},
        {"c", russian, "c", us, "\033[1089u\033[1089;1:2u\033[1089;1:3u"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(testing::Message() << each.pressed << ", then " << each.released);
        Host host;
        host.modes = kitty(10);
        host.router.keyDown(chord(each.pressed, each.layoutBefore));
        KeyEvent event = chord(each.released, each.layoutAfter);
        event.isRepeat = true;
        host.router.keyDown(event);
        event.isRepeat = false;
        event.type = KeyEvent::Type::up;
        host.router.keyUp(event);
        EXPECT_EQ(host.sent, each.bytes);
        host.sent.clear();
        EXPECT_EQ(type(host, "c", us), "\033[99u\033[99;1:3u") << "the next press names it anew";
    }
}

TEST(TerminalKeyboardRouter, sendsTextThatDeadKeysAndInputMethodsMake) {
    struct Case {
        TerminalKeyboardModes modes;
        std::string_view accented, composed;
    };
    const Case cases[] = {
        {normal, "ä", "日本"},
        {kitty(3), "ä\033[97;1:3u", "日本"},
        {kitty(8), "\033[97u", "日本"},
        {kitty(24), "\033[97;;228u", "\033[0;;26085:26412u"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(int{each.modes.kittyFlags.raw()});
        Host host;
        host.modes = each.modes;
        host.accented = "";
        EXPECT_EQ(type(host, "`"), "") << "it waits for a letter";
        host.accented = "ä";
        EXPECT_EQ(type(host, "a"), each.accented);
        host.sent.clear();
        host.router.insertText("日本");
        EXPECT_EQ(host.sent, each.composed);
    }
}

TEST(TerminalKeyboardRouter, reportsNoReleaseOfKeysThatWereDownWhenFocusWent) {
    Host host;
    host.modes = kitty(3);
    KeyEvent event = chord("a", us);
    host.router.keyDown(event);
    host.router.focusLost();
    event.type = KeyEvent::Type::up;
    host.router.keyUp(event);
    EXPECT_EQ(host.sent, "a");
}

TEST(TerminalKeyboardRouter, namesTheKeyBehindTheBytes) {
    Host host;
    type(host, "Ctrl-Shift-c", russian);
    ASSERT_EQ(host.keys.size(), 1U);
    EXPECT_EQ(host.keys[0].hostKey(), (HostKey{"с", ""}));
    EXPECT_EQ(host.keys[0].modifiers(), 5U);
    EXPECT_EQ(host.keys[0].shiftedKey(), U'С');
    EXPECT_EQ(host.keys[0].baseLayoutKey(), U'c');
}

} // namespace
} // namespace cobaltine
