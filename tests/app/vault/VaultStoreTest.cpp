#include "app/vault/VaultStore.h"

#include "app/vault/VaultSettings.h"
#include "platform/Base64.h"
#include "platform/File.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>

using namespace tidewell;
namespace fs = std::filesystem;

namespace {

constexpr char password[] = "silver maple lanterns";
constexpr char sharedFile[] =
    R"({"salt":"AAECAwQFBgcICQoLDA0ODw==","iterations":1000,"blob":"AAECAwQFBgcICQoLmA2at6F8euXytJW2ws7USrz6N0NutdrlTbDd3f4ZGgcb0rp8zDi9ubalPpsAS8VqB7z3BmIWKKFui0bps/khHlHHabu/0XlvB51ld943K0lZRB9cYiIIa2OgTpsqYJseFvM8M/+nje8hbNyLBQ==","remoteRev":0,"dirty":false})";

class VaultStoreTest : public testing::Test {
  protected:
    VaultStore storeOn(std::string_view content) {
        EXPECT_TRUE(platform::replaceFile(file, content));
        return VaultStore(*surroundings, settings);
    }

    FreshSurroundings surroundings;
    const fs::path file = surroundings->applicationFolder / "vault.json";
    platform::Settings settings{surroundings->settingsFile};
};

} // namespace

TEST_F(VaultStoreTest, startsWithSetupWhereThereIsNoVault) {
    const VaultStore store(*surroundings, settings);
    EXPECT_EQ(store.phase(), VaultStore::Phase::setup);
    EXPECT_EQ(store.lastError(), std::nullopt);
    EXPECT_EQ(store.syncState(), SyncState{});
}

TEST_F(VaultStoreTest, opensAVaultMadeElsewhere) {
    VaultStore store = storeOn(sharedFile);
    ASSERT_EQ(store.phase(), VaultStore::Phase::locked);
    EXPECT_EQ(store.openLocal(*store.local()->deriveKeys("silver maple lantern")).error().kind,
              VaultError::Kind::wrongPassword);
    EXPECT_EQ(store.phase(), VaultStore::Phase::locked);

    ASSERT_TRUE(store.openLocal(*store.local()->deriveKeys(password)));
    EXPECT_EQ(store.phase(), VaultStore::Phase::unlocked);
    ASSERT_EQ(store.visibleHosts().size(), 1u);
    EXPECT_EQ(store.visibleHosts()[0].displayAddress(), "10.0.0.5");
}

TEST_F(VaultStoreTest, onlyAWholeRecordIsAVault) {
    struct Case {
        const char* from;
        const char* to;
        bool loads;
    };
    const Case cases[] = {
        {R"("dirty":false)", R"("dirty":false,"email":null,"later":[1])", true},
        {R"("iterations":1000)", R"("iterations":1000.0)", true},
        {R"("remoteRev":0,)", "", false},
        {R"("remoteRev":0,)", R"("remoteRev":0.5,)", false},
        {R"("dirty":false)", R"("dirty":"false")", false},
        {R"("dirty":false)", R"("dirty":0)", false},
        {R"("dirty":false)", R"("dirty":false,"email":7)", false},
        {R"({"salt")", R"(["salt")", false},
    };
    for (const Case& example : cases) {
        std::string text = sharedFile;
        text.replace(text.find(example.from), std::string_view(example.from).size(), example.to);
        const VaultStore store = storeOn(text);
        EXPECT_EQ(store.phase(), example.loads ? VaultStore::Phase::locked : VaultStore::Phase::setup)
            << example.to;
        EXPECT_EQ(store.lastError().value_or(""), example.loads ? "" : "Файл хранилища повреждён");
        EXPECT_EQ(platform::readFile(file), text);
    }
}

TEST_F(VaultStoreTest, aDamagedFileMovesAsideBeforeANewVault) {
    const std::string damaged = std::string(sharedFile).substr(1);
    VaultStore store = storeOn(damaged);
    ASSERT_TRUE(store.setDamagedFileAside());
    EXPECT_FALSE(fs::exists(file));
    ASSERT_EQ(std::distance(fs::directory_iterator(surroundings->applicationFolder), {}), 1);
    const fs::path aside = fs::directory_iterator(surroundings->applicationFolder)->path();
    EXPECT_TRUE(aside.filename().string().starts_with("vault.json.damaged-1")) << aside;
    EXPECT_EQ(platform::readFile(aside), damaged);
    EXPECT_TRUE(store.setDamagedFileAside()) << "nothing to move";

    VaultStore good = storeOn(sharedFile);
    ASSERT_TRUE(good.setDamagedFileAside());
    EXPECT_TRUE(fs::exists(file));
}

TEST_F(VaultStoreTest, everySaveSealsAnewAndIsPrivate) {
    VaultStore store = storeOn(sharedFile);
    store.persist(VaultStore::Change::edit);
    EXPECT_EQ(platform::readFile(file), sharedFile) << "saved while locked";

    const auto keys = store.local()->deriveKeys(password);
    ASSERT_TRUE(store.openLocal(*keys));
    std::vector<std::string> blobs{store.local()->blob};
    for (const auto change : {VaultStore::Change::sync, VaultStore::Change::edit, VaultStore::Change::sync}) {
        store.persist(change);
        const auto saved = LocalFile::fromJson(platform::readFile(file).value());
        ASSERT_TRUE(saved);
        EXPECT_EQ(saved, store.local());
        EXPECT_EQ(saved->open(*keys), store.data());
        EXPECT_EQ(saved->dirty, blobs.size() > 1);
        EXPECT_EQ(std::ranges::count(blobs, saved->blob), 0);
        blobs.push_back(saved->blob);
    }
    struct stat status{};
    ASSERT_EQ(stat(file.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777u, 0600u);

    fs::remove_all(surroundings->applicationFolder);
    store.persist(VaultStore::Change::edit);
    EXPECT_EQ(store.lastError(), "Не удалось сохранить хранилище: No such file or directory");
}

TEST_F(VaultStoreTest, hidesWhatWasDeleted) {
    const auto keys = MasterKeys::derive(password, {}, 1);
    LocalFile local;
    ASSERT_TRUE(local.seal({.hosts = {{.label = "a"}, {.label = "b", .deleted = true}, {.label = "c"}},
                            .keys = {{.deleted = true}},
                            .snippets = {{.name = "s"}}},
                           *keys));
    VaultStore store = storeOn(local.json());
    ASSERT_TRUE(store.openLocal(*keys));
    ASSERT_EQ(store.visibleHosts().size(), 2u);
    EXPECT_EQ(store.visibleHosts()[1].label, "c");
    EXPECT_TRUE(store.visibleKeys().empty());
    EXPECT_EQ(store.visibleSnippets().size(), 1u);
}

TEST_F(VaultStoreTest, synchronisesOnlyWithASafeAddress) {
    struct Case {
        const char* address;
        const char* allowHttp;
        bool usable;
    };
    const Case cases[] = {
        {"https://example.org/sync", nullptr, true},
        {"http://example.org/", nullptr, false},
        {"http://example.org/", "true", false},
        {"http://example.org/", "1", true},
        {"ftp://example.org/", "1", false},
        {"example.org", "1", false},
        {"https://", nullptr, false},
        {"https://exa mple.org", nullptr, false},
        {"", nullptr, false},
    };
    const VaultStore store(*surroundings, settings);
    for (const Case& example : cases) {
        settings.set(setting::serverURL, example.address);
        if (example.allowHttp) setenv("TIDEWELL_ALLOW_HTTP", example.allowHttp, 1);
        const auto client = store.makeSyncClient(" \t\u00A0Анна@Example.ORG\n ");
        unsetenv("TIDEWELL_ALLOW_HTTP");
        EXPECT_EQ(client.has_value(), example.usable) << example.address;
        if (client) EXPECT_EQ(*client, (SyncClient{example.address, "анна@example.org\n"}));
    }
}

TEST_F(VaultStoreTest, leavesEarlierServersBehind) {
    const std::string current = setting::serverURL.fallback;
    for (const auto& [stored, expected] : {std::pair("https://vault.tidewell.invalid/v1", current.c_str()),
                                           std::pair("https://tidewell.invalid/sync/", current.c_str()),
                                           std::pair("https://example.org/", "https://example.org/")}) {
        settings.set(setting::serverURL, stored);
        const VaultStore store(*surroundings, settings);
        EXPECT_EQ(settings[setting::serverURL], expected) << stored;
    }
}

TEST_F(VaultStoreTest, oneProgramAtATimeMayChangeTheVault) {
    const auto claimed = surroundings->claim();
    ASSERT_TRUE(claimed);
    const pid_t other = fork();
    if (other == 0) _exit(surroundings->claim().error() == std::errc::operation_would_block ? 7 : 1);
    int status = 0;
    waitpid(other, &status, 0);
    EXPECT_EQ(WEXITSTATUS(status), 7);
}
