#include "app/sessions/SSHLaunch.h"
#include "platform/File.h"
#include "tests/app/sessions/SshFixtures.h"

#include <algorithm>
#include <cstdlib>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace tidewell;

namespace {

const std::string keepAlive = "-o ServerAliveInterval=30 -o ServerAliveCountMax=4 ";
const std::string ownConnection = "-o ControlMaster=no ";
const std::string forCommand = "-t -o RemoteCommand=none ";
const std::string byPassword =
    "-o PreferredAuthentications=keyboard-interactive,password -o PubkeyAuthentication=no ";
const std::string quotedByPassword = "'-o' 'PreferredAuthentications=keyboard-interactive,password' "
                                     "'-o' 'PubkeyAuthentication=no' ";

HostEntry host(std::string username, std::string hostname, AuthMethod auth = AuthMethod::agent) {
    return {.hostname = std::move(hostname), .username = std::move(username), .auth = auth};
}

/// Sets a variable of the environment for a while.
class Variable {
  public:
    explicit Variable(std::string name) : name_(std::move(name)) {
        if (const char* value = std::getenv(name_.c_str())) before_ = value;
        setenv(name_.c_str(), "of the person", 1);
    }
    ~Variable() {
        if (before_)
            setenv(name_.c_str(), before_->c_str(), 1);
        else
            unsetenv(name_.c_str());
    }

  private:
    const std::string name_;
    std::optional<std::string> before_;
};

struct SSHLaunchTest : testing::Test {
    FreshSurroundings surroundings;
    AgentManager agent{*surroundings};
    VaultData vault;

    HostEntry through(HostEntry target, const HostEntry& jumpHost) {
        vault.hosts.push_back(jumpHost);
        target.jumpHostId = jumpHost.id;
        return target;
    }

    /// The arguments with spaces between them, without what a shell finds out about the jump host.
    std::string args(const HostEntry& target, const std::optional<std::string>& command = {}) {
        const SSHLaunch launch = sshLaunch(target, vault, agent, command);
        EXPECT_EQ(launch.executable, "/usr/bin/ssh");
        std::string line;
        for (const std::string& argument : launch.args) line += (line.empty() ? "" : " ") + argument;
        if (const std::size_t asks = line.find("$("); asks != line.npos)
            line.erase(asks, line.find("') ", asks) + 3 - asks);
        return line;
    }
};

} // namespace

TEST_F(SSHLaunchTest, connectsDirectly) {
    HostEntry target = host("u", "h", AuthMethod::password);
    EXPECT_EQ(args(target), keepAlive + "-p 22 " + byPassword + "u@h");
    EXPECT_EQ(args(target, "echo 'a b'"), keepAlive + "-p 22 " + forCommand + byPassword + "u@h echo 'a b'");
    EXPECT_EQ(sshLaunch(target, vault, agent, "echo 'a b'").args.back(), "echo 'a b'");
}

TEST_F(SSHLaunchTest, leavesThePortToTheSettingsOfSsh) {
    HostEntry target = host("", "h"), jump = host("", "j");
    EXPECT_EQ(args(target), keepAlive + "h");
    EXPECT_EQ(args(through(target, jump)),
              keepAlive + "-o ProxyCommand='ssh' '-W' %h:%p 'j' " + ownConnection + "h");
    target.port = jump.port = 8022;
    jump.id = platform::Uuid::random();
    EXPECT_EQ(args(through(target, jump)),
              keepAlive + "-p 8022 -o ProxyCommand='ssh' '-W' %h:%p '-p' '8022' 'j' " + ownConnection + "h");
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
    EXPECT_EQ(args(target), keepAlive + "-p 22 -i " + file + " -o IdentitiesOnly=yes -o IdentityAgent=" +
                                agent.socketPath() + " -o ForwardAgent=no u@h");
}

TEST_F(SSHLaunchTest, goesThroughTheJumpHost) {
    const HostEntry jump = host("u", "j", AuthMethod::password);
    const std::string start = keepAlive + "-o ProxyCommand='ssh' '-W' ";
    EXPECT_EQ(args(through(host("", "h"), jump)),
              start + "%h:%p '-p' '22' " + quotedByPassword + "'u@j' " + ownConnection + "h");
    EXPECT_EQ(args(through(host("", "fe80::1"), host("", "j"))),
              start + "'[%h]:%p' 'j' " + ownConnection + "fe80::1");
    EXPECT_EQ(args(through(host("", "h"), host("o'neil 100%", "j"))),
              start + "%h:%p 'o'\\''neil 100%%@j' " + ownConnection + "h");

    EXPECT_EQ(args(through(host("", "h", AuthMethod::password), host("", "j"))),
              keepAlive + "-p 22 " + byPassword + "-o ProxyCommand='ssh' '-W' %h:%p 'j' " + ownConnection +
                  "-o ForwardAgent=no h");

    HostEntry deleted = host("", "j");
    deleted.deleted = true;
    HostEntry itself = host("", "h");
    EXPECT_EQ(args(through(host("", "h"), deleted)), keepAlive + "h");
    itself.jumpHostId = itself.id;
    EXPECT_EQ(args(through(itself, itself)), keepAlive + "h");
    itself.jumpHostId = platform::Uuid::random();
    EXPECT_EQ(args(itself), keepAlive + "h");
}

/// Else the tab that opened it would end the others.
TEST_F(SSHLaunchTest, sharesTheWayOverTheJumpHostOnlyWhereTheSettingsKeepIt) {
    const std::string folder = surroundings->applicationFolder;
    const std::string ssh = "#!/bin/sh\nif [ \"$1\" = -G ]; then exec /usr/bin/ssh -F " + folder +
                            "/config \"$@\"; else echo \"$*\"; fi\n";
    ASSERT_TRUE(platform::replaceFile(folder + "/ssh", ssh));
    std::filesystem::permissions(folder + "/ssh", std::filesystem::perms::owner_all);
    const auto args = sshLaunch(through(host("", "h"), host("", "j")), vault, agent).args;
    const auto proxy =
        std::ranges::find_if(args, [](auto& text) { return text.starts_with("ProxyCommand="); });
    ASSERT_NE(proxy, args.end());

    const std::string own = "-oControlMaster=no -W %h:%p j\n", shared = "-W %h:%p j\n";
    const std::pair<std::string, std::string> cases[] = {
        {"", own},
        {"Host j\nControlMaster auto\nControlPath ~/%C\n", own},
        {"Host j\nControlMaster auto\nControlPath ~/%C\nControlPersist 8h\n", shared},
        {"ControlMaster auto\nControlPath ~/%C\nControlPersist yes\n", shared},
    };
    for (const auto& [settings, options] : cases) {
        ASSERT_TRUE(platform::replaceFile(folder + "/config", settings));
        const std::string command = "exec " + proxy->substr(proxy->find('=') + 1);
        EXPECT_EQ(runTool("/bin/sh", {"-c", command}, {"PATH=" + folder + ":/usr/bin:/bin"}).output, options)
            << settings;
    }
}

TEST_F(SSHLaunchTest, tellsWhichKeysLackTheirPassphrase) {
    const SSHKeyEntry locked{.name = "a", .privateKey = "ENCRYPTED"}, alsoLocked{.privateKey = "ENCRYPTED"},
        opened{.privateKey = "ENCRYPTED", .passphrase = "secret"}, open{.privateKey = "plain"};
    vault.keys = {locked, alsoLocked, opened, open};
    const auto notice = [&](const SSHKeyEntry& ofTarget, const SSHKeyEntry& ofJumpHost) {
        HostEntry target{.hostname = "h", .keyId = ofTarget.id},
            jump{.hostname = "j", .keyId = ofJumpHost.id};
        const SSHLaunch launch = sshLaunch(through(target, jump), vault, agent);
        EXPECT_THAT(launch.keys, testing::Contains(ofTarget.id));
        EXPECT_THAT(launch.keys, testing::Contains(ofJumpHost.id));
        return launch.notice;
    };
    const std::string a = "Ключ «a» закрыт паролем. Введите этот пароль в разделе «Ключи».\r\n";
    const std::string other = "Ключ без названия закрыт паролем. Введите этот пароль в разделе «Ключи».\r\n";
    EXPECT_EQ(notice(open, opened), "");
    EXPECT_EQ(notice(locked, open), a);
    EXPECT_EQ(notice(opened, locked), a);
    EXPECT_EQ(notice(locked, locked), a);
    EXPECT_EQ(notice(locked, alsoLocked), other + a);
}

TEST_F(SSHLaunchTest, keepsNamesAndCommandsFromBecomingOptions) {
    EXPECT_EQ(args(host("", "-v")), keepAlive + "-- -v");
    EXPECT_EQ(args(host("-v", "h"), "ls"), keepAlive + forCommand + "-- -v@h ls");
    EXPECT_EQ(args(host("", "h"), "-v"), keepAlive + forCommand + "-- h -v");
    EXPECT_EQ(args(through(host("", "h"), host("-v", "j"))),
              keepAlive + "-o ProxyCommand='ssh' '-W' %h:%p '--' '-v@j' " + ownConnection + "h");

    // The real ssh takes the evil name for a name and runs nothing.
    const std::string trace = surroundings->applicationFolder / "trace";
    const SSHLaunch evil = sshLaunch(host("", "-oProxyCommand=touch " + trace), vault, agent, "127.0.0.1");
    const auto result = runTool(evil.executable, evil.args, evil.env);
    EXPECT_EQ(result.status, 255) << result.output;
    EXPECT_FALSE(std::filesystem::exists(trace)) << result.output;
}

TEST_F(SSHLaunchTest, passesOnWhatSshNeedsOfTheSession) {
    const std::string needed[] = {"PATH",          "HOME",           "XDG_RUNTIME_DIR", "XDG_CONFIG_HOME",
                                  "XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_CACHE_HOME",  "XAUTHORITY",
                                  "KRB5CCNAME"};
    const std::string withheld[] = {"SSH_ASKPASS", "SSH_ASKPASS_REQUIRE", "TIDEWELL_ASKPASS", "SHELL"};
    std::vector<std::unique_ptr<Variable>> variables;
    variables.push_back(std::make_unique<Variable>("SSH_AUTH_SOCK"));
    for (const std::string& name : needed) variables.push_back(std::make_unique<Variable>(name));
    for (const std::string& name : withheld) variables.push_back(std::make_unique<Variable>(name));

    const HostEntry bySettings = host("", "h"), withPassword = host("", "h", AuthMethod::password);
    const std::pair<HostEntry, bool> hosts[] = {{bySettings, true},
                                                {withPassword, false},
                                                {through(withPassword, bySettings), true},
                                                {through(bySettings, withPassword), true}};
    for (const auto& [target, getsAgent] : hosts) {
        const auto env = sshLaunch(target, vault, agent).env;
        EXPECT_EQ(std::ranges::count(env, "SSH_AUTH_SOCK=of the person"), getsAgent);
        for (const std::string& name : needed) EXPECT_THAT(env, testing::Contains(name + "=of the person"));
        for (const std::string& name : withheld)
            EXPECT_THAT(env, testing::Not(testing::Contains(testing::StartsWith(name + "="))));
    }
}
