#include "app/sessions/SSHLaunch.h"
#include "tests/app/sessions/SshFixtures.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace tidewell;

namespace {

const std::string keepAlive = "-o ServerAliveInterval=30 -o ServerAliveCountMax=4 ";
const std::string byPassword =
    "-o PreferredAuthentications=keyboard-interactive,password -o PubkeyAuthentication=no ";
const std::string quotedByPassword = "'-o' 'PreferredAuthentications=keyboard-interactive,password' "
                                     "'-o' 'PubkeyAuthentication=no' ";

HostEntry host(std::string username, std::string hostname, AuthMethod auth = AuthMethod::agent) {
    return {.hostname = std::move(hostname), .username = std::move(username), .auth = auth};
}

struct SSHLaunchTest : testing::Test {
    FreshSurroundings surroundings;
    AgentManager agent{*surroundings};
    VaultData vault;

    HostEntry through(HostEntry target, const HostEntry& jumpHost) {
        vault.hosts.push_back(jumpHost);
        target.jumpHostId = jumpHost.id;
        return target;
    }

    /// The arguments with spaces between them.
    std::string args(const HostEntry& target, const std::optional<std::string>& command = {}) {
        const SSHLaunch launch = sshLaunch(target, vault, agent, command);
        EXPECT_EQ(launch.executable, "/usr/bin/ssh");
        std::string line;
        for (const std::string& argument : launch.args) line += (line.empty() ? "" : " ") + argument;
        return line;
    }
};

} // namespace

TEST_F(SSHLaunchTest, connectsDirectly) {
    HostEntry target = host("u", "h", AuthMethod::password);
    EXPECT_EQ(args(target), keepAlive + "-p 22 " + byPassword + "u@h");
    EXPECT_EQ(args(target, "echo 'a b'"), keepAlive + "-p 22 -t " + byPassword + "u@h echo 'a b'");
    EXPECT_EQ(sshLaunch(target, vault, agent, "echo 'a b'").args.back(), "echo 'a b'");
    target.auth = AuthMethod::agent;
    target.port = 8022;
    target.username = "";
    EXPECT_EQ(args(target), keepAlive + "-p 8022 h");
}

TEST_F(SSHLaunchTest, offersTheHostsKeyOnly) {
    const SSHKeyEntry key, deleted{.deleted = true};
    vault.keys = {deleted, key};
    HostEntry target = host("u", "h", AuthMethod::key);
    EXPECT_EQ(args(target), keepAlive + "-p 22 u@h");
    target.keyId = deleted.id;
    EXPECT_EQ(args(target), keepAlive + "-p 22 u@h");
    target.keyId = key.id;
    const std::string file = surroundings->applicationFolder / "pub" / (key.id.text() + ".pub");
    EXPECT_EQ(args(target, "ls"), keepAlive + "-p 22 -t -i " + file +
                                      " -o IdentitiesOnly=yes -o IdentityAgent=" + agent.socketPath() +
                                      " u@h ls");
}

TEST_F(SSHLaunchTest, goesThroughTheJumpHost) {
    const HostEntry jump = host("u", "j", AuthMethod::password);
    const std::string start = keepAlive + "-p 22 -o ProxyCommand='ssh' '-W' ";
    EXPECT_EQ(args(through(host("", "h"), jump)), start + "%h:%p '-p' '22' " + quotedByPassword + "'u@j' h");
    EXPECT_EQ(args(through(host("", "fe80::1"), host("", "j"))), start + "'[%h]:%p' '-p' '22' 'j' fe80::1");
    EXPECT_EQ(args(through(host("", "h"), host("o'neil 100%", "j"))),
              start + "%h:%p '-p' '22' 'o'\\''neil 100%%@j' h");

    HostEntry deleted = host("", "j");
    deleted.deleted = true;
    HostEntry itself = host("", "h");
    EXPECT_EQ(args(through(host("", "h"), deleted)), keepAlive + "-p 22 h");
    itself.jumpHostId = itself.id;
    EXPECT_EQ(args(through(itself, itself)), keepAlive + "-p 22 h");
    itself.jumpHostId = platform::Uuid::random();
    EXPECT_EQ(args(itself), keepAlive + "-p 22 h");
}

TEST_F(SSHLaunchTest, keepsNamesAndCommandsFromBecomingOptions) {
    EXPECT_EQ(args(host("", "-v")), keepAlive + "-p 22 -- -v");
    EXPECT_EQ(args(host("-v", "h"), "ls"), keepAlive + "-p 22 -t -- -v@h ls");
    EXPECT_EQ(args(host("", "h"), "-v"), keepAlive + "-p 22 -t -- h -v");
    EXPECT_EQ(args(through(host("", "h"), host("-v", "j"))),
              keepAlive + "-p 22 -o ProxyCommand='ssh' '-W' %h:%p '-p' '22' '--' '-v@j' h");

    // The real ssh takes the evil name for a name and runs nothing.
    const std::string trace = surroundings->applicationFolder / "trace";
    const SSHLaunch evil = sshLaunch(host("", "-oProxyCommand=touch " + trace), vault, agent, "127.0.0.1");
    const auto result = runTool(evil.executable, evil.args, evil.env);
    EXPECT_EQ(result.status, 255) << result.output;
    EXPECT_FALSE(std::filesystem::exists(trace)) << result.output;
}

TEST_F(SSHLaunchTest, buildsTheEnvironmentAnew) {
    setenv("HOME", "/home/u", 1);
    unsetenv("USER");
    setenv("SSH_AUTH_SOCK", "/other", 1);
    const auto env = sshLaunch(host("", "h"), vault, agent).env;
    unsetenv("SSH_AUTH_SOCK");
    ASSERT_GE(env.size(), 8U);
    EXPECT_THAT(env[2], testing::AnyOf("LANG=en_US.UTF-8", "LANG=C.UTF-8"));
    const std::vector<std::string> end(env.end() - 4, env.end());
    EXPECT_THAT(end, testing::ElementsAre(env[2], "LC_CTYPE=C.UTF-8", "HOME=/home/u",
                                          "PATH=/usr/bin:/bin:/usr/sbin:/sbin"));
    for (const std::string& entry : env) EXPECT_THAT(entry, testing::Not(testing::StartsWith("SSH_")));
}
