#include "engine/model/ByteScan.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <string>
#include <vector>

using cobaltine::ByteScan;

TEST(ByteScan, stopsAtTheFirstMatchOrWhereNoWholeBlockIsLeft) {
    const auto control = [](const std::string& text, std::int64_t from) {
        return ByteScan::firstControlByte(reinterpret_cast<const std::uint8_t*>(text.data()),
                                          static_cast<std::int64_t>(text.size()), from);
    };
    const std::string plain(40, 'a');
    EXPECT_EQ(control(plain, 0), 32);
    EXPECT_EQ(control(plain.substr(0, 15), 3), 3);
    for (std::size_t at = 0; at < 32; ++at) {
        std::string text = plain;
        text[at] = '\n';
        text[at + 1] = '\x1F';
        EXPECT_EQ(control(text, 0), at);
    }
    std::string text = plain;
    text[20] = '\n';
    EXPECT_EQ(control(text, 21), 37);
    EXPECT_EQ(ByteScan::firstControlByte(nullptr, 100, 7), 7);
}

TEST(ByteScan, findsAByteAnywhereInALongText) {
    for (std::int64_t at = 0; at < 200; ++at) {
        std::vector<std::uint8_t> bytes(220, 'a');
        bytes[at] = 0x7F;
        EXPECT_EQ(ByteScan::firstUnprintableByte(bytes.data(), 220, 0), at);
        EXPECT_EQ(ByteScan::firstUnprintableByte(bytes.data(), 220, at), at);
        EXPECT_EQ(ByteScan::firstUnprintableByte(bytes.data(), 220, at + 1),
                  (220 - at - 1) / 16 * 16 + at + 1);
    }
}

TEST(ByteScan, findsEachKindOfByte) {
    std::uint8_t bytes[48];
    std::fill(std::begin(bytes), std::end(bytes), 0x20);
    bytes[2] = 0x7F;
    bytes[5] = 0x9C;
    bytes[9] = 0x1B;
    EXPECT_EQ(ByteScan::firstNonASCIIByte(bytes, 48, 0), 5);
    EXPECT_EQ(ByteScan::firstControlByte(0x9C, bytes, 48, 0), 5);
    EXPECT_EQ(ByteScan::firstControlByte(0x9C, bytes, 48, 6), 9);
}
