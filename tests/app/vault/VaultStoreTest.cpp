#include "app/vault/VaultStore.h"

#include "app/vault/VaultSettings.h"
#include "platform/Base64.h"
#include "platform/File.h"
#include "tests/app/vault/TestMachine.h"

#include <csignal>
#include <cstdlib>
#include <gtest/gtest.h>
#include <sys/ptrace.h>
#include <sys/stat.h>
#include <sys/wait.h>

using namespace tidewell;
namespace fs = std::filesystem;

namespace {

constexpr char password[] = "silver maple lanterns";
constexpr char sharedFile[] =
    R"({"salt":"AAECAwQFBgcICQoLDA0ODw==","iterations":1000,"blob":"AAECAwQFBgcICQoLmA2at6F8euXytJW2ws7USrz6N0NutdrlTbDd3f4ZGgcb0rp8zDi9ubalPpsAS8VqB7z3BmIWKKFui0bps/khHlHHabu/0XlvB51ld943K0lZRB9cYiIIa2OgTpsqYJseFvM8M/+nje8hbNyLBQ==","remoteRev":0,"dirty":false})";

struct VaultStoreTest : testing::Test, TestMachine {};

} // namespace

TEST_F(VaultStoreTest, startsWithSetupWhereThereIsNoVault) {
    const VaultStore store = freshStore();
    EXPECT_EQ(store.phase(), VaultStore::Phase::setup);
    EXPECT_EQ(store.lastError(), std::nullopt);
    EXPECT_EQ(store.syncState(), SyncState{});
}

TEST_F(VaultStoreTest, opensAVaultMadeElsewhere) {
    VaultStore store = storeOn(sharedFile);
    ASSERT_EQ(store.phase(), VaultStore::Phase::locked);
    EXPECT_EQ(complaint(store.openLocal(*store.local()->deriveKeys("silver maple lantern"))),
              "Неверный мастер-пароль");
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
        {R"("dirty":false)", R"("dirty":true,"known":["AAECAwQFBgcI",7])", true},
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
        EXPECT_EQ(store.lastError().value_or(""),
                  example.loads
                      ? ""
                      : "Файл хранилища повреждён. Он сохранится: новое хранилище не займёт его места.");
        EXPECT_EQ(platform::readFile(file), text);
    }
}

TEST_F(VaultStoreTest, aDamagedFileMovesAsideBeforeANewVault) {
    const std::string damaged = std::string(sharedFile).substr(1);
    VaultStore store = storeOn(damaged);
    ASSERT_TRUE(QCoro::waitFor(store.create(secret("new"))));
    std::vector<std::string> kept;
    for (const auto& entry : fs::directory_iterator(surroundings->applicationFolder))
        if (entry.path().filename().string().starts_with("vault.json.earlier-1"))
            kept.push_back(platform::readFile(entry.path()).value());
    EXPECT_EQ(kept, std::vector{damaged});
}

TEST_F(VaultStoreTest, aFileThatCannotBeReadIsNamedWithTheReason) {
    fs::create_directory(file); // which no rights make readable, also for root
    EXPECT_EQ(freshStore().lastError(),
              "Файл " + file.string() +
                  " не читается: Is a directory. Он сохранится: новое хранилище не займёт его места.");
}

TEST_F(VaultStoreTest, aVaultWhoseDiskComesLateIsNotWrittenOver) {
    const fs::path disk = surroundings->applicationFolder / "disk";
    fs::create_symlink("disk/vault.json", file);
    const std::string isMissing =
        "Хранилище должно быть в " + (disk / "vault.json").string() + ", но там ничего нет.";
    fs::create_symlink("disk", disk); // nothing there can be reached, as while its server is switched off
    EXPECT_EQ(freshStore().lastError(), isMissing);
    fs::remove(disk);
    VaultStore store = freshStore();
    EXPECT_EQ(store.lastError(), isMissing);
    EXPECT_EQ(complaint(QCoro::waitFor(store.create(secret("new")))),
              "Не удалось сохранить хранилище: No such file or directory");
    EXPECT_EQ(store.phase(), VaultStore::Phase::setup);

    fs::create_directory(disk);
    ASSERT_TRUE(platform::replaceFile(disk / "vault.json", sharedFile));
    EXPECT_EQ(complaint(QCoro::waitFor(store.create(secret("new")))), "Хранилище уже есть");
    EXPECT_EQ(store.phase(), VaultStore::Phase::locked);
    EXPECT_EQ(store.lastError(), std::nullopt);
    EXPECT_EQ(platform::readFile(file), sharedFile);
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

TEST_F(VaultStoreTest, aSaveThatFailedIsMadeUpForAsSoonAsPossible) {
    const auto away = surroundings->applicationFolder.string() + "-away";
    using Occasion = void (*)(std::optional<VaultStore>&);
    const Occasion occasions[] = {
        [](auto& store) { store->tick(); },
        [](auto& store) { store->lock(); },
        [](auto& store) { store.reset(); },
    };
    for (const Occasion occasion : occasions) {
        ASSERT_TRUE(platform::replaceFile(file, sharedFile));
        std::optional<VaultStore> store(std::in_place, *surroundings, settings, helpers());
        const auto keys = store->local()->deriveKeys(password);
        ASSERT_TRUE(store->openLocal(*keys));
        fs::rename(surroundings->applicationFolder, away);
        store->saveSnippet({.command = "uptime"});
        EXPECT_TRUE(store->lastError());
        fs::rename(away, surroundings->applicationFolder);
        occasion(store);
        EXPECT_EQ(LocalFile::fromJson(platform::readFile(file).value())->open(*keys)->snippets.size(), 1);
        if (store) EXPECT_FALSE(store->lastError());
    }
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
    const VaultStore store = freshStore();
    for (const Case& example : cases) {
        settings.set(setting::serverURL, example.address);
        if (example.allowHttp) setenv("TIDEWELL_ALLOW_HTTP", example.allowHttp, 1);
        const auto client = store.makeSyncClient(" \t\u00A0Анна@Example.ORG\n ");
        unsetenv("TIDEWELL_ALLOW_HTTP");
        EXPECT_EQ(client.has_value(), example.usable) << example.address;
        if (client) EXPECT_EQ(*client, (SyncClient{example.address, "анна@example.org\n", &http}));
    }
}

TEST_F(VaultStoreTest, leavesEarlierServersBehind) {
    const std::string current = setting::serverURL.fallback;
    for (const auto& [stored, expected] : {std::pair("https://vault.tidewell.invalid/v1", current.c_str()),
                                           std::pair("https://tidewell.invalid/sync/", current.c_str()),
                                           std::pair("https://example.org/", "https://example.org/")}) {
        settings.set(setting::serverURL, stored);
        const VaultStore store = freshStore();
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

TEST_F(VaultStoreTest, livesThroughCreatingLockingAndForgetting) {
    ASSERT_TRUE(platform::replaceFile(file, "damaged"));
    VaultStore store = freshStore();
    ASSERT_TRUE(QCoro::waitFor(store.create(platform::SecretText(password), " \t")));
    EXPECT_EQ(store.phase(), VaultStore::Phase::unlocked);
    EXPECT_EQ(store.lastError(), store.setAside()) << "where it is kept, not that it is damaged";
    EXPECT_EQ(store.syncState().kind, SyncState::Kind::off);
    EXPECT_EQ(std::distance(fs::directory_iterator(surroundings->applicationFolder), {}), 3)
        << "the vault, the fingerprint's copy and what was there before";
    store.saveKey({.name = "key", .privateKey = "k"});
    EXPECT_EQ(agent.held, store.visibleKeys());

    store.lock();
    EXPECT_EQ(store.phase(), VaultStore::Phase::locked);
    EXPECT_EQ(store.data(), VaultData());
    EXPECT_EQ(agent.held, std::nullopt);

    hardware.accepts = false;
    EXPECT_FALSE(QCoro::waitFor(store.unlockWithTouchID()));
    hardware.accepts = true;
    EXPECT_TRUE(QCoro::waitFor(store.unlockWithTouchID()));
    EXPECT_EQ(hardware.lastReason, "открыть хранилище серверов");
    EXPECT_EQ(agent.held->size(), 1u);

    store.lock();
    EXPECT_EQ(complaint(QCoro::waitFor(store.unlock(secret("nada")))), "Неверный мастер-пароль");
    EXPECT_EQ(store.phase(), VaultStore::Phase::locked);
    EXPECT_EQ(agent.held, std::nullopt);

    EXPECT_TRUE(store.resetLocalCopy());
    EXPECT_EQ(store.phase(), VaultStore::Phase::setup);
    EXPECT_FALSE(fs::exists(file));
    EXPECT_FALSE(QCoro::waitFor(store.unlockWithTouchID()));
    EXPECT_EQ(hardware.asked, 2);
}

TEST_F(VaultStoreTest, aVaultWhoseFileCannotBeRemovedStays) {
    VaultStore store = storeOn(sharedFile);
    fs::remove(file);
    fs::create_directories(file / "something");
    EXPECT_EQ(complaint(store.resetLocalCopy()), "Directory not empty");
    EXPECT_EQ(store.phase(), VaultStore::Phase::locked);
    EXPECT_TRUE(store.local());
}

TEST_F(VaultStoreTest, aFingerprintForAnotherVaultIsForgotten) {
    VaultStore store = storeOn(sharedFile);
    Keychain keychain(*surroundings, hardware);
    keychain.enable(*MasterKeys::derive("other", {}, 1));
    EXPECT_FALSE(QCoro::waitFor(store.unlockWithTouchID()));
    EXPECT_FALSE(keychain.holdsKeys());

    ASSERT_TRUE(store.openLocal(*store.local()->deriveKeys(password)));
    EXPECT_TRUE(keychain.holdsKeys());
    store.setTouchIDEnabled(false);
    EXPECT_FALSE(keychain.holdsKeys());
    store.setTouchIDEnabled(true);
    EXPECT_TRUE(keychain.holdsKeys());
    store.lock();
    store.setTouchIDEnabled(true);
    EXPECT_FALSE(keychain.holdsKeys()) << "a locked vault has no keys to keep";
}

TEST_F(VaultStoreTest, aVaultThatOpensMeanwhileIsNotWrittenOver) {
    VaultStore store = freshStore();
    auto first = store.create(secret("first"));
    auto second = store.create(secret("second"));
    EXPECT_NE(QCoro::waitFor(first).has_value(), QCoro::waitFor(second).has_value());
}

TEST_F(VaultStoreTest, savesEditsAndCountsThemAsActivity) {
    VaultStore store = storeOn(sharedFile);
    const auto edits = [&](const auto& edit) {
        const auto before = platform::readFile(file);
        const auto lastActivity = store.lastActivity();
        edit();
        return std::pair(platform::readFile(file) != before, store.lastActivity() != lastActivity);
    };
    constexpr std::pair nothing(false, false), activity(false, true), saved(true, true);
    SSHKeyEntry key{.name = "key"};
    HostEntry host{.label = "web", .keyId = key.id};
    const auto saveKey = [&] { store.saveKey(key); };
    const auto saveHost = [&] { store.saveHost(host, VaultStore::Announcement::none); };

    EXPECT_EQ(edits(saveHost), nothing) << "locked";
    ASSERT_TRUE(store.openLocal(*store.local()->deriveKeys(password)));
    EXPECT_EQ(edits(saveKey), saved);
    EXPECT_EQ(edits(saveKey), activity);
    EXPECT_EQ(edits(saveHost), saved);
    EXPECT_EQ(edits(saveHost), saved);
    EXPECT_TRUE(store.local()->dirty);
}

TEST_F(VaultStoreTest, aClockAheadElsewhereSwallowsNoChange) {
    const Timestamp ahead = timestampNow() + std::chrono::hours(1);
    const auto later = [&](int steps) { return ahead + std::chrono::milliseconds(steps); };
    VaultData vault{.hosts = {{.label = "a", .updatedAt = ahead}},
                    .keys = {{.name = "k", .updatedAt = ahead}},
                    .snippets = {{.name = "s", .updatedAt = ahead}}};
    HostEntry& host = vault.hosts[0];
    host.keyId = vault.keys[0].id;
    vault.tombstoneKey(vault.keys[0].id);
    EXPECT_EQ(vault.keys[0], (SSHKeyEntry{.id = vault.keys[0].id, .updatedAt = later(1), .deleted = true}));
    EXPECT_EQ(host, (HostEntry{.id = host.id, .label = "a", .updatedAt = later(1)}));

    vault.tombstoneSnippet(vault.snippets[0].id);
    EXPECT_EQ(vault.snippets[0].updatedAt, later(1));

    VaultStore store = storeOn(sharedFile);
    ASSERT_TRUE(store.openLocal(*store.local()->deriveKeys(password)));
    store.mutate([&](VaultData& data) { data = vault; });
    store.saveHost(host, VaultStore::Announcement::none);
    EXPECT_EQ(store.data().hosts[0].updatedAt, later(2));
    store.deleteHost(host.id);
    EXPECT_EQ(store.data().hosts[0], (HostEntry{.id = host.id, .updatedAt = later(3), .deleted = true}));
}

TEST_F(VaultStoreTest, locksItselfWhenNobodyIsThere) {
    struct Case {
        std::int64_t limit;
        int idle;                 ///< minutes since the last activity
        std::optional<int> typed; ///< minutes since the last input into a tab
        bool locks;
    };
    const Case cases[] = {
        {5, 4, {}, false},   {5, 6, {}, true},     {5, 6, 2, false},  {5, 6, 5, true},
        {0, 600, {}, false}, {-1, 600, {}, false}, {5, 6, 600, true},
    };
    VaultStore store = storeOn(sharedFile);
    const auto keys = store.local()->deriveKeys(password);
    for (const Case& example : cases) {
        ASSERT_TRUE(store.openLocal(*keys));
        settings.set(setting::autoLockMinutes, example.limit);
        const auto now = store.lastActivity() + std::chrono::minutes(example.idle);
        store.lastSessionInput = nullptr;
        if (example.typed)
            store.lastSessionInput = [&] { return now - std::chrono::minutes(*example.typed); };
        store.tick(now);
        EXPECT_EQ(store.phase() == VaultStore::Phase::locked, example.locks)
            << example.limit << " " << example.idle << " " << example.typed.value_or(-1);
    }
}

namespace {

/// Does the work in a process that is killed at its system call with this number. False when it got through.
bool killedAt(int systemCall, const std::function<void()>& work) {
    const pid_t worker = fork();
    if (worker == 0) {
        ptrace(PTRACE_TRACEME, 0, nullptr, nullptr);
        raise(SIGSTOP);
        work();
        _exit(0);
    }
    int status = 0;
    waitpid(worker, &status, 0);
    for (int stop = 0; stop < 2 * systemCall - 1 && WIFSTOPPED(status); ++stop) { // it stops before and after
        ptrace(PTRACE_SYSCALL, worker, nullptr, nullptr);
        waitpid(worker, &status, 0);
    }
    if (!WIFSTOPPED(status)) return false;
    kill(worker, SIGKILL);
    waitpid(worker, &status, 0);
    return true;
}

} // namespace

TEST_F(VaultStoreTest, whereverASaveIsKilledTheVaultOpens) {
    VaultStore store = storeOn(sharedFile);
    const auto keys = store.local()->deriveKeys(password);
    ASSERT_TRUE(store.openLocal(*keys));
    const std::size_t before = store.data().hosts.size();
    bool foundOld = false;
    bool foundNew = false;
    int call = 1;
    while (killedAt(call, [&] { store.saveHost({}, VaultStore::Announcement::none); })) {
        std::optional<VaultStore> next(std::in_place, *surroundings, settings, helpers());
        ASSERT_TRUE(next->openLocal(*keys)) << "killed at system call " << call;
        const std::size_t after = next->data().hosts.size();
        foundOld |= after == before;
        foundNew |= after == before + 1;
        next.reset();
        ASSERT_TRUE(platform::replaceFile(file, sharedFile));
        ++call;
    }
    EXPECT_TRUE(foundOld && foundNew) << "after " << call << " system calls";
}
