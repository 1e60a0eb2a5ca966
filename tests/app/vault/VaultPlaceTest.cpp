#include "app/vault/VaultPlace.h"

#include "platform/Base64.h"
#include "tests/app/vault/TestMachine.h"

#include <fstream>
#include <sched.h>
#include <set>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>

// What lies at the vault's place by now: others write there, and its disk may come and go.

using namespace tidewell;
namespace fs = std::filesystem;

namespace {

constexpr char password[] = "silver";

/// A vault's file, with keys that cost nothing to derive.
struct Sealed : LocalFile {
    explicit Sealed(std::string_view itsSalt, const VaultData& vault = {})
        : keys(*MasterKeys::derive(password, platform::bytesOf(itsSalt), 1)) {
        salt = platform::base64Encoded(itsSalt);
        iterations = 1;
        EXPECT_TRUE(seal(vault, keys));
    }

    MasterKeys keys;
};

struct VaultPlaceTest : testing::Test, TestMachine {
    const Sealed ours{"0123456789abcdef"};
    const Sealed another{"fedcba9876543210", {.snippets = {{.name = "another"}}}};
    const fs::path disk = surroundings->applicationFolder / "disk";

    std::string textOf(const fs::path& path) { return platform::readFile(path).value_or("nothing"); }
    /// As the next start would find them, in any order.
    std::set<std::string> snippetsIn(const fs::path& path) {
        std::set<std::string> names;
        const auto found = LocalFile::fromJson(textOf(path));
        const VaultData vault = found ? found->open(ours.keys).value_or(VaultData()) : VaultData();
        for (const SnippetEntry& snippet : vault.snippets) names.insert(snippet.name);
        return names;
    }
    /// What lies beside the vault.
    std::vector<fs::path> others() {
        std::vector<fs::path> paths;
        for (const auto& entry : fs::directory_iterator(surroundings->applicationFolder))
            if (entry.path().filename().string().starts_with("vault.json.")) paths.push_back(entry.path());
        return paths;
    }
};

using Names = std::set<std::string>;

} // namespace

TEST_F(VaultPlaceTest, whatIsNoCopyOfTheVaultIsSetAsideOnce) {
    LocalFile unopenable = ours;
    unopenable.blob = another.blob;
    for (const std::string& other : {another.json(), unopenable.json(), std::string("damaged")}) {
        SCOPED_TRACE(other);
        ASSERT_TRUE(platform::replaceFile(file, ours.json()));
        VaultStore store = freshStore();
        EXPECT_TRUE(store.openLocal(ours.keys));
        ASSERT_TRUE(platform::replaceFile(file, other));
        for (const char* name : {"a", "b"}) store.saveSnippet({.name = name});
        EXPECT_EQ(snippetsIn(file), (Names{"a", "b"}));
        ASSERT_EQ(others().size(), 1u);
        const fs::path kept = others()[0];
        EXPECT_EQ(textOf(kept), other);
        EXPECT_EQ(kept.string().find("damaged"), std::string::npos);
        const std::string where = "На месте хранилища лежал другой файл. Он сохранён: " + kept.string();
        EXPECT_EQ(store.lastError(), where);

        // Another program has it open, and saves it again.
        ASSERT_TRUE(platform::replaceFile(file, other));
        store.saveSnippet({.name = "c"});
        EXPECT_EQ(textOf(file), other);
        EXPECT_EQ(store.lastError(), "Не удалось сохранить хранилище: на его месте снова другой файл. "
                                     "Возможно, его сохраняет ещё одна программа");
        fs::remove(file);
        store.tick();
        EXPECT_EQ(snippetsIn(file), (Names{"a", "b", "c"}));
        EXPECT_EQ(store.lastError(), where);
        store.dismissError();
        EXPECT_EQ(store.lastError(), std::nullopt);
        fs::remove(kept);

        // With the program, the only copy of the vault would end.
        ASSERT_TRUE(platform::replaceFile(file, other));
        store.saveSnippet({.name = "d"});
        EXPECT_EQ(textOf(file), other);
        EXPECT_TRUE(store.saveAtEnd());
        EXPECT_EQ(snippetsIn(file), (Names{"a", "b", "c", "d"}));
        ASSERT_EQ(others().size(), 1u);
        EXPECT_EQ(textOf(others()[0]), other);
        fs::remove(others()[0]);
    }
}

TEST_F(VaultPlaceTest, twoProgramsOnOneFileKeepWhatBothChange) {
    TestMachine elsewhere;
    ASSERT_TRUE(platform::replaceFile(file, ours.json()));
    fs::create_symlink(file, elsewhere.file);
    VaultStore here = freshStore();
    EXPECT_TRUE(here.openLocal(ours.keys));
    VaultStore there = elsewhere.freshStore();
    ASSERT_TRUE(there.openLocal(ours.keys));

    const SSHKeyEntry key{.name = "key"};
    SnippetEntry shared{.name = "shared"};
    here.saveSnippet(shared);
    there.saveKey(key);
    EXPECT_EQ(there.visibleSnippets(), std::vector{shared});
    here.saveSnippet({.name = "a"});
    EXPECT_EQ(agent.held, std::vector{key}) << "what came from there can be used";
    there.mutate([&](VaultData& vault) { vault.tombstoneSnippet(shared.id); });
    here.persist(VaultStore::Change::sync);
    EXPECT_EQ(snippetsIn(file), (Names{"", "a"})) << "a tombstone has no name";
    EXPECT_EQ(here.data(), there.data());
    EXPECT_TRUE(here.local()->dirty) << "the server may have nothing of it";
    EXPECT_TRUE(others().empty());
}

TEST_F(VaultPlaceTest, aSaveWaitsUntilAnotherProgramHasSaved) {
    ASSERT_TRUE(platform::replaceFile(file, ours.json()));
    VaultStore store = freshStore();
    EXPECT_TRUE(store.openLocal(ours.keys));
    const Sealed changed("0123456789abcdef", {.snippets = {{.name = "there"}}});
    auto turn = platform::FileLock::toReplace(file);
    const std::jthread other([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        std::ofstream(file) << changed.json();
        turn.reset();
    });
    store.saveSnippet({.name = "here"});
    EXPECT_EQ(snippetsIn(file), (Names{"here", "there"}));
}

/// By a tool that carries files between machines, or somebody who puts a backup back.
TEST_F(VaultPlaceTest, aCopyThatLacksEditsGetsThemWhenTheVaultCloses) {
    const SnippetEntry here{.name = "here"}, there{.name = "there"};
    const Sealed older("0123456789abcdef", {.snippets = {there}});
    const Sealed whole("0123456789abcdef", {.snippets = {there, here}});
    for (const bool quits : {false, true}) {
        const auto closedOver = [&](const std::string& copy) {
            EXPECT_TRUE(platform::replaceFile(file, ours.json()));
            std::optional<VaultStore> store(std::in_place, *surroundings, settings, helpers());
            EXPECT_TRUE(store->openLocal(ours.keys));
            store->saveSnippet(here);
            EXPECT_TRUE(platform::replaceFile(file, copy));
            store->tick();
            EXPECT_EQ(textOf(file), copy) << "no disk is read each minute";
            quits ? store.reset() : store->lock();
            EXPECT_EQ(agent.held, std::nullopt) << "an agent could outlive the program";
            return textOf(file);
        };
        closedOver(older.json());
        EXPECT_EQ(snippetsIn(file), (Names{"here", "there"}));
        for (const std::string& copy : {whole.json(), another.json(), std::string("damaged")})
            EXPECT_EQ(closedOver(copy), copy) << "stays as it is";
        EXPECT_TRUE(others().empty());
    }
}

TEST_F(VaultPlaceTest, aPipeAtItsPlaceKeepsNobodyWaiting) {
    ASSERT_TRUE(platform::replaceFile(file, ours.json()));
    VaultStore store = freshStore();
    EXPECT_TRUE(store.openLocal(ours.keys));
    fs::remove(file);
    ASSERT_EQ(mkfifo(file.c_str(), 0600), 0);
    store.saveSnippet({.name = "a"});
    EXPECT_EQ(snippetsIn(file), Names{"a"});
    ASSERT_EQ(others().size(), 1u);
    EXPECT_TRUE(fs::is_fifo(others()[0]));
}

TEST_F(VaultPlaceTest, nobodyWaitsForADiskThatHangs) {
    ASSERT_TRUE(platform::replaceFile(file, ours.json()));
    VaultStore store = freshStore();
    vaultDisk->hang();
    EXPECT_TRUE(QCoro::waitFor(store.unlock(secret(password))));
    store.saveSnippet({.name = "a"});
    EXPECT_EQ(store.lastError(), "Не удалось сохранить хранилище: его диск не отвечает");
    EXPECT_FALSE(store.saveAtEnd());
    store.lock();
    EXPECT_EQ(snippetsIn(file), Names());

    vaultDisk->answer();
    waitUntil([&] { return !store.lastError(); });
    EXPECT_EQ(snippetsIn(file), Names{"a"});
    EXPECT_TRUE(others().empty());
}

TEST_F(VaultPlaceTest, aSaveThatASlowDiskMakesTooLateCounts) {
    for (const int jobsInTime : {0, 1}) { // it is read, and then written
        VaultStore store = storeOn(ours.json());
        EXPECT_TRUE(store.openLocal(ours.keys));
        vaultDisk->hangAfter(jobsInTime);
        for (const char* name : {"a", "b"}) store.saveSnippet({.name = name});
        EXPECT_TRUE(store.lastError());
        vaultDisk->answer();
        const std::string late = textOf(file);
        EXPECT_EQ(snippetsIn(file), (Names{"a", "b"}));
        vaultDisk->hang(); // the main thread would stand still again
        waitUntil([&] { return !store.lastError(); });
        vaultDisk->answer();
        store.tick();
        EXPECT_EQ(textOf(file), late) << "a disk that is always so slow would never be done";
    }
}

TEST_F(VaultPlaceTest, aLateSaveLeavesWhatOthersHaveWritten) {
    const Sealed changed("0123456789abcdef", {.snippets = {{.name = "there"}}});
    VaultStore store = storeOn(ours.json());
    EXPECT_TRUE(store.openLocal(ours.keys));
    vaultDisk->hang();
    store.saveSnippet({.name = "here"});
    ASSERT_TRUE(platform::replaceFile(file, changed.json()));
    vaultDisk->answer();
    EXPECT_EQ(textOf(file), changed.json());
    waitUntil([&] { return !store.lastError(); });
    EXPECT_EQ(snippetsIn(file), (Names{"here", "there"}));
}

TEST_F(VaultPlaceTest, aVaultThatASlowDiskMakesTooLateAppears) {
    VaultStore store = freshStore();
    vaultDisk->hangAfter(1); // it is read in time, and then written
    EXPECT_EQ(complaint(QCoro::waitFor(store.create(secret(password)))),
              "Не удалось сохранить хранилище: его диск не отвечает");
    EXPECT_EQ(store.phase(), VaultStore::Phase::setup);
    vaultDisk->answer();
    waitUntil([&] { return store.phase() == VaultStore::Phase::locked; });
    EXPECT_TRUE(QCoro::waitFor(store.unlock(secret(password))));
}

TEST_F(VaultPlaceTest, aVaultThatCouldNotBeDeletedInTimeStays) {
    VaultStore store = storeOn(ours.json());
    vaultDisk->hangAfter(1); // it is read in time, and then removed
    EXPECT_EQ(complaint(store.resetLocalCopy()), "Его диск не отвечает.");
    vaultDisk->answer();
    EXPECT_EQ(textOf(file), ours.json());
}

TEST_F(VaultPlaceTest, theEndWaitsForADiskThatIsStillSaving) {
    struct EndingAgent final : KeyAgent {
        explicit EndingAgent(StandInDisk& vaultDisk) : disk(vaultDisk) {}
        void sync(std::vector<SSHKeyEntry>) override {}
        void stop() override { disk.answersNext = true; }
        StandInDisk& disk;
    } ending(*vaultDisk);
    ASSERT_TRUE(platform::replaceFile(file, ours.json()));
    std::optional<VaultStore> store(
        std::in_place, *surroundings, settings,
        VaultStore::Helpers{mainQueue, http, ending, hardware, vaultDisk, std::chrono::seconds(1)});
    EXPECT_TRUE(store->openLocal(ours.keys));
    vaultDisk->hang();
    store->saveSnippet({.name = "a"});
    EXPECT_EQ(snippetsIn(file), Names());
    store.reset();
    EXPECT_EQ(snippetsIn(file), Names{"a"});
}

TEST_F(VaultPlaceTest, aVaultWhoseDiskHangsAtTheStartAppearsLater) {
    ASSERT_TRUE(platform::replaceFile(file, ours.json()));
    vaultDisk->hang();
    VaultStore store = freshStore();
    EXPECT_EQ(store.phase(), VaultStore::Phase::setup);
    EXPECT_EQ(store.lastError(),
              "Диск, на котором лежит хранилище, не отвечает. Оно появится, как только он ответит.");
    EXPECT_EQ(complaint(QCoro::waitFor(store.create(secret("new")))),
              "Не удалось сохранить хранилище: его диск не отвечает");
    vaultDisk->answer();
    vaultDisk->hang(); // again
    waitUntil([&] { return store.phase() == VaultStore::Phase::locked; });
    vaultDisk->answer();
    EXPECT_EQ(store.lastError(), std::nullopt);
    EXPECT_EQ(textOf(file), ours.json());
}

/// On a Windows share nothing lies at the file's place for a moment.
TEST_F(VaultPlaceTest, whatAKilledSaveLeftIsTheVaultWhereNothingElseLies) {
    const auto leave = [&](const std::string& content, int hours) {
        const fs::path draft = file.string() + "." + platform::Uuid::random().text();
        std::ofstream(draft) << content;
        fs::last_write_time(draft, fs::file_time_type::clock::now() - std::chrono::hours(hours));
    };
    const Sealed latest("0123456789abcdef", {.snippets = {{.name = "latest"}}});
    leave(ours.json(), 50);
    leave(latest.json(), 49);
    leave(latest.json().substr(0, 100), 48);
    for (const bool isEdited : {false, true}) {
        VaultStore store = freshStore();
        EXPECT_EQ(others().size(), 3u) << "they are all that is left";
        ASSERT_TRUE(store.openLocal(ours.keys));
        EXPECT_EQ(store.data().snippets.at(0).name, "latest");
        if (isEdited) store.saveSnippet({.name = "a"});
    }
    EXPECT_EQ(snippetsIn(file), (Names{"a", "latest"}));
    EXPECT_TRUE(freshStore().resetLocalCopy());
    EXPECT_EQ(freshStore().phase(), VaultStore::Phase::setup);
}

TEST_F(VaultPlaceTest, anAccountAttachedElsewhereStays) {
    ASSERT_TRUE(platform::replaceFile(file, ours.json()));
    VaultStore store = freshStore();
    EXPECT_TRUE(store.openLocal(ours.keys));
    LocalFile attached = ours;
    attached.email = "anna@example.org";
    attached.remoteRev = 3;
    ASSERT_TRUE(platform::replaceFile(file, attached.json()));
    store.saveSnippet({.name = "a"});
    const auto saved = LocalFile::fromJson(textOf(file));
    EXPECT_EQ(saved->email, attached.email);
    EXPECT_EQ(saved->remoteRev, 3);
    EXPECT_EQ(snippetsIn(file), Names{"a"});

    ASSERT_TRUE(platform::replaceFile(file, ours.json()));
    store.saveSnippet({.name = "b"});
    EXPECT_EQ(LocalFile::fromJson(textOf(file))->email, std::nullopt) << "deleted there";
}

TEST_F(VaultPlaceTest, isReadAgainBeforeTheVaultOpens) {
    const auto with = [&](const char* name) {
        return Sealed("0123456789abcdef", {.snippets = {{.name = name}}}).json();
    };
    VaultStore store = storeOn(with("first"));
    const auto opened = [&] {
        EXPECT_TRUE(QCoro::waitFor(store.unlock(secret(password))));
        const auto snippets = store.visibleSnippets();
        store.lock();
        return snippets.empty() ? "" : snippets[0].name;
    };
    EXPECT_EQ(opened(), "first");
    ASSERT_TRUE(platform::replaceFile(file, with("from elsewhere")));
    EXPECT_EQ(opened(), "from elsewhere");
    ASSERT_TRUE(platform::replaceFile(file, "half of"));
    EXPECT_EQ(opened(), "from elsewhere");
    fs::remove(file);
    EXPECT_EQ(opened(), "from elsewhere");
    ASSERT_TRUE(platform::replaceFile(file, another.json()));
    EXPECT_EQ(opened(), "another");
}

TEST_F(VaultPlaceTest, savingFailsWhileItsDiskIsAway) {
    const fs::path away = surroundings->applicationFolder / "away";
    fs::create_symlink("disk/vault.json", file);
    const auto unplug = [&] {
        fs::rename(disk, away);
        fs::create_directory(disk);
    };
    const auto plugIn = [&] {
        fs::remove(disk);
        fs::rename(away, disk);
    };
    fs::create_directory(disk);
    ASSERT_TRUE(platform::replaceFile(file, ours.json()));
    VaultStore store = freshStore();
    EXPECT_TRUE(store.openLocal(ours.keys));
    for (const bool locksMeanwhile : {false, true}) {
        unplug();
        const std::string name = locksMeanwhile ? "b" : "a";
        store.saveSnippet({.name = name});
        EXPECT_EQ(store.lastError(), "Не удалось сохранить хранилище: оно должно быть в " +
                                         (disk / "vault.json").string() + ", но там ничего нет");
        EXPECT_TRUE(fs::is_empty(disk));
        if (locksMeanwhile) store.lock();
        EXPECT_FALSE(store.saveAgain());
        plugIn();
        EXPECT_TRUE(store.saveAgain());
        EXPECT_TRUE(snippetsIn(file).contains(name));
        EXPECT_EQ(store.lastError(), std::nullopt);
    }
}

/// By another machine that deletes its vault, or by a tool that carries files between them.
TEST_F(VaultPlaceTest, aVaultThatWasRemovedBehindItsLinkIsSavedAgain) {
    fs::create_directory(disk);
    fs::create_symlink("disk/vault.json", file);
    ASSERT_TRUE(platform::replaceFile(file, ours.json()));
    VaultStore store = freshStore();
    EXPECT_TRUE(store.openLocal(ours.keys));
    fs::remove(disk / "vault.json");
    store.saveSnippet({.name = "a"});
    EXPECT_EQ(store.lastError(), std::nullopt);
    EXPECT_EQ(snippetsIn(disk / "vault.json"), Names{"a"});
}

TEST_F(VaultPlaceTest, editsOfALockedVaultWaitForWhatChangedElsewhere) {
    const auto away = surroundings->applicationFolder.string() + "-away";
    ASSERT_TRUE(platform::replaceFile(file, ours.json()));
    VaultStore store = freshStore();
    EXPECT_TRUE(store.openLocal(ours.keys));
    fs::rename(surroundings->applicationFolder, away);
    store.saveSnippet({.name = "here"});
    store.lock();
    fs::rename(away, surroundings->applicationFolder);
    const Sealed changed("0123456789abcdef", {.snippets = {{.name = "elsewhere"}}});
    ASSERT_TRUE(platform::replaceFile(file, changed.json()));
    EXPECT_EQ(complaint(store.saveAgain()), "Не удалось сохранить хранилище: его изменили в другом месте, а "
                                            "соединить изменения можно, только открыв его");
    EXPECT_EQ(textOf(file), changed.json());
    ASSERT_TRUE(QCoro::waitFor(store.unlock(secret(password))));
    EXPECT_TRUE(store.saveAgain());
    EXPECT_EQ(snippetsIn(file), (Names{"elsewhere", "here"}));
}

namespace {

/// Where this process may mount disks of its own. Not every system lets it.
bool entersOwnMounts() {
    const std::string user = "0 " + std::to_string(getuid()) + " 1";
    const std::string group = "0 " + std::to_string(getgid()) + " 1";
    if (unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0) return false;
    std::ofstream("/proc/self/setgroups") << "deny";
    std::ofstream("/proc/self/uid_map") << user;
    std::ofstream("/proc/self/gid_map") << group;
    return mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
}

} // namespace

/// A vault that was made there while the disk was away stays below its mount point.
TEST_F(VaultPlaceTest, whatLiesBelowTheMountPointIsNotTakenForTheDisk) {
    constexpr int notPermitted = 77;
    const pid_t program = fork();
    if (program == 0) {
        if (!entersOwnMounts()) _exit(notPermitted);
        const fs::path content = surroundings->applicationFolder / "content";
        fs::create_directories(disk);
        fs::create_directories(content);
        fs::create_symlink("disk/vault.json", file);
        const auto plugIn = [&] {
            EXPECT_EQ(mount(content.c_str(), disk.c_str(), nullptr, MS_BIND, nullptr), 0);
        };
        const std::string below = ours.json();
        EXPECT_TRUE(platform::replaceFile(file, below));
        VaultStore store = freshStore();
        EXPECT_TRUE(store.openLocal(ours.keys));
        plugIn();
        EXPECT_TRUE(platform::replaceFile(file, another.json()));
        store.saveSnippet({.name = "a"});
        EXPECT_EQ(snippetsIn(content / "vault.json"), Names{"a"}) << "the disk has come";
        EXPECT_EQ(umount(disk.c_str()), 0);
        store.saveSnippet({.name = "b"});
        EXPECT_EQ(textOf(file), below);
        EXPECT_FALSE(store.saveAgain());
        plugIn();
        EXPECT_TRUE(store.saveAgain());
        EXPECT_EQ(snippetsIn(content / "vault.json"), (Names{"a", "b"}));
        _exit(HasFailure());
    }
    int status = 0;
    waitpid(program, &status, 0);
    if (WEXITSTATUS(status) == notPermitted) GTEST_SKIP() << "may not mount";
    EXPECT_EQ(status, 0);
}

TEST_F(VaultPlaceTest, withoutAnAccountNothingDeletedStaysInTheFile) {
    const HostEntry host{.label = "web", .password = "secret"};
    for (const char* email : {static_cast<const char*>(nullptr), "anna@example.org"}) {
        Sealed before("0123456789abcdef", {.hosts = {host}});
        if (email) before.email = email;
        ASSERT_TRUE(platform::replaceFile(file, before.json()));
        VaultStore store = freshStore();
        EXPECT_TRUE(store.openLocal(ours.keys));
        store.deleteHost(host.id);
        EXPECT_EQ(textOf(file).contains("known"), email != nullptr);
    }
}

TEST_F(VaultPlaceTest, whatAKilledSaveLeftGoesWithTheVault) {
    const auto leave = [&](int hours) {
        const fs::path draft = file.string() + "." + platform::Uuid::random().text();
        std::ofstream(draft) << ours.json();
        fs::last_write_time(draft, fs::file_time_type::clock::now() - std::chrono::hours(hours));
        return draft;
    };
    const fs::path old = leave(25), recent = leave(23);
    storeOn("damaged");
    EXPECT_EQ(others().size(), 2u) << "they may be all that is left";
    VaultStore store = storeOn(ours.json());
    EXPECT_EQ(others(), std::vector{recent});

    // Another vault has come there since the person was asked.
    ASSERT_TRUE(platform::replaceFile(file, another.json()));
    EXPECT_EQ(complaint(store.resetLocalCopy()), "На его месте уже лежит другое. Теперь открывается оно.");
    EXPECT_EQ(textOf(file), another.json());
    EXPECT_TRUE(store.openLocal(another.keys));
    EXPECT_TRUE(store.resetLocalCopy());
    EXPECT_TRUE(others().empty());

    leave(-1); // the clock was ahead then, and the vault lay here
    fs::create_directory(disk);
    fs::create_symlink("disk/vault.json", file);
    ASSERT_TRUE(platform::replaceFile(file, ours.json()));
    const fs::path beside = disk / recent.filename();
    std::ofstream(beside) << ours.json();
    EXPECT_TRUE(freshStore().resetLocalCopy());
    EXPECT_FALSE(fs::is_symlink(file));
    EXPECT_EQ(freshStore().phase(), VaultStore::Phase::setup);
    EXPECT_TRUE(fs::exists(disk / "vault.json") && fs::exists(beside)) << "other machines may use it";
}
