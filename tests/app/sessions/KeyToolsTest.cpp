#include "app/sessions/KeyTools.h"
#include "app/vault/Surroundings.h"
#include "platform/File.h"
#include "tests/app/sessions/SshFixtures.h"

#include <cstdlib>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace tidewell;

namespace {

/// Sends temporary files to a folder of the test, and looks that none is left.
struct KeyToolsTest : testing::Test {
    FreshSurroundings surroundings;
    KeyTools tools{surroundings->askpassProgram};

    KeyToolsTest() { setenv("TMPDIR", surroundings->applicationFolder.c_str(), 1); }
    ~KeyToolsTest() {
        unsetenv("TMPDIR");
        EXPECT_TRUE(std::filesystem::is_empty(surroundings->applicationFolder));
    }
};

} // namespace

TEST_F(KeyToolsTest, makeKeysAndFindTheirPublicHalf) {
    const auto pair = KeyTools::generateEd25519Key("my new key");
    ASSERT_TRUE(pair);
    EXPECT_THAT(pair->publicKey, testing::MatchesRegex("ssh-ed25519 [^ ]+ my-new-key"));
    EXPECT_EQ(tools.derivePublicKey(pair->privateKey, ""), pair->publicKey);
    EXPECT_EQ(tools.derivePublicKey(withCrLf(pair->privateKey), ""), pair->publicKey);
    EXPECT_EQ(tools.derivePublicKey("no key", ""), std::nullopt);
    EXPECT_THAT(KeyTools::generateEd25519Key("")->publicKey, testing::EndsWith(" tidewell"));
}

/// What ssh keeps of it in a file, which only that token can use.
TEST_F(KeyToolsTest, knowAKeyOnAHardwareToken) {
    constexpr const char* privateKey = R"(-----BEGIN OPENSSH PRIVATE KEY-----
b3BlbnNzaC1rZXktdjEAAAAABG5vbmUAAAAEbm9uZQAAAAAAAAABAAAASgAAABpzay1zc2
gtZWQyNTUxOUBvcGVuc3NoLmNvbQAAACBgdGrjoiQKgR7Q9JPY38nwMdwrjzq0CVwrJB0D
BWZ22gAAAARzc2g6AAAAcAAAAAEAAAABAAAAGnNrLXNzaC1lZDI1NTE5QG9wZW5zc2guY2
9tAAAAIGB0auOiJAqBHtD0k9jfyfAx3CuPOrQJXCskHQMFZnbaAAAABHNzaDoBAAAABmhh
bmRsZQAAAAAAAAAFdG9rZW4BAgMEBQY=
-----END OPENSSH PRIVATE KEY-----
)";
    const std::string publicKey =
        "sk-ssh-ed25519@openssh.com AAAAGnNrLXNzaC1lZDI1NTE5QG9wZW5zc2guY29tAAAAIGB0auOiJAqBHtD0k9jfyfAx3CuP"
        "OrQJXCskHQMFZnbaAAAABHNzaDo= token";
    EXPECT_EQ(tools.derivePublicKey(privateKey, ""), publicKey);
    EXPECT_TRUE(KeyTools::isOnToken(publicKey));
    EXPECT_FALSE(KeyTools::isOnToken(KeyTools::generateEd25519Key("sk-")->publicKey));
}

TEST_F(KeyToolsTest, openProtectedKeysWithTheirPassphraseOnly) {
    const KeyTools::KeyPair pair = protectedKey("it's a secret");
    EXPECT_EQ(tools.derivePublicKey(pair.privateKey, "it's a secret"), pair.publicKey);
    EXPECT_EQ(tools.derivePublicKey(pair.privateKey, "wrong"), std::nullopt);
    EXPECT_EQ(tools.derivePublicKey(pair.privateKey, ""), std::nullopt);
}

TEST_F(KeyToolsTest, knowWhichKeysAreProtected) {
    const std::string plain = KeyTools::generateEd25519Key("")->privateKey;
    const std::string secured = protectedKey("secret").privateKey;
    const std::string container = "b3BlbnNzaC1rZXktdjEA"; // the container's magic text

    const std::pair<std::string, bool> keys[] = {
        {plain, false},
        {withCrLf(plain), false},
        {secured, true},
        {withCrLf(secured), true},
        {"-----BEGIN RSA PRIVATE KEY-----\nProc-Type: 4,ENCRYPTED\n", true},
        {container + "AAAABG5vbmUA", false},
        {container + "AAAABG5vbnwA", true},
        {container + "AAAABm5vbmUA", false}, // the name would go beyond the end
        {container + "/////25vbmUA", false},
        {container + "AAAABG5vbnw=", false}, // too short for a key
        {container, false},
        {"", false},
        {"no key at all", false},
    };
    for (const auto& [key, isProtected] : keys) EXPECT_EQ(KeyTools::isEncrypted(key), isProtected) << key;
}

TEST_F(KeyToolsTest, showFingerprintsAsSshDoes) {
    const std::string key =
        "ssh-ed25519 AAAAC3NzaC1lZDI1NTE5AAAAIHUeLkvuOhnqHCzWNh4OYLMuO1oGbBBfUHT6Nc8OPmY0";
    const auto file = surroundings->agentFolder / "k.pub";
    ASSERT_TRUE(platform::replaceFile(file, key + " comment\n"));
    const auto shown = runTool("/usr/bin/ssh-keygen", {"-l", "-f", file}).output;

    const auto fingerprint = KeyTools::fingerprint(key + "  comment");
    ASSERT_TRUE(fingerprint);
    EXPECT_EQ(fingerprint->size(), 7U + 43U);
    EXPECT_THAT(shown, testing::HasSubstr(" " + *fingerprint + " "));
    for (const char* bad : {"", "ssh-ed25519", "ssh-ed25519 ", "ssh-ed25519 AAA", "ssh-ed25519 AAAA\n"})
        EXPECT_EQ(KeyTools::fingerprint(bad), std::nullopt) << bad;
}
