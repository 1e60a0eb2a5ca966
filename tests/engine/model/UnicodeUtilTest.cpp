/*
 * Checks the Unicode tables and the functions built on them: the width class and grapheme
 * properties of a scalar, the columns of a whole character, lookup in a range table, presentation
 * selectors, and the conversion of UTF-16 ranges to byte ranges. Most tests walk a table of cases,
 * with a trace or message that names the failing one.
 */
#include "engine/model/UnicodeUtil.h"

#include <gtest/gtest.h>
#include <limits>

namespace cobaltine::UnicodeUtil {
namespace {

using namespace std::literals;

TEST(UnicodeUtil, knowsWidthAndPropertiesOfAScalar) {
    // The properties are compared as raw bits, so a change in any one of them fails the case.
    struct Case {
        char32_t scalar;
        WidthClass width;
        int properties;
    };
    using enum WidthClass;
    // Many cases stand at a border where the answer changes: U+007E and U+007F, or U+AC00 and
    // U+AC01. NUL takes zero columns while BEL and DEL are not printable, and a lone surrogate
    // still gets an answer, one column.
    const Case cases[] = {
        {0x0000, zeroColumns, 0x06},  // NUL
        {0x0007, notPrintable, 0x06}, // BEL
        {0x0041, oneColumn, 0x00},    // A
        {0x007E, oneColumn, 0x00},    // ~
        {0x007F, notPrintable, 0x06}, // DEL
        {0x00A0, oneColumn, 0x00},    // no-break space
        {0x00AD, oneColumn, 0x06},    // soft hyphen
        {0x0300, zeroColumns, 0xD0},  // combining grave accent
        {0x0600, oneColumn, 0x08},    // Arabic number sign, stands before digits
        {0x0903, zeroColumns, 0x20},  // Devanagari visarga
        {0x0915, oneColumn, 0x40},    // Devanagari ka
        {0x094D, zeroColumns, 0x90},  // Devanagari virama
        {0x1100, twoColumns, 0x01},   // Hangul L
        {0x115F, twoColumns, 0x01},   // Hangul L filler
        {0x1160, zeroColumns, 0x02},  // Hangul V
        {0x11A8, zeroColumns, 0x03},  // Hangul T
        {0x200B, zeroColumns, 0x06},  // zero width space
        {0x200C, zeroColumns, 0x10},  // zero width non-joiner
        {0x200D, zeroColumns, 0xD0},  // zero width joiner
        {0x2764, oneColumn, 0x00},    // heart
        {0x302A, zeroColumns, 0xD0},  // ideographic tone mark, wide by its block
        {0x3000, twoColumns, 0x00},   // ideographic space
        {0xAC00, twoColumns, 0x04},   // Hangul LV
        {0xAC01, twoColumns, 0x05},   // Hangul LVT
        {0xD800, oneColumn, 0x00},    // surrogate
        {0xE000, oneColumn, 0x00},    // private use
        {0x1F1E6, twoColumns, 0x00},  // regional indicator
        {0x1F3FB, twoColumns, 0xD0},  // skin tone
        {0x1F600, twoColumns, 0x00},  // grinning face
        {0x18D80, twoColumns, 0x00},  // Tangut, new in 17.0
        {0x1FAC8, twoColumns, 0x00},  // emoji, new in 17.0
        {0x2FFFE, oneColumn, 0x00},   // noncharacter
        {0x3FFFD, twoColumns, 0x00},  // unassigned, in a plane of ideographs
        {0xE0001, zeroColumns, 0x06}, // language tag
        {0x10FFFF, oneColumn, 0x00},  // the last one
    };
    for (const Case& each : cases) {
        // The cast is needed because a char32_t cannot be written to a char stream in C++20. A
        // failure then names its scalar in hexadecimal, such as U+1f600.
        SCOPED_TRACE(testing::Message() << "U+" << std::hex << static_cast<int>(each.scalar));
        EXPECT_EQ(widthClass(each.scalar), each.width);
        EXPECT_EQ(graphemeProperties(each.scalar).bits, each.properties);
    }
}

TEST(UnicodeUtil, countsTheColumnsOfACharacter) {
    // Holds the same character in UTF-8 and UTF-32, because both overloads have to agree.
    struct Case {
        std::string_view utf8;
        std::u32string_view scalars;
        int columns;
        int columnsWithNarrowFlagHalves;
    };
    // Columns are not simply summed. A heart takes one, and two with the emoji selector U+FE0F,
    // but "A" stays at one with the same selector. A thumb with a skin tone takes two, not four.
    // The conjunct takes one for each consonant and none for its virama. The narrow option changes
    // only half a flag, from two columns to one; a full pair stays at two.
    const Case cases[] = {
        {""sv, U""sv, 0, 0},
        {"a", U"a", 1, 1},
        {"\u0301", U"\u0301", 0, 0},
        {"e\u0301", U"e\u0301", 1, 1},
        {"\u0915\u093E", U"\u0915\u093E", 2, 2},             // a spacing vowel sign
        {"\u0915\u094D", U"\u0915\u094D", 1, 1},             // a virama
        {"\u0915\u094D\u0937", U"\u0915\u094D\u0937", 2, 2}, // a conjunct
        {"\u2764", U"\u2764", 1, 1},
        {"\u2764\uFE0F", U"\u2764\uFE0F", 2, 2},
        {"\u231A\uFE0E", U"\u231A\uFE0E", 1, 1},
        {"A\uFE0F", U"A\uFE0F", 1, 1},
        {"1\uFE0F\u20E3", U"1\uFE0F\u20E3", 2, 2}, // a keycap
        {"\U0001F1FA", U"\U0001F1FA", 2, 1},
        {"\U0001F1FA\U0001F1F8", U"\U0001F1FA\U0001F1F8", 2, 2},
        {"\U0001F44D\U0001F3FD", U"\U0001F44D\U0001F3FD", 2, 2},
        {"\u1100\u1161", U"\u1100\u1161", 2, 2},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.utf8);
        EXPECT_EQ(columnWidth(each.utf8), each.columns);
        EXPECT_EQ(columnWidth(each.scalars), each.columns);
        EXPECT_EQ(columnWidth(each.utf8, RegionalIndicatorWidth::narrow), each.columnsWithNarrowFlagHalves);
        EXPECT_EQ(columnWidth(each.scalars, RegionalIndicatorWidth::narrow),
                  each.columnsWithNarrowFlagHalves);
    }
}

TEST(UnicodeUtil, findsScalarsInATable) {
    // U+261D is in the table and its two neighbours are not, which catches a lookup that is off by
    // one on either side. U+10FFFF tries the far end.
    EXPECT_FALSE(tableContains(0x261C, emojiModifierBases));
    EXPECT_TRUE(tableContains(0x261D, emojiModifierBases));
    EXPECT_FALSE(tableContains(0x261E, emojiModifierBases));
    EXPECT_TRUE(tableContains(0x1FAF8, emojiModifierBases));
    EXPECT_FALSE(tableContains(0x10FFFF, emojiModifierBases));
}

TEST(UnicodeUtil, choosesThePresentationOfTextEmojiOnly) {
    EXPECT_EQ(withTextPresentation("\u263A"), "\u263A\uFE0E");
    EXPECT_EQ(withEmojiPresentation("\u263A"), "\u263A\uFE0F");
    for (const auto* text : {"", "\U0001F600", "\u00A9", "\u263A\uFE0F", "1", "\u263A\u263A"}) {
        EXPECT_EQ(withTextPresentation(text), text);
        EXPECT_EQ(withEmojiPresentation(text), text);
    }
}

TEST(UnicodeUtil, turnsRangesOfUtf16IntoBytes) {
    struct Case {
        Utf16Range range;
        std::optional<ByteRange> bytes;
    };
    // The largest integer as a location or length must be refused without overflowing when the two
    // are added.
    constexpr auto notFound = std::numeric_limits<std::int64_t>::max();
    // In UTF-16 units the text is 1 + 2 + 1 = 4 long, in bytes 2 + 4 + 1 = 7. So location 1 with
    // length 2 is the emoji, bytes 2 to 6; a ByteRange holds its end, not a length. An empty range
    // at the very end is valid. Ranges that begin or end between the emoji's two surrogates are
    // not, nor are those past the end or with a negative number.
    const std::string_view text = "\u00E9\U0001F600z";
    const Case cases[] = {
        {{0, 0}, ByteRange{0, 0}}, {{0, 4}, ByteRange{0, 7}},     {{1, 2}, ByteRange{2, 6}},
        {{4, 0}, ByteRange{7, 7}}, {{2, 1}, std::nullopt},        {{1, 1}, std::nullopt},
        {{4, 1}, std::nullopt},    {{5, 0}, std::nullopt},        {{-1, 1}, std::nullopt},
        {{1, -1}, std::nullopt},   {{notFound, 0}, std::nullopt}, {{1, notFound}, std::nullopt},
    };
    for (const Case& each : cases) {
        EXPECT_EQ(stringRange(each.range, text), each.bytes)
            << each.range.location << "+" << each.range.length;
    }
}

} // namespace
} // namespace cobaltine::UnicodeUtil
