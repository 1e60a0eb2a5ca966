#include "engine/model/GraphemeBreaker.h"

#include "platform/Text.h"
#include "tests/engine/model/GraphemeBreakCases.h"

#include <algorithm>
#include <charconv>
#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace cobaltine {
namespace {

std::vector<std::string_view> split(std::string_view text, char separator) {
    std::vector<std::string_view> parts;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find(separator), text.size());
        parts.push_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}

char32_t scalarFromHex(std::string_view hex) {
    std::uint32_t value = 0;
    std::from_chars(hex.data(), hex.data() + hex.size(), value, 16);
    return value;
}

TEST(GraphemeBreaker, passesUnicodesOwnTest) {
    const auto cases = split(graphemeBreakCases, ',');
    ASSERT_GT(cases.size(), 1000U);
    for (const std::string_view each : cases) {
        SCOPED_TRACE(each);
        GraphemeBreaker breaker;
        std::string text;
        std::vector<std::size_t> lengths;
        for (const std::string_view character : split(each, '|')) {
            const std::size_t start = text.size();
            for (const std::string_view hex : split(character, ' ')) {
                const char32_t scalar = scalarFromHex(hex);
                EXPECT_EQ(breaker.breaksBefore(scalar), text.size() == start) << hex;
                platform::appendScalar(text, scalar);
            }
            lengths.push_back(text.size() - start);
        }

        std::string_view rest = text;
        for (const std::size_t length : lengths) {
            ASSERT_EQ(firstCharacterLength(rest), length);
            rest.remove_prefix(length);
        }
    }
}

TEST(GraphemeBreaker, joinsPictographsAcrossOneJoiner) {
    const std::string woman = "\U0001F469";
    const std::string joiner = "\u200D";
    const std::string family = woman + joiner + woman + joiner + woman;
    EXPECT_EQ(firstCharacterLength(family + woman), family.size());
    const std::string twoJoiners = woman + joiner + joiner;
    EXPECT_EQ(firstCharacterLength(twoJoiners + woman), twoJoiners.size());
}

} // namespace
} // namespace cobaltine
