#include "app/vault/MasterKeys.h"

#include <gtest/gtest.h>
#include <numeric>

using namespace tidewell;

namespace {

std::string hex(std::span<const std::uint8_t> bytes) {
    std::string text;
    for (const std::uint8_t byte : bytes) {
        text += "0123456789abcdef"[byte >> 4];
        text += "0123456789abcdef"[byte & 15];
    }
    return text;
}

constexpr MasterKeys::Salt salt = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};

} // namespace

TEST(MasterKeys, areTheSameOnEveryMachine) {
    const auto keys = MasterKeys::derive("silver maple lanterns", salt, 600'000);
    ASSERT_TRUE(keys);
    EXPECT_EQ(hex(keys->encKey.bytes()), "58a16b563025e8084775a4dbb1dc570cd349aa9a6fa73ee0820eb754a304782d");
    EXPECT_EQ(hex(keys->authKey.bytes()), "8c55f389c5a21aa7b29d1f6d937f5208f0b5d21d2ba11ded409101f88fc0c1cf");
    EXPECT_EQ(MasterKeys(keys->rawRepresentation()), *keys);
}

TEST(MasterKeys, dependOnEveryByteOfTheirOrigin) {
    MasterKeys::Salt otherSalt = salt;
    otherSalt[15] ^= 1;
    const std::expected<MasterKeys, VaultError> derived[] = {
        MasterKeys::derive("й", salt, 2),  MasterKeys::derive("и\u0306", salt, 2),
        MasterKeys::derive("й ", salt, 2), MasterKeys::derive("", salt, 2),
        MasterKeys::derive("й", salt, 3),  MasterKeys::derive("й", otherSalt, 2),
    };
    for (const auto& one : derived) {
        ASSERT_TRUE(one);
        for (const auto& other : derived) {
            EXPECT_EQ(one->encKey == other->encKey, &one == &other);
            EXPECT_EQ(one->authKey == other->authKey, &one == &other);
        }
    }
}

TEST(MasterKeys, refuseAnImpossibleIterationCount) {
    for (const std::int64_t iterations : {-1LL, 0LL, 2'147'483'648LL, 4'294'967'297LL})
        EXPECT_EQ(MasterKeys::derive("password", salt, iterations),
                  std::unexpected(VaultError{VaultError::Kind::crypto}))
            << iterations;
}

TEST(MasterKeys, tellAWrongPasswordFromABadDocument) {
    const auto keys = MasterKeys::derive("password", salt, 1);
    const auto box = platform::seal(platform::bytesOf("[]"), keys->encKey);
    const std::unexpected wrongPassword(VaultError{VaultError::Kind::wrongPassword});
    EXPECT_EQ(keys->open(*box), std::unexpected(VaultError{VaultError::Kind::other, "not a JSON object"}));
    EXPECT_EQ(MasterKeys().open(*box), wrongPassword);
    EXPECT_EQ(keys->open({}), wrongPassword);
}
