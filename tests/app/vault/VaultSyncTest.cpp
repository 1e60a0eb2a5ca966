#include "platform/Base64.h"
#include "tests/app/vault/TestMachine.h"
#include "tests/app/vault/TestServer.h"
#include "tests/platform/qt/CannedServer.h"

#include <QCoroTimer>
#include <cstdlib>
#include <map>
#include <random>
#include <set>
#include <thread>

using namespace tidewell;
using namespace std::chrono_literals;
using Kind = SyncState::Kind;
using enum VaultStore::Announcement;

namespace {

constexpr char email[] = "anna@example.org";

/// A machine that has no vault yet.
struct NewMachine : TestMachine {
    explicit NewMachine(const std::string& server) {
        setenv("TIDEWELL_ALLOW_HTTP", "1", 1);
        settings.set(setting::serverURL, server);
    }
};

/// A machine whose vault is open. All share the keys, which cost nothing to derive.
struct OpenMachine : NewMachine {
    explicit OpenMachine(const std::string& server, std::optional<std::string> account = std::nullopt)
        : NewMachine(server) {
        LocalFile local{
            .salt = platform::base64Encoded("0123456789abcdef"), .iterations = 1, .email = account};
        EXPECT_TRUE(local.seal({}, keys));
        EXPECT_TRUE(platform::replaceFile(file, local.json()));
        start();
    }

    /// Also again, after it was quit.
    void start() {
        store.emplace(*surroundings, settings, helpers());
        EXPECT_TRUE(store->openLocal(keys));
        watching = store->changed.subscribe([this] { hasFailed |= store->syncState().kind == Kind::failed; });
    }

    /// From now on the vault's file of another machine.
    void use(const std::filesystem::path& shared) {
        store.reset();
        std::filesystem::remove(file);
        std::filesystem::create_symlink(shared, file);
        start();
    }

    SyncState::Kind sync() {
        waitUntil([&] { return !store->isSyncing(); });
        QCoro::waitFor(store->syncNow());
        waitUntil([&] { return !store->isSyncing(); }); // a scheduled one may follow at once
        return store->syncState().kind;
    }

    const MasterKeys keys = *MasterKeys::derive("silver", platform::bytesOf("0123456789abcdef"), 1);
    std::optional<VaultStore> store;
    bool hasFailed = false;
    platform::Subscription watching;
};

/// Two machines of one account.
struct Pair {
    explicit Pair(const QStringList& mischief = {}) : server(mischief), a(server.url) {
        while (!QCoro::waitFor(a.store->attachAccount(email))) a.hasFailed = true;
        b.emplace(server.url, email);
    }

    TestServer server;
    OpenMachine a;
    std::optional<OpenMachine> b;
};

std::vector<std::string> labels(const VaultStore& store) {
    std::vector<std::string> result;
    for (const HostEntry& host : store.visibleHosts()) result.push_back(host.label);
    std::ranges::sort(result);
    return result;
}

} // namespace

TEST(VaultSync, whicheverRequestFailsBothEndWithTheLatestOfEveryEntry) {
    bool failed = true;
    int request = 0;
    while (failed) {
        ++request;
        SCOPED_TRACE(request);
        Pair pair({"--fail", QString::number(request), "--conflicts", "1"});
        VaultStore& a = *pair.a.store;
        VaultStore& b = *pair.b->store;
        const auto sync = [](OpenMachine& machine) {
            while (machine.sync() == Kind::failed) {
            }
        };

        HostEntry shared{.label = "shared"};
        const HostEntry doomed{.label = "doomed"};
        SSHKeyEntry key{.name = "key", .privateKey = "k"};
        a.saveHost(shared, none);
        a.saveHost(doomed, none);
        a.saveKey(key);
        sync(pair.a);
        sync(*pair.b);

        shared.label = "older";
        a.saveHost(shared, none);
        a.saveHost({.label = "from a"}, none);
        std::this_thread::sleep_for(2ms);
        shared.label = "newer";
        b.saveHost(shared, none);
        b.saveHost({.label = "from b"}, none);
        b.mutate([&](VaultData& vault) {
            vault.tombstoneHost(doomed.id);
            vault.tombstoneKey(key.id);
        });
        sync(pair.a);
        sync(*pair.b);
        sync(pair.a);

        EXPECT_EQ(a.syncState().kind, Kind::ok);
        EXPECT_EQ(labels(a), (std::vector<std::string>{"from a", "from b", "newer"}));
        EXPECT_TRUE(a.visibleKeys().empty());
        EXPECT_EQ(b.data(), a.data());
        EXPECT_EQ(pair.a.store->local()->open(pair.a.keys), a.data());
        EXPECT_EQ(pair.a.agent.held->size(), 0u);
        failed = pair.a.hasFailed || pair.b->hasFailed;
    }
    EXPECT_GT(request, 12) << "fewer requests than it takes";
}

TEST(VaultSync, threeMachinesAgreeWhateverEachDidAndThenKeepQuiet) {
    for (unsigned seed = 1; seed <= 4; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        const auto upTo = [&](std::size_t end) { return random() % end; };
        const TestServer server;
        OpenMachine first(server.url);
        ASSERT_TRUE(QCoro::waitFor(first.store->attachAccount(email)));
        OpenMachine second(server.url, email), third(server.url, email);
        OpenMachine* const machines[] = {&first, &second, &third};
        // Clocks that differ and tick slowly, so that two edits often get the same time.
        const Timestamp start = timestampNow();
        std::map<platform::Uuid, std::pair<Timestamp, std::set<std::string>>> latest;

        for (int step = 0; step < 60; ++step) {
            const std::size_t who = upTo(3);
            VaultStore& store = *machines[who]->store;
            const auto hosts = store.visibleHosts();
            const std::size_t action = upTo(6);
            if (action < 2) {
                machines[who]->sync();
                continue;
            }
            HostEntry host =
                action == 2 || hosts.empty() ? HostEntry{.updatedAt = {}} : hosts[upTo(hosts.size())];
            host.updatedAt = std::max<Timestamp>(start + who * 2s + step / 6 * 1s, host.updatedAt + 1s);
            host.label = std::to_string(step);
            host.notes = "\uFEFFcopied from somewhere"; // the mark is lost on the way
            if (action == 3) host = {.id = host.id, .updatedAt = host.updatedAt, .deleted = true};
            store.mutate([&](VaultData& vault) { vault.upsertHost(host); });
            auto& [time, labels] = latest[host.id];
            if (host.updatedAt > time) labels.clear();
            time = std::max(time, host.updatedAt);
            if (host.updatedAt == time) labels.insert(host.label);
        }
        for (int round = 0; round < 2; ++round)
            for (OpenMachine* machine : machines) EXPECT_EQ(machine->sync(), Kind::ok);

        const VaultData& vault = first.store->data();
        EXPECT_EQ(vault.hosts.size(), latest.size());
        for (const HostEntry& host : vault.hosts) EXPECT_TRUE(latest[host.id].second.contains(host.label));
        const std::int64_t rev = first.store->local()->remoteRev;
        for (OpenMachine* machine : machines) {
            EXPECT_EQ(machine->store->data(), vault);
            machine->sync();
            EXPECT_EQ(machine->store->local()->remoteRev, rev) << "it sent what the server has";
        }
    }
}

namespace {

/// Minutes after the start of the test, when somebody edits something.
Timestamp minute(int number) {
    static const Timestamp start = timestampNow();
    return start + std::chrono::minutes(number);
}

struct HostEdit {
    int minute;
    HostEntry host;
};

void apply(VaultStore& store, const platform::Uuid& id, const HostEdit& edit) {
    HostEntry host = edit.host;
    host.id = id;
    host.updatedAt = minute(edit.minute);
    store.mutate([&](VaultData& vault) { vault.upsertHost(host); });
}

} // namespace

TEST(VaultSync, keepsWhatTwoMachinesChangeInOneServer) {
    const HostEntry before{.label = "web", .group = "shop", .color = "blue"};
    const auto with = [&](auto field, const char* text) {
        HostEntry host = before;
        host.*field = text;
        return host;
    };
    const HostEntry renamed = with(&HostEntry::label, "web-01");
    const HostEntry red = with(&HostEntry::color, "red");
    const HostEntry redWeb01{.label = "web-01", .group = "shop", .color = "red"};
    const HostEntry deleted{.deleted = true};
    struct Case {
        const char* what;
        HostEdit a, b;
        HostEntry expected;
        int stamp; ///< milliseconds after the later edit
    };
    const Case cases[] = {
        {"the one that synchronises last was first", {1, red}, {2, renamed}, redWeb01, 1},
        {"the one that synchronises last was last", {2, red}, {1, renamed}, redWeb01, 1},
        {"at the same time", {1, red}, {1, renamed}, redWeb01, 1},
        {"one field, the later version wins", {1, with(&HostEntry::label, "a")}, {2, renamed}, renamed, 0},
        {"the later version has it all", {2, redWeb01}, {1, renamed}, redWeb01, 0},
        {"deleted after the change", {1, red}, {2, deleted}, deleted, 0},
        {"changed after the deletion", {2, red}, {1, deleted}, red, 0},
    };
    for (const Case& example : cases) {
        SCOPED_TRACE(example.what);
        Pair pair;
        VaultStore& a = *pair.a.store;
        VaultStore& b = *pair.b->store;
        const auto id = platform::Uuid::random();
        apply(a, id, {0, before});
        pair.a.sync();
        pair.b->sync();
        apply(a, id, example.a);
        apply(b, id, example.b);
        pair.b->sync();
        pair.a.sync();
        pair.b->sync();
        HostEntry expected = example.expected;
        expected.id = id;
        expected.updatedAt = minute(std::max(example.a.minute, example.b.minute)) + example.stamp * 1ms;
        const VaultData vault{.hosts = {expected}};
        for (const VaultStore* store : {&a, &b}) EXPECT_EQ(store->data().json(), vault.json());
    }
}

TEST(VaultSync, aDeletedServerDoesNotComeBackWithItsKeyDeletedElsewhere) {
    Pair pair;
    VaultStore& a = *pair.a.store;
    VaultStore& b = *pair.b->store;
    const SSHKeyEntry key{.name = "key", .updatedAt = minute(0)};
    const auto deleted = platform::Uuid::random(), renamed = platform::Uuid::random();
    a.saveKey(key);
    for (const auto& id : {deleted, renamed}) apply(a, id, {0, {.label = "web", .keyId = key.id}});
    pair.a.sync();
    pair.b->sync();
    a.deleteHost(deleted);
    apply(a, renamed, {1, {.label = "web-01", .keyId = key.id}});
    pair.a.sync();
    b.mutate([&](VaultData& vault) { vault.tombstoneKey(key.id); });
    pair.b->sync();
    pair.a.sync();
    EXPECT_EQ(labels(a), std::vector<std::string>{"web-01"});
    EXPECT_EQ(a.visibleHosts()[0].keyId, std::nullopt);
    EXPECT_EQ(a.data(), b.data());
}

TEST(VaultSync, aNewAccountStaysThoughAnotherProgramHasSavedMeanwhile) {
    const TestServer server;
    OpenMachine here(server.url), there(server.url);
    there.use(here.file);
    there.store->saveSnippet({.name = "a"});
    ASSERT_TRUE(QCoro::waitFor(here.store->attachAccount(email)));
    EXPECT_EQ(here.store->local()->email, email);
}

TEST(VaultSync, losesNoFieldThatOnlyOneMachineChanges) {
    struct Case {
        unsigned seed;
        bool sharesFile; ///< two of the machines do
    };
    for (const auto& [seed, sharesFile] :
         {Case{1, false}, {2, false}, {3, false}, {4, false}, {6, true}, {20, true}}) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        const TestServer server;
        OpenMachine first(server.url);
        ASSERT_TRUE(QCoro::waitFor(first.store->attachAccount(email)));
        OpenMachine second(server.url, email), third(server.url, email);
        if (sharesFile) third.use(second.file);
        OpenMachine* const machines[] = {&first, &second, &third};
        HostEntry typed{.label = "0"};
        first.store->saveHost(typed, none);
        const auto sync = [](OpenMachine& machine) { // and only then
            machine.settings.set(setting::syncEnabled, true);
            machine.sync();
            machine.settings.set(setting::syncEnabled, false);
        };
        for (OpenMachine* machine : machines) sync(*machine);

        std::string HostEntry::* const fields[] = {&HostEntry::label, &HostEntry::notes, &HostEntry::color};
        for (int step = 1; step <= 60; ++step) {
            const std::size_t who = random() % 3;
            OpenMachine& machine = *machines[who];
            const auto action = random() % 6;
            if (action < 2) {
                sync(machine);
            } else if (action == 2) {
                machine.start();
            } else if (action == 3) {
                machine.store->lock();
                ASSERT_TRUE(machine.store->openLocal(machine.keys));
            } else {
                HostEntry host = machine.store->visibleHosts().at(0);
                const auto field = fields[who];
                typed.*field = host.*field = std::to_string(random() % 3); // often what it was before
                machine.store->saveHost(host, none);
            }
        }
        for (int round = 0; round < 2; ++round)
            for (OpenMachine* machine : machines) sync(*machine);
        for (OpenMachine* machine : machines) {
            const HostEntry host = machine->store->visibleHosts().at(0);
            for (const auto field : fields) EXPECT_EQ(host.*field, typed.*field);
        }
    }
}

TEST(VaultSync, whateverAnswerIsLostAFieldThatWasSetBackStaysSo) {
    constexpr int requests = 9; // for an account, and three edits with a download and an upload each
    for (int lost = 1; lost <= requests; ++lost) {
        SCOPED_TRACE(lost);
        const TestServer server({"--lose", QString::number(lost)});
        OpenMachine machine(server.url);
        while (!QCoro::waitFor(machine.store->attachAccount(email))) {
        }
        const auto id = platform::Uuid::random();
        int minute = 0;
        for (const char* notes : {"", "a password, by mistake", ""}) {
            apply(*machine.store, id, {minute++, {.label = "web", .notes = notes}});
            machine.sync();
            machine.start();
        }
        while (machine.sync() == Kind::failed) {
        }
        EXPECT_EQ(machine.store->visibleHosts().at(0).notes, "");
    }
}

TEST(VaultSync, aServerPutBackToAnEarlierStateTakesNothingBack) {
    Pair pair;
    VaultStore& a = *pair.a.store;
    const auto id = platform::Uuid::random();
    apply(a, id, {0, {.label = "web", .password = "old"}});
    pair.a.sync();
    const auto client = a.makeSyncClient(email);
    const auto backup = QCoro::waitFor(client->pull(pair.a.keys.authKey));
    apply(a, id, {1, {.label = "web", .password = "new"}});
    pair.a.sync();
    const std::int64_t rev = a.local()->remoteRev;
    ASSERT_TRUE(QCoro::waitFor(client->push(rev, *backup->vault, pair.a.keys.authKey)));

    apply(a, id, {2, {.label = "web-01", .password = "new"}});
    pair.a.sync();
    pair.b->sync();
    EXPECT_EQ(pair.b->store->visibleHosts().at(0).password, "new");
}

TEST(VaultSync, whatWasUnsentWhenTheVaultOpenedIsNotTakenForTheServersCopy) {
    Pair pair;
    VaultStore& a = *pair.a.store;
    const auto id = platform::Uuid::random();
    apply(a, id, {0, {.label = "web"}});
    pair.a.sync();
    pair.b->sync();
    pair.a.settings.set(setting::syncEnabled, false);
    apply(a, id, {1, {.label = "web-01"}});
    a.lock();
    ASSERT_TRUE(a.openLocal(pair.a.keys));
    apply(*pair.b->store, id, {2, {.label = "web", .color = "red"}});
    pair.b->sync();
    apply(a, id, {3, {.label = "web-01", .notes = "rack 7"}});
    pair.a.settings.set(setting::syncEnabled, true);
    pair.a.sync();
    EXPECT_EQ(a.visibleHosts().at(0).label, "web-01");
}

TEST(VaultSync, keepsWhatTwoMachinesChangeWhileTheirAccountIsGone) {
    Pair pair;
    VaultStore& a = *pair.a.store;
    VaultStore& b = *pair.b->store;
    const auto id = platform::Uuid::random();
    apply(a, id, {0, {.label = "web"}});
    pair.a.sync();
    pair.b->sync();
    ASSERT_TRUE(QCoro::waitFor(a.deleteAccount()));
    apply(a, id, {1, {.label = "web-01"}});
    apply(b, id, {2, {.label = "web", .color = "red"}});
    ASSERT_TRUE(QCoro::waitFor(b.attachAccount(email)));
    ASSERT_TRUE(QCoro::waitFor(a.attachAccount(email)));
    pair.a.sync();
    EXPECT_EQ(a.visibleHosts().at(0).label, "web-01");
    EXPECT_EQ(a.visibleHosts().at(0).color, "red");
}

TEST(VaultSync, triesAgainAfterThreeConflicts) {
    for (const int conflicts : {3, 4}) {
        Pair pair({"--conflicts", QString::number(conflicts)});
        pair.a.store->saveHost({.label = "web"}, none);
        EXPECT_EQ(pair.a.sync(), conflicts == 3 ? Kind::ok : Kind::failed);
        if (conflicts == 3) continue;
        EXPECT_EQ(pair.a.store->syncState().text, "слишком много одновременных изменений, повторю позже");
        EXPECT_EQ(pair.a.sync(), Kind::ok);
    }
}

TEST(VaultSync, aMissingCopyIsReplacedAndADamagedOneIsNot) {
    Pair missing({"--blob", "missing"});
    const std::int64_t rev = missing.a.store->local()->remoteRev;
    EXPECT_EQ(missing.a.sync(), Kind::ok);
    EXPECT_GT(missing.a.store->local()->remoteRev, rev);
    EXPECT_FALSE(missing.a.store->local()->dirty);

    Pair damaged({"--blob", "damaged"});
    EXPECT_EQ(damaged.a.sync(), Kind::failed);
    EXPECT_EQ(damaged.a.store->syncState().text, "Сервер синхронизации: сервер ответил HTTP 200");
    EXPECT_EQ(damaged.a.store->local()->remoteRev, rev);
}

TEST(VaultSync, aBurstOfEditsTravelsAMomentAfterTheLast) {
    Pair pair;
    pair.a.sync();
    platform::Instant lastEdit;
    for (const char* label : {"a", "b", "c"}) {
        lastEdit = platform::Clock::now();
        pair.a.store->saveHost({.label = label}, none);
        EXPECT_TRUE(pair.a.store->local()->dirty);
        QCoro::waitFor(QCoro::sleepFor(100ms));
    }
    waitUntil([&] { return !pair.a.store->local()->dirty; });
    EXPECT_GE(platform::Clock::now() - lastEdit, 1500ms);
}

TEST(VaultSync, anEditDuringTheUploadIsStillToBeSent) {
    Pair pair;
    VaultStore& a = *pair.a.store;
    pair.a.sync();
    a.saveHost({.label = "first"}, none);
    const auto run = a.syncNow();
    while (a.isSyncing()) {
        a.saveHost({.label = "later"}, none);
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    ASSERT_EQ(a.syncState().kind, Kind::ok);
    EXPECT_TRUE(a.local()->dirty);
    pair.a.sync();
    EXPECT_FALSE(a.local()->dirty);
}

TEST(VaultSync, theTickSynchronisesWhatIsFiveMinutesOld) {
    Pair pair;
    VaultStore& a = *pair.a.store;
    ASSERT_EQ(pair.a.sync(), Kind::ok);
    const auto synced = platform::BootClock::now();
    int states = 0;
    const auto listening = a.changed.subscribe([&] { ++states; });
    a.tick(synced + 298s);
    QCoro::waitFor(QCoro::sleepFor(50ms));
    EXPECT_EQ(states, 0);
    a.tick(synced + 300s);
    waitUntil([&] { return states >= 2; }); // syncing, then ok
}

TEST(VaultSync, tellsTheAccountWhichHostsComeAndGo) {
    CannedServer server;
    server.answerWith(500, "");
    OpenMachine machine(server.url(), email);
    VaultStore& store = *machine.store;
    HostEntry host{.label = "web", .hostname = "10.0.0.1"};
    store.saveHost(host, toTheAccount);
    store.saveHost(host, toTheAccount);
    store.saveHost({.hostname = "imported"}, none);
    store.deleteHost(host.id);
    store.deleteHost(host.id);
    host.label = "";
    store.saveHost(host, toTheAccount);

    std::vector<std::string> events;
    waitUntil([&] {
        events.clear();
        for (const std::string& request : server.requests)
            if (request.contains("/v2/events")) events.push_back(request.substr(request.find("\"name\"")));
        return events.size() == 3;
    });
    std::ranges::sort(events); // each has a connection of its own
    EXPECT_EQ(events, (std::vector<std::string>{R"("name":"10.0.0.1","type":"host_added"})",
                                                R"("name":"web","type":"host_added"})",
                                                R"("name":"web","type":"host_removed"})"}));
}

TEST(VaultSync, anAnswerThatComesTooLateChangesNothing) {
    const TestServer server({"--delay", "100"});
    OpenMachine machine(server.url);
    VaultStore& store = *machine.store;
    ASSERT_TRUE(QCoro::waitFor(store.attachAccount(email)));
    store.saveHost({.label = "old"}, none);
    ASSERT_EQ(machine.sync(), Kind::ok);

    auto run = store.syncNow();
    store.lock();
    QCoro::waitFor(run);
    EXPECT_EQ(store.data(), VaultData());
    EXPECT_EQ(store.syncState().kind, Kind::syncing);

    // The vault opens again. It synchronises anew once the old answer is in.
    ASSERT_TRUE(store.openLocal(machine.keys));
    run = store.syncNow();
    store.lock();
    ASSERT_TRUE(store.openLocal(machine.keys));
    QCoro::waitFor(run);
    EXPECT_EQ(store.syncState().kind, Kind::idle);
    waitUntil([&] { return store.syncState().kind == Kind::ok; });

    // Another vault comes in the place of the one that synchronises.
    run = store.syncNow();
    store.resetLocalCopy();
    ASSERT_TRUE(QCoro::waitFor(store.create(secret("new"))));
    QCoro::waitFor(run);
    EXPECT_EQ(store.data(), VaultData());
    EXPECT_EQ(store.local()->remoteRev, 0);

    // The store itself goes.
    machine.settings.set(setting::syncEnabled, true);
    ASSERT_TRUE(QCoro::waitFor(store.attachAccount("other@example.org")));
    store.saveHost({}, toTheAccount);
    run = store.syncNow();
    auto attached = store.attachAccount("third@example.org");
    machine.store.reset();
    waitUntil([&] { return run.isReady() && attached.isReady(); });
}

TEST(VaultSync, aForgottenVaultTakesNoMoreAnswers) {
    const TestServer server({"--delay", "1000"});
    OpenMachine machine(server.url);
    auto attached = machine.store->attachAccount(email);
    QCoro::waitFor(QCoro::sleepFor(1500ms)); // the first of two answers is in
    machine.store->resetLocalCopy();
    EXPECT_EQ(complaint(QCoro::waitFor(attached)), "Сервер синхронизации: хранилище заблокировано");

    OpenMachine other(server.url);
    ASSERT_TRUE(QCoro::waitFor(other.store->attachAccount(email)));

    OpenMachine uploading(server.url, email);
    uploading.store->saveHost({}, none);
    auto run = uploading.store->syncNow();
    QCoro::waitFor(QCoro::sleepFor(1500ms));
    uploading.store->resetLocalCopy();
    QCoro::waitFor(run);
    EXPECT_EQ(uploading.store->syncState().kind, Kind::syncing);

    auto deleted = other.store->deleteAccount();
    other.store->resetLocalCopy();
    EXPECT_TRUE(QCoro::waitFor(deleted));
    EXPECT_TRUE(other.settings[setting::syncEnabled]) << "the next vault's business";
}

TEST(VaultSync, anAccountIsAttachedOnceAndDeleted) {
    const TestServer server;
    OpenMachine a(server.url);
    EXPECT_EQ(a.store->syncState().kind, Kind::needsAccount);
    a.store->saveHost({.label = "web"}, none);
    ASSERT_TRUE(QCoro::waitFor(a.store->attachAccount(" Anna@Example.org ")));
    EXPECT_EQ(a.store->local()->email, email);
    EXPECT_EQ(a.store->local()->remoteRev, 1);
    EXPECT_TRUE(QCoro::waitFor(a.store->setNotifyHosts(true)));

    OpenMachine sameVault(server.url);
    ASSERT_TRUE(QCoro::waitFor(sameVault.store->attachAccount(email)));
    EXPECT_EQ(sameVault.store->local()->remoteRev, 0);
    EXPECT_TRUE(sameVault.store->local()->dirty);
    waitUntil([&] { return sameVault.store->syncState().kind == Kind::ok; });
    EXPECT_EQ(labels(*sameVault.store), std::vector<std::string>{"web"});

    ASSERT_TRUE(QCoro::waitFor(a.store->deleteAccount()));
    EXPECT_EQ(a.store->local()->email, std::nullopt);
    EXPECT_EQ(a.store->syncState().kind, Kind::off);
    EXPECT_EQ(LocalFile::fromJson(platform::readFile(a.file).value()), a.store->local());
    EXPECT_EQ(labels(*a.store), std::vector<std::string>{"web"});

    EXPECT_FALSE(sameVault.store->local()->dirty);
    EXPECT_EQ(sameVault.sync(), Kind::failed);
    EXPECT_TRUE(sameVault.store->local()->dirty) << "the server has nothing of it any more";
    EXPECT_EQ(complaint(QCoro::waitFor(sameVault.store->deleteAccount())),
              "Сервер синхронизации: неверный e-mail или мастер-пароль");
    EXPECT_EQ(sameVault.store->local()->email, email);
    EXPECT_TRUE(sameVault.store->isAccountLost());
    ASSERT_TRUE(QCoro::waitFor(sameVault.store->attachAccount(email)));
    EXPECT_FALSE(sameVault.store->isAccountLost());
    EXPECT_EQ(sameVault.sync(), Kind::ok);

    a.store->lock();
    EXPECT_EQ(complaint(QCoro::waitFor(a.store->attachAccount(email))),
              "Сервер синхронизации: хранилище заблокировано");
}

TEST(VaultSync, aDeletedAccountHasNoFailureToReport) {
    const TestServer server({"--delay", "100"});
    OpenMachine machine(server.url);
    ASSERT_TRUE(QCoro::waitFor(machine.store->attachAccount(email)));
    machine.store->saveHost({.label = "web"}, none);
    auto run = machine.store->syncNow();
    auto deleted = machine.store->deleteAccount();
    QCoro::waitFor(run);
    EXPECT_TRUE(QCoro::waitFor(deleted));
    EXPECT_EQ(machine.store->syncState().kind, Kind::off);
}

TEST(VaultSync, theServerCannotWeakenTheKeys) {
    for (const char* iterations : {"1", "599999", "10000001"}) {
        const TestServer server({"--iterations", iterations});
        NewMachine machine(server.url);
        VaultStore store = machine.freshStore();
        EXPECT_EQ(complaint(QCoro::waitFor(store.connect(email, secret("p")))), "Ошибка шифрования");
        EXPECT_EQ(store.phase(), VaultStore::Phase::setup);
    }
    CannedServer server; // would also send an empty vault
    server.answerWith(200, R"({"salt":"AAEC","iterations":600000})");
    NewMachine machine(server.url());
    VaultStore store = machine.freshStore();
    EXPECT_EQ(complaint(QCoro::waitFor(store.connect(email, secret("p")))), "Ошибка шифрования");
}

TEST(VaultSync, aDamagedFileIsSafeBeforeTheServerHearsOfANewVault) {
    CannedServer server;
    server.answerWith(500, "");
    NewMachine machine(server.url());
    VaultStore store = machine.storeOn("damaged");
    EXPECT_EQ(complaint(QCoro::waitFor(store.create(secret("p"), email))),
              "Сервер синхронизации: сервер ответил HTTP 500");
    EXPECT_FALSE(std::filesystem::exists(machine.file)) << "it moves aside";
}

TEST(VaultSync, aNewAccountWaitsUntilItsVaultIsSaved) {
    const TestServer server;
    for (const bool isTaken : {false, true}) {
        NewMachine machine(server.url);
        const auto disk = machine.file.parent_path() / "disk";
        std::filesystem::create_symlink("disk/vault.json", machine.file);
        VaultStore store = machine.freshStore();
        EXPECT_EQ(complaint(QCoro::waitFor(store.create(secret("p"), email))),
                  "Не удалось сохранить хранилище: No such file or directory");
        std::filesystem::create_directory(disk);
        EXPECT_EQ(QCoro::waitFor(store.create(secret("p"), email)).has_value(), !isTaken);
        EXPECT_EQ(std::filesystem::exists(disk / "vault.json"), !isTaken);
        EXPECT_TRUE(std::filesystem::is_symlink(machine.file));
    }
}

TEST(VaultSync, aRefusedAccountTakesNoVaultWithIt) {
    CannedServer server;
    server.answerWith(500, "");
    NewMachine machine(server.url());
    const auto disk = machine.file.parent_path() / "disk";
    std::filesystem::create_directory(disk);
    std::filesystem::create_symlink("disk/vault.json", machine.file);
    VaultStore store = machine.freshStore();
    const auto created = store.create(secret("p"), email);
    while (server.requests.empty() && !created.isReady())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    // The disk comes while the server is answering.
    std::filesystem::rename(disk, disk.string() + "-below");
    std::filesystem::create_directory(disk);
    ASSERT_TRUE(platform::replaceFile(machine.file, "somebody's vault"));
    EXPECT_EQ(complaint(QCoro::waitFor(created)), "Сервер синхронизации: сервер ответил HTTP 500");
    EXPECT_EQ(platform::readFile(machine.file), "somebody's vault");
}

TEST(VaultSync, aVaultOpensThoughTheProgramWasQuitBeforeItHadItsAccount) {
    const TestServer silent({"--delay", "1000000"});
    NewMachine machine(silent.url);
    std::optional<VaultStore> store(std::in_place, *machine.surroundings, machine.settings,
                                    machine.helpers());
    const auto created = store->create(secret("p"), email);
    while (!std::filesystem::exists(machine.file) && !created.isReady())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 20);
    store.reset();

    VaultStore next = machine.freshStore();
    ASSERT_TRUE(QCoro::waitFor(next.unlock(secret("p"))));
    EXPECT_EQ(next.local()->email, email);
    EXPECT_TRUE(next.syncState().isOn());
}
