#include "platform/Characters.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(Characters, areWhatAPersonCounts) {
    const std::string text = "да👨‍👩‍👧e\u0301!";
    EXPECT_EQ(characterCount(text), 5U);
    EXPECT_EQ(characterCount(""), 0U);
    EXPECT_EQ(firstCharacters(text, 3), "да👨‍👩‍👧");
    EXPECT_EQ(firstCharacters(text, 0), "");
    EXPECT_EQ(firstCharacters(text, 9), text);
}

TEST(Characters, becomeLowerCaseInEveryLanguageAlike) {
    EXPECT_EQ(lowercased("ПАРОЛЬ IS İ"), "пароль is i\u0307");
    EXPECT_EQ(lowercased(""), "");
}
