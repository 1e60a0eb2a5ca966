#include "platform/KeyCode.h"

#include <gtest/gtest.h>
#include <linux/input-event-codes.h>
#include <map>

namespace platform {
namespace {

TEST(KeyCode, tellsAllKeysApart) {
    for (const KeypadUse use : {KeypadUse::digits, KeypadUse::navigation}) {
        std::map<KeyCode, std::uint16_t> keys;
        for (std::uint16_t linuxCode = 1; linuxCode <= KEY_MAX; ++linuxCode) {
            const auto [taken, isNew] = keys.emplace(keyCodeFromLinux(linuxCode, use), linuxCode);
            EXPECT_TRUE(isNew) << linuxCode << " has the code of " << taken->second;
        }
    }
}

TEST(KeyCode, knowsWhatTheKeypadDoes) {
    EXPECT_EQ(keyCodeFromLinux(KEY_KP5, KeypadUse::digits), KeyCode::keypad5);
    EXPECT_EQ(keyCodeFromLinux(KEY_KP5, KeypadUse::navigation), KeyCode::keypadBegin);
    EXPECT_EQ(keyCodeFromLinux(KEY_KPPLUS, KeypadUse::navigation), KeyCode::keypadAdd);
    for (const std::uint16_t key : {KEY_KP8, KEY_KPDOT}) {
        EXPECT_LT(keyCodeFromLinux(key, KeypadUse::digits), KeyCode{128});
        EXPECT_GE(keyCodeFromLinux(key, KeypadUse::navigation), KeyCode{128})
            << "its character says what it does";
    }
    EXPECT_GE(keyCodeFromLinux(KEY_NUMLOCK, KeypadUse::digits), KeyCode{128});
}

} // namespace
} // namespace platform
