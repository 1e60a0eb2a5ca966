#include "app/sessions/AgentManager.h"
#include "platform/File.h"
#include "tests/app/sessions/SshFixtures.h"

#include <csignal>
#include <cstring>
#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <iostream>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

using namespace tidewell;
namespace fs = std::filesystem;

namespace {

SSHKeyEntry newKey(std::string name) {
    auto pair = KeyTools::generateEd25519Key(name);
    return {.name = name, .privateKey = std::move(pair->privateKey), .publicKey = std::move(pair->publicKey)};
}

SSHKeyEntry newKey(std::string name, const std::string& passphrase) {
    auto pair = protectedKey(passphrase);
    return {.name = name,
            .privateKey = std::move(pair.privateKey),
            .passphrase = passphrase,
            .publicKey = std::move(pair.publicKey)};
}

/// The process that listens at the socket.
pid_t listener(const std::string& path) {
    const platform::Descriptor connection(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    std::strncpy(address.sun_path, path.c_str(), sizeof address.sun_path - 1);
    if (connect(connection.get(), reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) return 0;
    ucred other{};
    socklen_t length = sizeof other;
    getsockopt(connection.get(), SOL_SOCKET, SO_PEERCRED, &other, &length);
    return other.pid;
}

/// What `ssh-add -l` says of the agent at the socket.
std::string held(const std::string& socket) {
    return runTool("/usr/bin/ssh-add", {"-l"}, {"SSH_AUTH_SOCK=" + socket}).output;
}

constexpr const char* nothing = "The agent has no identities.\n";

std::string listed(std::initializer_list<SSHKeyEntry> keys) {
    std::string lines;
    for (const SSHKeyEntry& key : keys) {
        const std::string comment = key.publicKey.substr(key.publicKey.rfind(' ') + 1);
        lines += "256 " + *KeyTools::fingerprint(key.publicKey) + " " + comment + " (ED25519)\n";
    }
    return lines;
}

struct AgentManagerTest : testing::Test {
    FreshSurroundings surroundings;
    AgentManager agent{*surroundings};

    /// Syncs and waits for the end of it.
    void sync(std::vector<SSHKeyEntry> keys) {
        agent.sync(std::move(keys));
        agent.queue().sync([] {});
    }
};

} // namespace

TEST_F(AgentManagerTest, holdsExactlyTheVaultsKeys) {
    const SSHKeyEntry a = newKey("a"), b = newKey("b"), c = newKey("c", "it's a secret");
    sync({});
    EXPECT_EQ(held(agent.socketPath()), nothing);

    sync({a, b, c});
    const pid_t first = listener(agent.socketPath());
    EXPECT_EQ(held(agent.socketPath()), listed({a, b, c}));
    EXPECT_EQ(*platform::readFile(agent.publicKeyFile(b.id)), b.publicKey + "\n");
    EXPECT_EQ(fs::status(agent.publicKeyFile(b.id)).permissions(),
              fs::perms::owner_read | fs::perms::owner_write)
        << "ssh would warn of an unprotected private key";

    const SSHKeyEntry d = newKey("d");
    sync({a, b, c, d});
    EXPECT_EQ(listener(agent.socketPath()), first) << "nothing was removed or changed";
    EXPECT_EQ(held(agent.socketPath()), listed({a, b, c, d}));

    sync({a, c});
    EXPECT_NE(listener(agent.socketPath()), first);
    EXPECT_EQ(held(agent.socketPath()), listed({a, c}));
    EXPECT_TRUE(fs::exists(agent.publicKeyFile(b.id)));

    agent.stop();
    EXPECT_FALSE(fs::exists(agent.socketPath()));
}

TEST_F(AgentManagerTest, leavesOutKeysThatDoNotOpen) {
    SSHKeyEntry misremembered = newKey("safe", "secret"), changed = newKey("safe", "secret");
    misremembered.passphrase = "wrong";
    const SSHKeyEntry good = newKey("good");
    const SSHKeyEntry publicOnly{.name = "public", .publicKey = good.publicKey};
    SSHKeyEntry broken{.name = "broken", .privateKey = "no key", .publicKey = " ssh-x y\n\n"};

    sync({misremembered, changed, publicOnly, broken, good});
    EXPECT_EQ(held(agent.socketPath()), listed({changed, good}));
    EXPECT_FALSE(fs::exists(agent.publicKeyFile(publicOnly.id)));
    EXPECT_EQ(*platform::readFile(agent.publicKeyFile(broken.id)), "ssh-x y\n");

    misremembered.passphrase = "secret";
    changed.passphrase = "wrong";
    sync({misremembered, changed, good});
    EXPECT_EQ(held(agent.socketPath()), listed({misremembered, good}));
}

TEST_F(AgentManagerTest, loadsTheKeysOfALoginFirst) {
    const SSHKeyEntry a = newKey("a"), b = newKey("b"), jumpHosts = newKey("j"), hosts = newKey("h");
    std::promise<void> allIsAskedFor;
    agent.queue().async([&] { allIsAskedFor.get_future().wait(); });
    agent.sync({a, b, jumpHosts, hosts});
    std::string heldAtLogin;
    const auto login = std::make_shared<platform::SerialQueue>("login");
    agent.whenReady({hosts.id, jumpHosts.id}, login, [&] { heldAtLogin = held(agent.socketPath()); });
    allIsAskedFor.set_value();
    agent.queue().sync([] {});
    login->sync([] {});
    EXPECT_THAT(heldAtLogin, testing::StartsWith(listed({jumpHosts, hosts})));
    EXPECT_EQ(held(agent.socketPath()), listed({jumpHosts, hosts, a, b}));
}

TEST_F(AgentManagerTest, replacesAnAgentThatWasEndedFromOutside) {
    const SSHKeyEntry a = newKey("a"), b = newKey("b");
    const auto endAgent = [&] {
        const pid_t process = listener(agent.socketPath());
        ASSERT_GT(process, 0) << "a signal would reach everybody around the test";
        kill(process, SIGKILL);
        while (listener(agent.socketPath()) != 0) usleep(1000);
    };
    sync({a, b});
    endAgent();
    sync({a, b});
    EXPECT_EQ(held(agent.socketPath()), listed({a, b}));

    endAgent();
    const auto login = std::make_shared<platform::SerialQueue>("login");
    agent.whenReady({b.id}, login, [] {});
    agent.queue().sync([] {});
    EXPECT_EQ(held(agent.socketPath()), listed({b, a})) << "the next login needs it";

    agent.stop();
    agent.whenReady({b.id}, login, [] {});
    agent.queue().sync([] {});
    EXPECT_FALSE(fs::exists(agent.socketPath())) << "the vault is locked";
}

/// Here the first passphrase is never answered.
TEST(AgentManager, givesUpTheKeysOnTheirWayWhenItStops) {
    const FreshSurroundings folder;
    Surroundings surroundings = *folder;
    const std::string asked = surroundings.applicationFolder / "asked";
    surroundings.askpassProgram = surroundings.applicationFolder / "askpass";
    ASSERT_TRUE(platform::replaceFile(surroundings.askpassProgram,
                                      "#!/bin/sh\necho once >>" + asked + "\nexec sleep 1000\n"));
    chmod(surroundings.askpassProgram.c_str(), 0700);

    AgentManager agent(surroundings);
    agent.sync({newKey("a", "secret"), newKey("b", "secret")});
    while (platform::readFile(asked).value_or("").empty()) usleep(1000);
    agent.stop();
    EXPECT_EQ(*platform::readFile(asked), "once\n");
    EXPECT_FALSE(fs::exists(agent.socketPath()));
}

TEST_F(AgentManagerTest, leavesTheFolderOfAnotherProgramAlone) {
    const SSHKeyEntry key = newKey("a");
    sync({key});
    std::string otherSocket;
    {
        AgentManager other(*surroundings);
        other.sync({});
        other.queue().sync([] {});
        otherSocket = other.socketPath();
        EXPECT_EQ(held(otherSocket), nothing);
        EXPECT_EQ(held(agent.socketPath()), listed({key}));
    }
    EXPECT_FALSE(fs::exists(fs::path(otherSocket).parent_path()));
}

TEST(AgentManager, neverUsesAFolderThatIsNotItsOwn) {
    const FreshSurroundings surroundings;
    const fs::path real = surroundings->applicationFolder / "elsewhere";
    fs::create_directory(real);
    fs::remove(surroundings->agentFolder);
    fs::create_symlink(real, surroundings->agentFolder);
    const AgentManager agent(*surroundings);
    EXPECT_NE(fs::path(agent.socketPath()).parent_path(), surroundings->agentFolder);
    EXPECT_TRUE(fs::is_empty(real));

    struct stat status{};
    ASSERT_EQ(stat(fs::path(agent.socketPath()).parent_path().c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0700U);
}

TEST(AgentManager, keepsOthersOutOfItsFolder) {
    const FreshSurroundings surroundings;
    const fs::path folder = surroundings->agentFolder;
    ASSERT_EQ(chmod(folder.c_str(), 0777), 0);
    EXPECT_EQ(fs::path(AgentManager(*surroundings).socketPath()).parent_path(), folder);
    EXPECT_EQ(fs::status(folder).permissions(), fs::perms::owner_all);

    if (getuid() != 0) GTEST_SKIP() << "only root can give the folder to somebody else";
    ASSERT_EQ(chown(folder.c_str(), 65534, 65534), 0);
    EXPECT_NE(fs::path(AgentManager(*surroundings).socketPath()).parent_path(), folder);
}

TEST_F(AgentManagerTest, givesNoKeyToAnAgentInAFolderThatTookThePlaceOfItsOwn) {
    const fs::path folder = surroundings->agentFolder;
    sync({});
    agent.stop();
    fs::rename(folder, surroundings->applicationFolder / "moved");
    fs::create_directory(folder);
    const platform::HelperProgram other(
        {.path = "/usr/bin/ssh-agent", .arguments = {"-D", "-a", agent.socketPath()}, .environment = {}});
    while (listener(agent.socketPath()) == 0) usleep(1000);
    sync({newKey("a")});
    EXPECT_EQ(held(agent.socketPath()), nothing);
}

TEST(AgentManager, emptiesAnAgentLeftByACrash) {
    const FreshSurroundings surroundings;
    const std::string socket = surroundings->agentFolder / "agent.sock";
    const std::string secondName = surroundings->agentFolder / "still-there.sock";
    const platform::HelperProgram old(
        {.path = "/usr/bin/ssh-agent", .arguments = {"-D", "-a", socket}, .environment = {}});
    while (listener(socket) == 0) usleep(1000);
    ASSERT_TRUE(KeyTools("").addToAgent(socket, newKey("a").privateKey, ""));
    fs::create_hard_link(socket, secondName);

    const pid_t hanging = listener(socket);
    kill(hanging, SIGSTOP);
    {
        const AgentManager endsAtOnce(*surroundings);
    }
    kill(hanging, SIGCONT);

    AgentManager agent(*surroundings);
    agent.queue().sync([] {});
    EXPECT_EQ(held(secondName), nothing);
    EXPECT_FALSE(fs::exists(socket));
}

TEST(AgentManagerDeathTest, takesItsAgentAlongWhenTheProgramIsKilled) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto startAgentAndDie = [] {
        const FreshSurroundings surroundings;
        AgentManager agent(*surroundings);
        agent.sync({newKey("a")});
        agent.queue().sync([] {});
        if (listener(agent.socketPath()) == 0) return;
        std::cerr << agent.socketPath() << std::flush;
        raise(SIGKILL);
    };
    std::string socket;
    const auto remembered = [&](const std::string& output) { return socket = output; };
    EXPECT_EXIT(startAgentAndDie(), testing::KilledBySignal(SIGKILL),
                testing::ResultOf(remembered, testing::EndsWith("agent.sock")));
    while (listener(socket) != 0) usleep(1000);
    fs::remove_all(fs::path(socket).parent_path().parent_path());
}
