#include "platform/images/Picture.h"
#include "platform/Base64.h"
#include "platform/images/Inflate.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(Base64Stream, takesPaddingBehindEveryPiece) {
    const auto decoded = [](std::initializer_list<std::string_view> pieces) -> std::string {
        Base64Stream stream;
        std::vector<std::uint8_t> bytes;
        for (const std::string_view piece : pieces)
            if (!stream.decode(piece, bytes)) return "malformed";
        return stream.isComplete() ? std::string(bytes.begin(), bytes.end()) : "incomplete";
    };
    EXPECT_EQ(decoded({"YWJj", "ZA==", "ZWY=", "Z2hpamts"}), "abcdefghijkl");
    EXPECT_EQ(decoded({"YW", "JjZGV", "mZ2g="}), "abcdefgh");
    EXPECT_EQ(decoded({"YX=="}), "a"); // bits that don't count
    EXPECT_EQ(decoded({"YQ==YQ=="}), "malformed");
    EXPECT_EQ(decoded({"YQ=", "="}), "a");
    EXPECT_EQ(decoded({"YQ="}), "incomplete");
    EXPECT_EQ(decoded({"YQ=", "YQ=="}), "malformed");
    EXPECT_EQ(decoded({"YWJj\nZGVm"}), "malformed");
    EXPECT_EQ(decoded({"YWJjZG"}), "incomplete");
}
