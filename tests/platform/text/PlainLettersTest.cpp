#include "platform/text/PlainLetters.h"

#include "platform/text/ShapedText.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

namespace platform {

namespace {

TEST(PlainLetters, AreTheSameInAnyTextOfAFontThatDrawsThemApart) {
    for (const char* const family : {"DejaVu Sans Mono", "Noto Sans Mono"}) {
        const Font font = Font::named(family, 13).value();
        ASSERT_TRUE(drawsLettersApart(font)) << family;
        std::vector<char16_t> letters;
        for (char32_t letter = 0; letter < plainLettersEnd; ++letter)
            if (isPlainLetter(letter) && font.glyph(letter)) letters.push_back(static_cast<char16_t>(letter));
        std::mt19937 random(1);
        for (int line = 0; line < 50; ++line) {
            std::u16string text;
            for (int i = 0; i < 80; ++i) text += letters[random() % letters.size()];
            const auto shaped = shape(text, font);
            ASSERT_EQ(shaped->runs.size(), 1U);
            ASSERT_EQ(shaped->runs[0].glyphs.size(), text.size());
            for (std::size_t i = 0; i < text.size(); ++i)
                ASSERT_EQ(shaped->runs[0].glyphs[i].glyph, font.glyph(text[i]))
                    << family << ' ' << int(text[i]);
        }
    }
}

TEST(PlainLetters, TouchEachOtherInAFontWithLigatures) {
    const Font font = Font::named("DejaVu Sans", 13).value();
    ASSERT_LT(shape(u"fi", font)->runs[0].glyphs.size(), 2U);
    EXPECT_FALSE(drawsLettersApart(font));
}

TEST(PlainLetters, AreMissingInSomeFonts) {
    EXPECT_TRUE(hasAllOfAscii(Font::named("DejaVu Sans", 13).value()));
    EXPECT_FALSE(hasAllOfAscii(Font::named("Noto Color Emoji", 13).value()));
}

} // namespace

} // namespace platform
