#include "platform/qt/KeyReader.h"

#include "platform/qt/DeadKeys.h"

#include <gtest/gtest.h>
#include <xkbcommon/xkbcommon-keysyms.h>

using namespace platform;

namespace {

/// A key by its place, as X11 has it, and by what Qt makes of it.
struct Key {
    std::uint32_t place;
    Qt::Key key;
    const char* text = "";
    std::uint32_t symbol = 0;
};

constexpr Key letterA{38, Qt::Key_A, "a"};
constexpr Key leftShift{50, Qt::Key_Shift};
constexpr Key rightShift{62, Qt::Key_Shift};
constexpr Key altWithShift{64, Qt::Key_Meta};
constexpr Key altGr{108, Qt::Key_AltGr};
constexpr Key capsLock{66, Qt::Key_CapsLock};
constexpr Key capsLockAsEscape{66, Qt::Key_Escape, "\x1b"};
constexpr Key escapeAsCapsLock{9, Qt::Key_CapsLock};
constexpr Key backspace{22, Qt::Key_Backspace, "\b"};
constexpr Key deleteKey{119, Qt::Key_Delete, "\x7f"};
constexpr Key tabWithShift{23, Qt::Key_Backtab};
constexpr Key keypadHome{79, Qt::Key_Home, "", XKB_KEY_KP_Home};
constexpr Key keypad7{79, Qt::Key_7, "7", XKB_KEY_KP_7};

// In the state of an X event.
constexpr std::uint32_t lockIsOn = 0x02;
constexpr std::uint32_t numLockIsOn = 0x10;

std::optional<KeyEvent> read(KeyReader& reader, QEvent::Type type, const Key& key,
                             Qt::KeyboardModifiers modifiers = {}, std::uint32_t state = 0) {
    return reader.read(
        QKeyEvent(type, key.key, modifiers, key.place, key.symbol, state, QString::fromUtf8(key.text)));
}

constexpr auto press = QEvent::KeyPress;
constexpr auto release = QEvent::KeyRelease;

} // namespace

TEST(KeyReader, aPressOfAKeyThatIsDownIsARepeat) {
    KeyReader reader;
    EXPECT_FALSE(read(reader, press, letterA)->isRepeat);
    EXPECT_TRUE(read(reader, press, letterA)->isRepeat);
    EXPECT_EQ(read(reader, release, letterA)->type, KeyEvent::Type::up);
    EXPECT_FALSE(read(reader, release, letterA)) << "its press never came";
    EXPECT_FALSE(read(reader, press, letterA)->isRepeat);
    reader.releaseAll();
    EXPECT_FALSE(read(reader, release, letterA)) << "it went down in another window";
}

TEST(KeyReader, countsTheModifierKeysThatAreHeld) {
    KeyReader reader;
    const KeyModifiers left{KeyModifier::shift, KeyModifier::leftShift};
    const KeyModifiers right{KeyModifier::shift, KeyModifier::rightShift};
    EXPECT_EQ(read(reader, press, leftShift)->modifiers, left);
    EXPECT_EQ(read(reader, press, rightShift, Qt::ShiftModifier)->modifiers, left | right);
    // Qt thinks that no Shift is held any more.
    const auto event = read(reader, release, leftShift);
    EXPECT_EQ(event->type, KeyEvent::Type::flagsChanged);
    EXPECT_EQ(event->code, KeyCode::leftShift);
    EXPECT_EQ(event->modifiers, right);
    EXPECT_EQ(read(reader, press, letterA, Qt::ShiftModifier)->modifiers, right);
    EXPECT_EQ(read(reader, release, rightShift, Qt::ShiftModifier)->modifiers, KeyModifiers());

    const auto alt = read(reader, press, altWithShift, Qt::ShiftModifier | Qt::MetaModifier);
    EXPECT_EQ(alt->modifiers,
              KeyModifiers({KeyModifier::shift, KeyModifier::option, KeyModifier::leftOption}));
}

TEST(KeyReader, capsLockSwitchesOnAtItsPressAndOffAtItsRelease) {
    KeyReader reader;
    EXPECT_EQ(read(reader, press, capsLock)->modifiers, KeyModifier::capsLock);
    EXPECT_FALSE(read(reader, release, capsLock, {}, lockIsOn));
    EXPECT_EQ(read(reader, press, letterA, {}, lockIsOn)->modifiers, KeyModifier::capsLock);
    EXPECT_FALSE(read(reader, press, capsLock, {}, lockIsOn));
    EXPECT_EQ(read(reader, release, capsLock, {}, lockIsOn)->modifiers, KeyModifiers());
}

TEST(KeyReader, tellsNumLockWithKeysOfTheKeypad) {
    KeyReader reader;
    const KeyModifiers onKeypad{KeyModifier::numericPad, KeyModifier::numLock};
    EXPECT_EQ(read(reader, press, keypad7, Qt::KeypadModifier, numLockIsOn)->modifiers, onKeypad);
    EXPECT_EQ(read(reader, press, keypad7, Qt::KeypadModifier)->modifiers, KeyModifier::numericPad);
    EXPECT_EQ(read(reader, press, letterA, {}, numLockIsOn)->modifiers, KeyModifiers());
}

TEST(KeyReader, namesKeysByWhatTheyDo) {
    struct Case {
        const char* name;
        Key key;
        KeyCode code;
        std::string text;
    };
    const Case cases[] = {
        {"a letter", letterA, KeyCode::a, "a"},
        {"backspace", backspace, KeyCode::backspace, "\x7f"},
        {"delete", deleteKey, KeyCode{128 + 111}, "\uF728"},
        {"Tab with Shift", tabWithShift, KeyCode::tab, "\t"},
        {"Caps Lock that is Escape", capsLockAsEscape, KeyCode::escape, "\x1b"},
        {"a digit of the keypad", keypad7, KeyCode::keypad7, "7"},
        {"the same key when it navigates", keypadHome, KeyCode{128 + 71}, "\uF729"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        KeyReader reader;
        const auto event = read(reader, press, each.key);
        EXPECT_EQ(event->code, each.code);
        EXPECT_EQ(event->characters, each.text);
        EXPECT_EQ(event->plainCharacters, each.text);
    }
    KeyReader reader;
    EXPECT_FALSE(read(reader, press, altGr));
    EXPECT_EQ(read(reader, press, escapeAsCapsLock)->code, KeyCode::capsLock);
    EXPECT_EQ(read(reader, press, altWithShift, Qt::ShiftModifier | Qt::AltModifier)->code,
              KeyCode::leftOption);
}

/// As on Wayland, which tells no layouts.
TEST(KeyReader, knowsWhatASignsKeyTypesWithoutShift) {
    struct Case {
        const char* name;
        Key key;
        std::string plain;
    };
    const Case cases[] = {
        {"a sign over another", {60, Qt::Key_Greater, ">"}, "."},
        {"a sign over a digit", {11, Qt::Key_At, "@"}, "2"},
        {"another layout's over a digit", {16, Qt::Key_Slash, "/"}, "7"},
        {"a French digit, over a sign", {11, Qt::Key_2, "2"}, ""},
        {"another layout's over a sign", {61, Qt::Key_Underscore, "_"}, ""},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        KeyReader reader;
        const auto event = read(reader, press, each.key, Qt::ShiftModifier);
        EXPECT_EQ(event->plainCharacters, each.plain);
        EXPECT_EQ(event->shiftedCharacters, each.key.text);
    }
}

TEST(DeadKeys, makeOneCharacterOfSeveralKeys) {
    using Answer = DeadKeys::Answer;
    DeadKeys keys;
    EXPECT_EQ(keys.press(XKB_KEY_e), Answer::none);
    EXPECT_EQ(keys.press(XKB_KEY_dead_acute), Answer::waiting);
    EXPECT_EQ(keys.press(XKB_KEY_Shift_L), Answer::none);
    EXPECT_EQ(keys.press(XKB_KEY_E), Answer::text);
    EXPECT_EQ(keys.text(), "É");
    EXPECT_EQ(keys.press(XKB_KEY_dead_acute), Answer::waiting);
    EXPECT_EQ(keys.press(XKB_KEY_x), Answer::none);
    EXPECT_EQ(keys.press(XKB_KEY_dead_acute), Answer::waiting);
    keys.reset();
    EXPECT_EQ(keys.press(XKB_KEY_e), Answer::none);
}
