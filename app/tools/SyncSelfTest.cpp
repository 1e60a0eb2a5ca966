#include "app/tools/SyncSelfTest.h"

#include "app/sessions/AgentManager.h"
#include "app/tools/CheckReport.h"
#include "app/vault/VaultSettings.h"
#include "app/vault/VaultStore.h"
#include "platform/qt/MainQueue.h"

#include <QCoroTimer>
#include <algorithm>

namespace tidewell {

namespace {

using Phase = VaultStore::Phase;
using enum VaultStore::Announcement;

constexpr char email[] = "selftest@tidewell.invalid";

platform::SecretText secret(std::string text) {
    return platform::SecretText(std::move(text));
}

platform::SecretText password() {
    return secret("silver maple lanterns");
}

/// A machine of its own, with nothing of the person's. Its agent ends with it.
struct Machine {
    Machine(const std::string& serverURL, std::shared_ptr<platform::Queue> mainQueue,
            platform::HttpClient& http)
        : store(*surroundings, settings, {.mainQueue = std::move(mainQueue), .http = http, .agent = agent}) {
        settings.set(setting::serverURL, serverURL);
        settings.set(setting::touchIDEnabled, false);
    }

    FreshSurroundings surroundings;
    platform::Settings settings{surroundings->settingsFile};
    AgentManager agent{*surroundings};
    VaultStore store;
};

QCoro::Task<> idle(const VaultStore& store) {
    while (store.isSyncing()) co_await QCoro::sleepFor(std::chrono::milliseconds(10));
}

/// A run that is under way may have begun before the last edit, so it doesn't count. A scheduled one may
/// follow at once.
QCoro::Task<> synced(VaultStore& store) {
    co_await idle(store);
    co_await store.syncNow();
    co_await idle(store);
}

bool hasHostLabelled(const VaultStore& store, std::string_view label) {
    return std::ranges::count(store.visibleHosts(), label, &HostEntry::label) > 0;
}

/// Ends early when a step fails that all others need.
QCoro::Task<VaultStore::Outcome> share(VaultStore& a, VaultStore& b, CheckReport& report) {
    const HostEntry first{
        .label = "web", .hostname = "10.0.0.1", .auth = AuthMethod::password, .password = "h1dd3n"};
    const HostEntry second{.hostname = "10.0.0.2"};

    if (const auto created = co_await a.create(password(), email); !created) co_return created;
    report.check("A created vault", a.phase() == Phase::unlocked);

    a.saveHost(first, toTheAccount);
    co_await synced(a);
    report.check("A synced", a.syncState().kind == SyncState::Kind::ok);

    const std::string account = a.local()->email.value_or("");
    const auto refused = co_await b.connect(account, secret("bad phrase now!"));
    report.check("B wrong password rejected", !refused);

    if (const auto connected = co_await b.connect(account, password()); !connected) co_return connected;
    auto hosts = b.visibleHosts();
    report.check("B sees A's host with password", !hosts.empty() && hosts[0].password == first.password);

    if (!hosts.empty()) {
        hosts[0].label = "web-renamed-by-B";
        b.saveHost(hosts[0], toTheAccount);
    }
    a.saveHost(second, toTheAccount);
    co_await synced(a);
    co_await synced(b);
    co_await synced(a);
    report.check("both edits merged on A",
                 a.visibleHosts().size() == 2 && hasHostLabelled(a, "web-renamed-by-B"));
    report.check("both edits merged on B", b.visibleHosts().size() == 2 && b.data() == a.data());

    b.deleteHost(first.id);
    co_await synced(b);
    co_await synced(a);
    const auto tombstone = std::ranges::find(a.data().hosts, first.id, &HostEntry::id);
    report.check("delete propagated", a.visibleHosts().size() == 1 && tombstone != a.data().hosts.end() &&
                                          tombstone->password.empty());

    a.lock();
    report.check("locked clears data", a.phase() == Phase::locked && a.visibleHosts().empty());
    const auto stillLocked = co_await a.unlock(secret("nada nada"));
    report.check("unlock wrong password fails", !stillLocked);
    if (const auto unlocked = co_await a.unlock(password()); !unlocked) co_return unlocked;
    report.check("unlock restores data", a.visibleHosts().size() == 1);

    a.lock();
    b.lock();
    co_return {};
}

} // namespace

QCoro::Task<bool> SyncSelfTest::run(std::string serverURL) {
    const auto mainQueue = std::make_shared<platform::MainQueue>();
    platform::HttpClient http;
    Machine a(serverURL, mainQueue, http);
    Machine b(serverURL, mainQueue, http);
    CheckReport report("sync");
    const auto outcome = co_await share(a.store, b.store, report);
    if (!outcome) report.error(outcome.error().description());
    co_return report.finish();
}

} // namespace tidewell
