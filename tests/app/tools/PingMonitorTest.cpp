#include "app/tools/PingMonitor.h"

#include "platform/Descriptor.h"
#include "platform/File.h"
#include "tests/app/tools/OpenVault.h"

#include <netinet/in.h>
#include <sys/socket.h>

using namespace tidewell;

namespace {

/// Takes connects on a port of this machine, but never says a word.
struct SilentServer {
    SilentServer() : socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t length = sizeof address;
        auto* const plain = reinterpret_cast<sockaddr*>(&address);
        EXPECT_EQ(bind(socket.get(), plain, length), 0);
        EXPECT_EQ(listen(socket.get(), 5), 0);
        EXPECT_EQ(getsockname(socket.get(), plain, &length), 0);
        port = ntohs(address.sin_port);
    }

    platform::Descriptor socket;
    int port = 0;
};

struct PingMonitorTest : testing::Test {
    SilentServer server;
    const HostEntry host{.hostname = "127.0.0.1", .port = server.port};
    OpenVault machine{VaultData{.hosts = {host}}};

    PingMonitor monitor() { return {*machine.surroundings, machine.store, machine.mainQueue}; }
    static void measure(PingMonitor& monitor, const HostEntry& host) {
        bool isDone = false;
        const auto end = monitor.changed.subscribe([&](const platform::Uuid& id) { isDone = id == host.id; });
        monitor.probe(host);
        waitUntil([&] { return isDone; });
    }
    /// For a server that doesn't answer. A measurement that runs already is the answer to who asks by hand,
    /// too, and only one by hand calls a server unreachable.
    static bool loginMeasures(PingMonitor& monitor, const HostEntry& host) {
        monitor.probeAfterLogin(host);
        measure(monitor, host);
        return !monitor.isUnreachable(host);
    }
};

} // namespace

TEST_F(PingMonitorTest, remembersTheTimeForAsLongAsTheHost) {
    {
        PingMonitor first = monitor();
        EXPECT_EQ(first.connectTime(host.id), std::nullopt);
        measure(first, host);
        EXPECT_GE(first.connectTime(host.id), std::chrono::milliseconds(1));
    }
    machine.store.lock();
    PingMonitor second = monitor();
    EXPECT_TRUE(second.connectTime(host.id)) << "a new start, with the vault still locked";
    machine.open();
    EXPECT_TRUE(second.connectTime(host.id));
    machine.store.deleteHost(host.id);
    EXPECT_FALSE(second.connectTime(host.id));
    EXPECT_FALSE(monitor().connectTime(host.id)) << "still in the file";
}

TEST_F(PingMonitorTest, showsNothingWhenNobodyAnswers) {
    PingMonitor pings = monitor();
    measure(pings, host);
    EXPECT_FALSE(pings.isUnreachable(host));
    server.socket.reset();
    measure(pings, host);
    EXPECT_FALSE(pings.connectTime(host.id));
    EXPECT_TRUE(pings.isUnreachable(host));

    for (const HostEntry& wrong : {HostEntry{.hostname = "127.0.0.1", .port = 70'000},
                                   HostEntry{.hostname = "no.such.name.invalid"}}) {
        measure(pings, wrong);
        EXPECT_TRUE(pings.isUnreachable(wrong));
    }
}

TEST_F(PingMonitorTest, forgetsWithAnEditThatNobodyAnswered) {
    HostEntry wrong = host;
    wrong.port = 70'000;
    const auto save = [&](const HostEntry& edited) {
        machine.store.saveHost(edited, VaultStore::Announcement::none);
    };
    const auto stored = [&] { return machine.store.visibleHosts().front(); };
    save(wrong);
    PingMonitor pings = monitor();
    measure(pings, stored());
    EXPECT_TRUE(pings.isUnreachable(stored()));
    save(host);
    EXPECT_FALSE(pings.isUnreachable(stored()));

    save(wrong);
    bool isDone = false;
    const auto end = pings.changed.subscribe([&](const platform::Uuid&) { isDone = true; });
    pings.probe(stored());
    save(host);
    waitUntil([&] { return isDone; });
    EXPECT_TRUE(pings.connectTime(host.id)) << "the answer came after the edit";
}

TEST_F(PingMonitorTest, measuresAfterALoginOnceADay) {
    PingMonitor pings = monitor();
    measure(pings, host);
    server.socket.reset();
    EXPECT_FALSE(loginMeasures(pings, host)) << "the time is known";
    EXPECT_TRUE(loginMeasures(pings, host)) << "the server is back";
    HostEntry edited = host;
    edited.updatedAt = timestampNow() + std::chrono::hours(1); // by a clock that runs ahead
    EXPECT_TRUE(loginMeasures(pings, edited));
    EXPECT_FALSE(loginMeasures(pings, edited)) << "in vain each time";

    EXPECT_TRUE(loginMeasures(pings, host));
    PingMonitor nextStart = monitor();
    EXPECT_FALSE(loginMeasures(nextStart, host));
    const auto yesterday = (timestampNow() - std::chrono::hours(25)).time_since_epoch().count();
    HostEntry old = host;
    old.updatedAt -= std::chrono::hours(48);
    for (const std::string& numbers : {"[7, " + std::to_string(yesterday) + "]", std::string("7")}) {
        ASSERT_TRUE(platform::replaceFile(machine.surroundings->applicationFolder / "pings.json",
                                          "{\"" + host.id.text() + "\": " + numbers + "}"));
        PingMonitor nextDay = monitor();
        EXPECT_EQ(nextDay.connectTime(host.id), std::chrono::milliseconds(7));
        EXPECT_TRUE(loginMeasures(nextDay, old));
    }
}

TEST_F(PingMonitorTest, leavesServersBehindAJumpHostAlone) {
    HostEntry behind = host;
    behind.id = platform::Uuid::random();
    behind.jumpHostId = host.id;
    PingMonitor pings = monitor();
    EXPECT_FALSE(pings.canProbe(behind));
    pings.probe(behind);
    measure(pings, host); // would be behind the other
    EXPECT_FALSE(pings.connectTime(behind.id) || pings.isUnreachable(behind));
    machine.store.deleteHost(host.id);
    EXPECT_TRUE(pings.canProbe(behind)) << "ssh would now go there directly";
}
