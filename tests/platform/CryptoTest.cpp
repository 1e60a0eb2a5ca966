#include "platform/Crypto.h"
#include "platform/KeyAgreement.h"
#include "platform/Uuid.h"

#include <atomic>
#include <cstdlib>
#include <gtest/gtest.h>
#include <numeric>
#include <thread>

using namespace platform;

namespace {

std::string hex(std::span<const std::uint8_t> bytes) {
    std::string text;
    for (const std::uint8_t byte : bytes) {
        text += "0123456789abcdef"[byte >> 4];
        text += "0123456789abcdef"[byte & 15];
    }
    return text;
}

Bytes bytesFrom(std::uint8_t first, std::size_t count) {
    Bytes bytes(count);
    std::iota(bytes.begin(), bytes.end(), first);
    return bytes;
}

const SealingKey someKey{std::span<const std::uint8_t, 32>(bytesFrom(1, 32))};

} // namespace

// The known answers are those of RFC 7914, section 11, and RFC 5869, cases 1 and 3.
TEST(Crypto, derivesWhatOthersDerive) {
    Bytes result(64);
    ASSERT_TRUE(derivePbkdf2("passwd", bytesOf("salt"), 1, result));
    EXPECT_EQ(hex(result), "55ac046e56e3089fec1691c22544b605f94185216dde0465e68b9d57c20dacbc"
                           "49ca9cccf179b645991664b39d77ef317c71b845b1e30bd509112041d3a19783");
    result.resize(42);
    ASSERT_TRUE(
        deriveHkdf(Bytes(22, 0x0b), bytesFrom(0, 13), "\xf0\xf1\xf2\xf3\xf4\xf5\xf6\xf7\xf8\xf9", result));
    EXPECT_EQ(hex(result),
              "3cb25f25faacd57a90434f64d0362f2a2d2d0a90cf1a5a4c5db02d56ecc4c5bf34007208d5b887185865");
    ASSERT_TRUE(deriveHkdf(Bytes(22, 0x0b), {}, "", result));
    EXPECT_EQ(hex(result),
              "8da4e775a563c18f715f802a063c5a31b8a11f5c5ee1879ec3454e5f3c738d2d9d201395faa4b61a96c8");
}

TEST(Crypto, refusesRoundCountsThatWouldBeAnotherNumber) {
    Bytes result(64);
    for (const std::int64_t rounds : {-1LL, 0LL, 2'147'483'648LL, 4'294'967'297LL})
        EXPECT_FALSE(derivePbkdf2("password", bytesOf("salt"), rounds, result)) << rounds;
    EXPECT_TRUE(derivePbkdf2("", {}, 1, result));
}

TEST(Crypto, aBoxOpensOnlyAsItWasSealed) {
    for (const std::string_view text : {"", "the vault"}) {
        const auto box = seal(bytesOf(text), someKey);
        ASSERT_TRUE(box);
        EXPECT_EQ(box->size(), text.size() + 28);
        EXPECT_NE(seal(bytesOf(text), someKey), box);
        const auto opened = openSealed(*box, someKey);
        ASSERT_TRUE(opened);
        EXPECT_EQ(std::string(opened->begin(), opened->end()), text);

        for (std::size_t at = 0; at < box->size(); ++at) {
            Bytes changed = *box;
            changed[at] ^= 1;
            EXPECT_FALSE(openSealed(changed, someKey)) << "byte " << at;
        }
        EXPECT_FALSE(openSealed(*box, SealingKey()));
        EXPECT_FALSE(openSealed(std::span(*box).first(27), someKey));
    }
}

TEST(Secret, leavesNothingBehind) {
    std::string typed = "short";
    const std::span<const char> place(typed.data(), typed.size());
    {
        SecretText secret(std::move(typed));
        SecretText moved(std::move(secret));
        EXPECT_EQ(moved.view(), "short");
        EXPECT_EQ(secret.view(), "");
    }
    EXPECT_EQ(std::string(place.begin(), place.end()), std::string(5, '\0'));
}

TEST(Uuid, readsOneFormOnly) {
    const auto id = Uuid::parsed("6f9619ff-8b86-D011-b42d-00cf4fc964ff");
    ASSERT_TRUE(id);
    EXPECT_EQ(id->text(), "6F9619FF-8B86-D011-B42D-00CF4FC964FF");
    for (const char* text : {"", "{6f9619ff-8b86-d011-b42d-00cf4fc964ff}", "6f9619ff8b86d011b42d00cf4fc964ff",
                             "6f9619ff-8b86-d011-b42d-00cf4fc964ff ", "6f9619ff-8b86-d011-b42d-00cf4fc964f",
                             "6f9619ff-8b86-d011-b42d-00cf4fc964fg", "6f9619ff-8b86-d011-b42d000cf4fc964ff"})
        EXPECT_FALSE(Uuid::parsed(text)) << text;

    const Uuid random = Uuid::random();
    EXPECT_NE(random, Uuid::random());
    EXPECT_EQ(Uuid::parsed(random.text()), random);
}

TEST(AgreementKey, bothSidesFindTheSameSecret) {
    const auto one = AgreementKey::generate();
    const auto other = AgreementKey::generate();
    ASSERT_TRUE(one && other);
    EXPECT_EQ(one->publicKey()[0], 4);
    const auto secret = one->sharedSecret(other->publicKey());
    ASSERT_TRUE(secret);
    EXPECT_EQ(secret, other->sharedSecret(one->publicKey()));
    EXPECT_NE(secret, one->sharedSecret(one->publicKey()));

    auto offCurve = other->publicKey();
    offCurve[64] ^= 1;
    EXPECT_FALSE(one->sharedSecret(offCurve));
    EXPECT_FALSE(one->sharedSecret({}));
}

TEST(CryptoDeathTest, LetsTheProgramEndWhileKeysAreDerived) {
    const auto endAmidWork = [] {
        static std::atomic<int> begun = 0;
        std::thread([] {
            std::array<std::uint8_t, 32> key{};
            while (fillRandom(key) && derivePbkdf2("tide", key, 20, key)) ++begun;
        }).detach();
        while (begun < 100) std::this_thread::yield();
        std::exit(0);
    };
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    for (int i = 0; i < 5; ++i) EXPECT_EXIT(endAmidWork(), testing::ExitedWithCode(0), "");
}
