/*
 * Checks the bytes that encodeKittyKey makes of an event under given Kitty flags, and that
 * functional keys and their host names lead to each other. The first test is a table in which the
 * other keyboard modes keep their defaults; the second walks the whole key enumeration.
 */
#include "engine/process/KittyKeyEncoder.h"

#include "engine/process/HostKeyNames.h"

#include <gtest/gtest.h>

namespace cobaltine {
namespace {

using Key = KittyFunctionalKey;
using Type = KittyKeyboardEventType;
using enum KittyKeyboardModifier;

/// What no key of a keyboard router leads to, but other callers may ask for.
TEST(KittyKeyEncoder, encodesWhatOtherCallersSend) {
    // The flags are the raw bits of the Kitty protocol, so 24 is 8 + 16 and 28 is 4 + 8 + 16. An
    // empty bytes field means that nothing is sent.
    struct Case {
        std::string_view name;
        KittyKeyEvent event;
        std::uint8_t flags;
        std::string_view bytes;
    };
    // Modifiers are sent as their sum plus one: Control-Shift is 4 + 1 + 1 = 6. Hyper with Caps
    // Lock gives 16 + 1 = 17, as the lock is left out there, while Num Lock with an arrow under
    // flag 1 counts, 128 + 1 = 129. Text follows as decimal scalars, "hi" as 104:105, without its
    // control characters.
    const Case cases[] = {
        {"without flags text wins", {.key = U'c', .modifiers = ctrl, .text = "c"}, 0, "c"},
        {"with flags the chord wins", {.key = U'c', .modifiers = ctrl, .text = "c"}, 1, "\033[99;5u"},
        {"no old form for Control-Shift", {.key = U'a', .modifiers = {ctrl, shift}}, 0, "\033[97;6u"},
        {"no old form for Hyper", {.key = U'a', .modifiers = {hyper, capsLock}}, 0, "\033[97;17u"},
        {"nothing for Super with an arrow", {.key = Key::up, .modifiers = super}, 0, ""},
        {"text is no release", {.key = U'a', .eventType = Type::release, .text = "a"}, 2, ""},
        {"releases need their flag", {.key = U'a', .eventType = Type::release}, 1, ""},
        {"volume", {.key = Key::volumeUp}, 0, ""},
        {"volume", {.key = Key::volumeUp}, 1, "\033[57439u"},
        {"the last key", {.key = Key::isoLevel5Shift}, 8, "\033[57454u"},
        {"Num Lock", {.key = Key::up, .modifiers = numLock}, 1, "\033[1;129A"},

        {"text alone", {.text = "hi"}, 0, "hi"},
        {"text alone", {.text = "hi"}, 24, "\033[0;;104:105u"},
        {"text alone with Control is a key", {.modifiers = ctrl, .text = "x"}, 1, "\033[120;5u"},
        {"no text, no key", {}, 0, ""},
        {"control characters are no text", {.key = U'a', .text = "a\t\u0085b"}, 24, "\033[97;;97:98u"},
        {"text of several scalars is not the base key's",
         {.key = U'é', .text = "e\u0301", .baseLayoutKey = U'2'},
         28,
         "\033[233;;101:769u"},

        {"Enter commits text", {.key = Key::enter, .text = "日本"}, 1, "日本"},
        {"Backspace edits text", {.key = Key::backspace, .text = "日"}, 1, ""},
        {"Enter's own text is none", {.key = Key::enter, .text = "\r"}, 8, "\033[13u"},
        {"composing", {.key = U'a', .text = "a", .composing = true}, 1, ""},
        {"composing, modifiers are reported",
         {.key = Key::leftShift, .modifiers = shift, .composing = true},
         8,
         "\033[57441;2u"},
    };
    for (const Case& each : cases) {
        // The braces turn the flags into an int, since a std::uint8_t would be printed as a
        // character.
        SCOPED_TRACE(testing::Message() << each.name << ", flags " << int{each.flags});
        EXPECT_EQ(encodeKittyKey(each.event, {.kittyFlags = KittyKeyboardFlags::fromRaw(each.flags)}),
                  each.bytes);
    }
}

TEST(HostKeyNames, leadBackToTheKey) {
    std::vector<Key> nameless;
    // Relies on isoLevel5Shift being the last enumerator; a key added behind it would not be
    // visited.
    for (int raw = 0; raw <= static_cast<int>(Key::isoLevel5Shift); ++raw) {
        const Key key = static_cast<Key>(raw);
        const HostKey names = hostKey(key);
        // An empty HostKey stands for a key without a name. These are collected in order and
        // compared with the full list, so a key that gains or loses its name fails the test.
        if (names == HostKey{}) {
            nameless.push_back(key);
        } else {
            EXPECT_EQ(functionalKey(names), key) << names.key << ' ' << names.code;
        }
    }
    EXPECT_EQ(nameless, (std::vector{Key::mediaReverse, Key::mediaRecord, Key::leftMeta, Key::rightHyper,
                                     Key::rightMeta, Key::isoLevel3Shift, Key::isoLevel5Shift}));

    // The name is that of the ordinary arrow; the code tells the keypad's key apart.
    EXPECT_EQ(hostKey(Key::keypadLeft), (HostKey{"ArrowLeft", "Numpad4"}));
    EXPECT_EQ(hostKey(Key::leftSuper), (HostKey{"MetaLeft", "MetaLeft"}));
    EXPECT_EQ(functionalKey({"5", "Numpad5"}), Key::keypad5);
    // Without a code the left one of two keys is meant.
    EXPECT_EQ(functionalKey({"Alt", ""}), Key::leftAlt);
    EXPECT_EQ(functionalKey({"a", "KeyA"}), std::nullopt);
}

} // namespace
} // namespace cobaltine
