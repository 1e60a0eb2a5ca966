#include "app/sessions/SSHLaunch.h"
#include "tests/app/sessions/SshServer.h"

#include <csignal>
#include <cstdlib>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <pty.h>
#include <pwd.h>
#include <sys/wait.h>

using namespace tidewell;

namespace {

std::vector<char*> pointers(const std::vector<std::string>& texts) {
    std::vector<char*> result;
    for (const std::string& text : texts) result.push_back(const_cast<char*>(text.c_str()));
    result.push_back(nullptr);
    return result;
}

/// Starts ssh as a tab does, types the password when asked, and returns what stood on the terminal.
std::string runOnTerminal(const SSHLaunch& launch, const std::string& password) {
    std::vector<std::string> words{"ssh"};
    words.insert(words.end(), launch.args.begin(), launch.args.end());
    const auto argv = pointers(words), env = pointers(launch.env);
    int terminal = -1;
    const pid_t child = forkpty(&terminal, nullptr, nullptr, nullptr);
    if (child == 0) {
        execve(launch.executable.c_str(), argv.data(), env.data());
        _exit(127);
    }
    const platform::Descriptor closer(terminal);

    std::string screen;
    bool typed = false;
    char piece[1024];
    pollfd polled{terminal, POLLIN, 0};
    while (poll(&polled, 1, 20'000) > 0) {
        const ssize_t count = read(terminal, piece, sizeof piece);
        if (count <= 0) break;
        screen.append(piece, static_cast<std::size_t>(count));
        if (typed || !screen.contains("assword:")) continue;
        typed = true;
        EXPECT_EQ(write(terminal, (password + "\n").data(), password.size() + 1),
                  static_cast<ssize_t>(password.size() + 1));
    }
    kill(child, SIGHUP);
    waitpid(child, nullptr, 0);
    return screen;
}

/// A server that lets this user in with the vault's only key.
struct LoginTest : testing::Test {
    FreshSurroundings surroundings;
    AgentManager agent{*surroundings};
    VaultData vault;
    std::unique_ptr<SshServer> server;

    void SetUp() override {
        if (const auto missing = SshServer::missingPiece()) GTEST_SKIP() << *missing;
        auto pair = KeyTools::generateEd25519Key("");
        vault.keys = {{.privateKey = std::move(pair->privateKey), .publicKey = std::move(pair->publicKey)}};
        server = std::make_unique<SshServer>(vault.keys[0].publicKey);
        server->addClientSettings("ForwardAgent yes\nRemoteCommand date\n"); // as some people have them
        agent.sync(vault.keys);
        agent.queue().sync([] {});
    }

    HostEntry host(std::string username, AuthMethod auth) const {
        return {.hostname = "127.0.0.1",
                .port = server->port(),
                .username = std::move(username),
                .auth = auth,
                .keyId = vault.keys[0].id};
    }

    std::string logIn(const HostEntry& target, const std::string& password = "no password expected") {
        SSHLaunch launch = sshLaunch(target, vault, agent, "echo \"this is $(id -un) <$SSH_AUTH_SOCK>\"");
        const auto own = server->clientArguments();
        launch.args.insert(launch.args.begin(), own.begin(), own.end());
        launch.env.back().insert(std::string("PATH=").size(), server->clientFolder() + ":");
        return runOnTerminal(launch, password);
    }

    int loginsBy(const std::string& method) const {
        const std::string log = server->log(), line = "Accepted " + method + " for ";
        int count = 0;
        for (auto at = log.find(line); at != log.npos; at = log.find(line, at + 1)) ++count;
        return count;
    }
};

const std::string me = getpwuid(getuid())->pw_name;

} // namespace

TEST_F(LoginTest, worksWithAKeyOfTheVault) {
    EXPECT_THAT(logIn(host(me, AuthMethod::key)), testing::HasSubstr("this is " + me)) << server->log();
    EXPECT_EQ(loginsBy("publickey"), 1);

    agent.stop();
    EXPECT_THAT(logIn(host(me, AuthMethod::key)), testing::Not(testing::HasSubstr("this is")));
}

/// As plain ssh does in a terminal.
TEST_F(LoginTest, worksWithAKeyThatOnlyThePersonsAgentHas) {
    agent.stop();
    const FreshSurroundings folder;
    const std::string socket = folder->agentFolder / "person.sock";
    const platform::HelperProgram personsAgent(
        {.path = "/usr/bin/ssh-agent", .arguments = {"-D", "-a", socket}, .environment = {}});
    while (!KeyTools("").addToAgent(socket, vault.keys[0].privateKey, "")) usleep(1000);
    setenv("SSH_AUTH_SOCK", socket.c_str(), 1);
    HostEntry target = host(me, AuthMethod::agent);
    EXPECT_THAT(logIn(target), testing::HasSubstr("this is " + me)) << server->log();
    EXPECT_THAT(logIn(host(me, AuthMethod::key)), testing::Not(testing::HasSubstr("this is")));
    vault.hosts = {target};
    target.jumpHostId = std::exchange(target.id, platform::Uuid::random());
    EXPECT_THAT(logIn(target), testing::HasSubstr("this is " + me)) << server->log();
    unsetenv("SSH_AUTH_SOCK");
}

TEST_F(LoginTest, neverForwardsTheVaultsAgent) {
    EXPECT_THAT(logIn(host(me, AuthMethod::key)), testing::HasSubstr("this is " + me + " <>"));
}

TEST_F(LoginTest, worksThroughAJumpHost) {
    const HostEntry jumpHost = host(me, AuthMethod::key);
    HostEntry target = jumpHost;
    target.id = platform::Uuid::random();
    target.jumpHostId = jumpHost.id;
    vault.hosts = {jumpHost, target};
    EXPECT_THAT(logIn(target), testing::HasSubstr("this is " + me)) << server->log();
    EXPECT_EQ(loginsBy("publickey"), 2);
}

TEST_F(LoginTest, worksWithAPassword) {
    const char* user = std::getenv("TIDEWELL_TEST_USER");
    const char* password = std::getenv("TIDEWELL_TEST_PASSWORD");
    if (!user || !password) GTEST_SKIP() << "there is no user whose password the test knows";
    EXPECT_THAT(logIn(host(user, AuthMethod::password), password),
                testing::HasSubstr(std::string("this is ") + user))
        << server->log();
    EXPECT_EQ(loginsBy("password"), 1);
}
