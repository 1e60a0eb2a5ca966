#include "platform/Text.h"
#include "platform/Base64.h"
#include "platform/Regex.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(Base64, goesBothWays) {
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"\xFB\xFF\xFE?", "+//+Pw=="},
    };
    for (const auto& [bytes, text] : cases) {
        EXPECT_EQ(base64Encoded(bytes), text);
        const auto decoded = base64Decoded(text);
        ASSERT_TRUE(decoded) << text;
        EXPECT_EQ(std::string(decoded->begin(), decoded->end()), bytes);
    }
}

TEST(Base64, refusesWhatIsNotExactlyRight) {
    for (const char* text : {"Zg", "Zg=", "Zg===", "Z===", "====", "Zh==", "Zm9=", "Zg==Zg==", " Zg==",
                             "Zg=\n", "Zm-_", "Zm9v\n", "Z=g="})
        EXPECT_FALSE(base64Decoded(text)) << text;
}

TEST(Base64, acceptsOpenGroupsWhenAsked) {
    for (const char* text : {"", "Zg", "Zm8", "Zm9v", "Zg==", "Zm8="})
        EXPECT_TRUE(base64Decoded(text, Base64Padding::optional)) << text;
    for (const char* text : {"Z", "A", "Zg=", "Zh", "Zm9vA", "Zm9=", "=", "====", "Zm8=="})
        EXPECT_FALSE(base64Decoded(text, Base64Padding::optional)) << text;
}

TEST(Text, replacesWhatIsIllFormedInEitherDirection) {
    EXPECT_EQ(utf16FromUtf8("aя😀"), u"aя😀");
    EXPECT_EQ(utf8FromUtf16(u"aя😀"), "aя😀");
    EXPECT_EQ(utf16FromUtf8("a\xFFz\xE2\x82"), u"a\uFFFDz\uFFFD");
    EXPECT_EQ(utf8FromUtf16(std::u16string{u'a', 0xD800, u'z'}), "a\uFFFDz");
    EXPECT_TRUE(isValidUtf8("aя😀"));
    for (const char* text : {"\xC0\x80", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\xE2\x82"})
        EXPECT_FALSE(isValidUtf8(text));
}

TEST(Text, isTakenApartAndPutTogetherByScalars) {
    std::string_view rest = "aя😀\xE2\x82z\xFF";
    std::u32string scalars;
    while (!rest.empty()) scalars += takeScalar(rest);
    EXPECT_EQ(scalars, U"aя😀\uFFFDz\uFFFD");

    std::string text;
    for (const char32_t scalar : {U'a', U'я', U'😀', char32_t{0xD800}, char32_t{0x110000}}) {
        appendScalar(text, scalar);
    }
    EXPECT_EQ(text, "aя😀\uFFFD\uFFFD");
}

namespace {

std::vector<std::u16string> allMatches(RegexMatcher matcher) {
    std::vector<std::u16string> found;
    while (matcher.find()) found.emplace_back(matcher.textOf(matcher.range()));
    return found;
}

using Found = std::vector<std::u16string>;

} // namespace

TEST(Regex, findsMatchesAndGroups) {
    const auto regex = Regex::compile("(?<user>\\w+)@(\\w+)(:\\d+)?");
    ASSERT_TRUE(regex);
    RegexMatcher matcher = regex->matcher(u"ssh аня@host, bob@db:22");
    ASSERT_TRUE(matcher.find());
    EXPECT_EQ(matcher.range(), (TextRange{4, 12}));
    EXPECT_EQ(matcher.textOf(*matcher.group("user")), u"аня");
    EXPECT_EQ(matcher.group(3), std::nullopt);
    ASSERT_TRUE(matcher.find());
    EXPECT_EQ(matcher.textOf(*matcher.group(3)), u":22");
    EXPECT_FALSE(matcher.find());
    EXPECT_FALSE(Regex::compile("("));
}

TEST(Regex, boundsDecideWhatTheRegionSees) {
    const auto word = Regex::compile("\\bcat\\b|^cat");
    const auto search = [&](bool transparent, bool anchoring) {
        RegexMatcher matcher = word->matcher(u"concat cat");
        matcher.setRegion({.range = {3, 6}, .transparentBounds = transparent, .anchoringBounds = anchoring});
        return allMatches(std::move(matcher));
    };
    EXPECT_EQ(search(false, true), Found{u"cat"});
    EXPECT_EQ(search(true, true), Found{u"cat"});
    EXPECT_EQ(search(true, false), Found{});
}

TEST(Regex, givesUpAtTheDeadlineAndWithoutStack) {
    const auto hopeless = Regex::compile("(a+)+b");
    RegexMatcher matcher = hopeless->matcher(std::u16string(60, u'a'));
    matcher.setDeadline(Clock::now() + 20ms);
    EXPECT_FALSE(matcher.find());
    EXPECT_TRUE(matcher.timedOut());

    const auto deep = Regex::compile("(?:a|b)+$");
    EXPECT_FALSE(deep->matcher(std::u16string(10'000'000, u'a') + u"c").matches());
}
