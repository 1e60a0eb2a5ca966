#include "app/vault/InterfaceTest.h"

#include "tests/app/vault/TestMachine.h"

#include <cstdlib>

using namespace tidewell;

TEST(InterfaceTest, hasAVaultWithThePasswordOfTheTest) {
    unsetenv("TIDEWELL_UI_TEST_DIR");
    EXPECT_FALSE(InterfaceTest::ifAsked());

    TestMachine machine;
    const auto folder = machine.surroundings->applicationFolder / "new" / "vault";
    setenv("TIDEWELL_UI_TEST_DIR", folder.c_str(), 1);
    setenv("TIDEWELL_UI_TEST_PASSWORD", "silver", 1);
    const auto test = InterfaceTest::ifAsked();
    ASSERT_TRUE(test);
    EXPECT_EQ(test->surroundings().settingsFile, folder / "settings.json");

    platform::Settings settings(test->surroundings().settingsFile);
    VaultStore store(test->surroundings(), settings, machine.helpers());
    ASSERT_TRUE(QCoro::waitFor(test->prepare(store)));
    EXPECT_TRUE(std::filesystem::exists(folder / "vault.json"));
    EXPECT_FALSE(settings[setting::syncEnabled]);
    store.lock();
    EXPECT_TRUE(QCoro::waitFor(test->prepare(store))) << "the vault stays";
    EXPECT_TRUE(QCoro::waitFor(store.unlock(secret("silver"))));
    unsetenv("TIDEWELL_UI_TEST_DIR");
    unsetenv("TIDEWELL_UI_TEST_PASSWORD");
}
