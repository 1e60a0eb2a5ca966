#include "app/vault/Keychain.h"

#include "platform/Base64.h"
#include "platform/File.h"
#include "tests/app/vault/StandInHardware.h"

#include <gtest/gtest.h>
#include <regex>
#include <sys/stat.h>

using namespace tidewell;
using platform::AgreementKey;
using platform::Bytes;

namespace {

class KeychainTest : public testing::Test {
  protected:
    std::optional<MasterKeys> unlocked() {
        int calls = 0;
        std::optional<MasterKeys> result;
        keychain.unlock("because", [&](std::optional<MasterKeys> keys) {
            ++calls;
            result = keys;
        });
        EXPECT_EQ(calls, 1);
        if (hardware.asked > 0) EXPECT_EQ(hardware.lastReason, "because");
        return result;
    }
    std::string content() const { return platform::readFile(file).value_or(""); }
    Bytes field(const std::string& name) const {
        std::smatch match;
        const std::string text = content();
        if (!std::regex_search(text, match, std::regex("\"" + name + "\":\"([^\"]*)\""))) return {};
        return platform::base64Decoded(match[1].str()).value_or(Bytes());
    }

    const MasterKeys keys = *MasterKeys::derive("password", {}, 1);
    FreshSurroundings surroundings;
    const std::filesystem::path file = surroundings->applicationFolder / "touchid.json";
    StandInHardware hardware;
    Keychain keychain{*surroundings, hardware};
};

} // namespace

TEST_F(KeychainTest, givesTheKeysBackAfterAFingerprint) {
    keychain.enable(keys);
    EXPECT_EQ(unlocked(), keys);

    struct stat status{};
    ASSERT_EQ(stat(file.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777u, 0600u);
    const Bytes ephemeral = field("eph");
    ASSERT_EQ(ephemeral.size(), 65u);
    EXPECT_EQ(ephemeral[0], 4);
    EXPECT_EQ(field("box").size(), 92u);

    keychain.enable(keys);
    EXPECT_NE(field("eph"), ephemeral);
    EXPECT_EQ(unlocked(), keys);

    keychain.disable();
    EXPECT_FALSE(keychain.holdsKeys());
    EXPECT_EQ(unlocked(), std::nullopt);
    EXPECT_EQ(hardware.asked, 2);
}

TEST_F(KeychainTest, aRefusalChangesNothing) {
    keychain.enable(keys);
    const std::string before = content();
    hardware.accepts = false;
    EXPECT_EQ(unlocked(), std::nullopt);
    EXPECT_EQ(content(), before);
    hardware.accepts = true;
    hardware.forgetKeys();
    EXPECT_EQ(unlocked(), std::nullopt) << "the fingerprints have changed";
}

TEST_F(KeychainTest, aDamagedFileAsksForNoFingerprint) {
    for (const char* text :
         {"", "[]", R"({"se":"AA==","eph":"AA=="})", R"({"se":"AA==","eph":"AA==","box":"*"})"}) {
        ASSERT_TRUE(platform::replaceFile(file, text));
        EXPECT_EQ(unlocked(), std::nullopt) << text;
    }
    EXPECT_EQ(hardware.asked, 0);

    keychain.enable(keys);
    const std::string whole = content();
    const std::string box = platform::base64Encoded(field("box"));
    ASSERT_TRUE(platform::replaceFile(
        file, std::string(whole).replace(whole.find(box), box.size(), box.substr(0, 36))));
    ASSERT_EQ(field("box").size(), 27u);
    EXPECT_EQ(unlocked(), std::nullopt);
}

TEST_F(KeychainTest, withoutHardwareNothingIsWritten) {
    Keychain plain(*surroundings, FingerprintHardware::ofThisMachine());
    plain.enable(keys);
    EXPECT_FALSE(plain.holdsKeys());
}
