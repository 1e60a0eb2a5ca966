#include "app/tools/UpdateChecker.h"

#include "app/tools/PackageUpdates.h"
#include "platform/File.h"
#include "tests/app/sessions/SshFixtures.h"
#include "tests/app/sessions/SshServer.h"
#include "tests/app/tools/OpenVault.h"

#include <cstdlib>
#include <gmock/gmock.h>
#include <sys/stat.h>

using namespace tidewell;
namespace fs = std::filesystem;

namespace {

constexpr char aptWithThree[] = R"(Reading package lists...
The following NEW packages will be installed:
  linux-image-6.1.0-40-amd64
Inst base-files [12.4+deb12u11] (12.4+deb12u12 Debian:12.12/oldstable [amd64])
Conf base-files (12.4+deb12u12 Debian:12.12/oldstable [amd64])
Inst linux-image-6.1.0-40-amd64 (6.1.153-1 Debian:12.12/oldstable [amd64])
Inst linux-image-amd64 [6.1.140-1] (6.1.153-1 Debian:12.12/oldstable [amd64]) []
Inst tzdata [2025a-0] (2025b-0 Debian:12.12/oldstable [all])
Conf tzdata (2025b-0 Debian:12.12/oldstable [all])
)";

constexpr char dnfWithTwo[] = R"(
Security: kernel-core-6.12.1-1.fc41.x86_64 is an installed security update
bash.x86_64                         5.2.37-1.fc41                         updates
python3-a-name-that-leaves-no-room-for-more.noarch
                                    1:2.0-3.fc41                          updates
Obsoleting Packages
new-tool.x86_64                     2.0-1.fc41                            updates
    old-tool.x86_64                 1.0-1.fc41                            @System
)";

/// A server's programs, of which the package manager prints a text and ends with a status.
struct StandInServer {
    void install(const std::string& program, const std::string& output, int status) const {
        install(program, "/bin/cat <<'END'\n" + output + "END\nexit " + std::to_string(status) + "\n");
    }
    void install(const std::string& program, const std::string& script) const {
        const fs::path path = folder->applicationFolder / program;
        ASSERT_TRUE(platform::replaceFile(path, "#!/bin/sh\n" + script));
        chmod(path.c_str(), 0700);
    }
    std::string run(const char* shell, const std::string& command) const {
        for (const char* tool : {"sh", "grep", "sed"}) {
            std::error_code ignored;
            fs::create_symlink(fs::path("/bin") / tool, folder->applicationFolder / tool, ignored);
        }
        return runTool(shell, {"-c", command}, {"PATH=" + folder->applicationFolder.string()}).output;
    }
    FreshSurroundings folder;
};

} // namespace

TEST(PackageUpdates, areCountedByAnyPackageManagerUnderAnyShell) {
    struct Case {
        const char* program;
        std::string output;
        int status;
        std::optional<int> count;
    };
    const Case cases[] = {
        {"apt-get", aptWithThree, 0, 3},
        {"apt-get", "Reading package lists...\n", 0, 0},
        {"apt-get", "E: Unmet dependencies.\n", 100, std::nullopt},
        {"dnf", dnfWithTwo, 100, 2},
        {"dnf", "", 0, 0},
        {"dnf", "Error: Failed to download metadata\n", 1, std::nullopt},
        {"pacman", "", 0, 0}, // which no later login will change
    };
    for (const char* shell : {"/bin/sh", "/bin/bash", "/bin/zsh", "/usr/bin/fish"}) {
        if (!fs::exists(shell)) continue;
        for (const Case& example : cases) {
            const StandInServer server;
            server.install(example.program, example.output, example.status);
            const std::string output = server.run(shell, packages::countCommand());
            EXPECT_EQ(packages::countIn(output), example.count) << shell << "\n" << output;
        }
    }
}

/// On many servers no timer fetches dnf's lists.
TEST(PackageUpdates, areCountedWhereNobodyHasFetchedTheLists) {
    const StandInServer server;
    server.install("dnf", "for option; do test $option = -C && exit; done; echo fetched.noarch 1 updates\n");
    for (const char* user : {"0", "1000"}) {
        server.install("id", "echo " + std::string(user));
        EXPECT_EQ(packages::countIn(server.run("/bin/sh", packages::countCommand())), 1) << user;
    }
}

TEST(PackageUpdates, tellWhenTheyCouldNotBeCountedForOnce) {
    for (const char* program : {"apt-get", "dnf"}) {
        const StandInServer server;
        server.install(program, "it is locked\n", 1);
        EXPECT_EQ(server.run("/bin/sh", packages::countCommand() + "; echo $?"),
                  std::to_string(packages::failedCount) + "\n")
            << program;
    }
}

TEST(PackageUpdates, areReadAmongTheWordsOfALoginShell) {
    EXPECT_EQ(packages::countIn("Welcome!\r\n7 updates\r\ntidewell-updates=12\r\nbye"), 12);
    for (const char* nothing : {"", "12", "tidewell-updates=", "tidewell-updates=-1", "tidewell-updates=3x",
                                "tidewell-updates=99999999999999999999"})
        EXPECT_EQ(packages::countIn(nothing), std::nullopt) << nothing;
}

TEST(PackageUpdates, areInstalledWithTheRightsItTakes) {
    const StandInServer server;
    server.install("apt-get", "apt works\n", 0);
    server.install("id", "1000\n", 0);
    server.install("sudo", "sudo asks\n", 0);
    EXPECT_EQ(server.run("/bin/sh", packages::upgradeCommand()), "sudo asks\n");
    server.install("id", "0\n", 0);
    EXPECT_EQ(server.run("/bin/sh", packages::upgradeCommand()), "apt works\napt works\n");
    server.install("apt-get", "no network\n", 100);
    EXPECT_EQ(server.run("/bin/sh", packages::upgradeCommand()), "no network\n");
}

TEST(UpdateChecker, letsNoSshAskForAnythingOrRunMore) {
    const FreshSurroundings surroundings;
    const AgentManager agent(*surroundings);
    const HostEntry jump{.hostname = "j", .auth = AuthMethod::agent};
    setenv("DISPLAY", ":77", 1);
    const auto command =
        UpdateChecker::counting({.hostname = "h", .jumpHostId = jump.id}, {.hosts = {jump}}, agent);
    unsetenv("DISPLAY");
    for (const char* option : {"BatchMode=yes", "PermitLocalCommand=no", "ForwardAgent=no"})
        EXPECT_THAT(command.arguments, testing::Contains(option));
    EXPECT_THAT(
        command.arguments,
        testing::Contains(testing::AllOf(
            testing::StartsWith("ProxyCommand='ssh' '-o' 'BatchMode=yes' '-o' 'ConnectTimeout=10' "
                                "'-o' 'PermitLocalCommand=no' "
                                "'-o' 'PubkeyAcceptedAlgorithms=rsa-sha2-512*,rsa-*,ssh-*,ecdsa-*' $("),
            testing::EndsWith(") '-W' %h:%p 'j'"))));
    EXPECT_THAT(command.environment, testing::Not(testing::Contains("DISPLAY=:77")));
}

TEST(UpdateChecker, knowsWhoRefusesFromWhatHasFailedForOnce) {
    struct Case {
        platform::HelperProgram::Result result;
        bool isRefusal;
    };
    const Case cases[] = {
        {{255, "me@web: Permission denied (publickey)."}, true},
        {{255, "exec request failed on channel 0"}, true},
        {{1, "This account is currently not available."}, true},
        {{0, "1) Backup  2) Quit"}, true},
        {{255, "ssh: connect to host web port 22: Connection refused"}, false},
        {{packages::failedCount, ".bashrc: line 3: /var/log/me: Permission denied"}, false},
        {{-1, ""}, false}, // it was too slow
    };
    for (const Case& example : cases)
        EXPECT_EQ(UpdateChecker::isRefusal(example.result), example.isRefusal) << example.result.output;
}

TEST(UpdateChecker, showsNothingOfServersThatItMayNotAsk) {
    const SSHKeyEntry onToken{.publicKey = "sk-ssh-ed25519@openssh.com AAAA"};
    const HostEntry open{.label = "asked"}, closed{.auth = AuthMethod::password},
        touched{.keyId = onToken.id}, behind{.jumpHostId = closed.id},
        behindTouched{.jumpHostId = touched.id};
    OpenVault machine(VaultData{.hosts = {open, closed, touched, behind, behindTouched}, .keys = {onToken}});
    std::string numbers;
    for (const HostEntry& host : machine.store.data().hosts)
        numbers += (numbers.empty() ? "{\"" : ",\"") + host.id.text() + "\":7";
    ASSERT_TRUE(
        platform::replaceFile(machine.surroundings->applicationFolder / "updates.json", numbers + "}"));

    const AgentManager agent(*machine.surroundings);
    UpdateChecker checker(*machine.surroundings, machine.store, agent, machine.mainQueue);
    for (const HostEntry& host : {closed, touched, behind, behindTouched}) {
        EXPECT_EQ(checker.updates(host.id), 7);
        checker.check(host);
        EXPECT_EQ(checker.updates(host.id), std::nullopt);
    }
    machine.store.lock();
    EXPECT_EQ(checker.updates(open.id), 7);
    checker.check(open);
    EXPECT_EQ(checker.updates(open.id), std::nullopt) << "its keys are locked away";
}

TEST(UpdateChecker, countsAfterALoginOnceADay) {
    HostEntry host{.auth = AuthMethod::password}; // which may not be asked, so its number goes at once
    host.updatedAt += std::chrono::hours(48);     // by a clock that runs ahead
    OpenVault machine(VaultData{.hosts = {host}});
    const AgentManager agent(*machine.surroundings);
    const auto countsAgain = [&](std::chrono::hours age, const HostEntry& now, bool isUpgraded = false) {
        const auto text = [](Timestamp time) { return std::to_string(time.time_since_epoch().count()); };
        EXPECT_TRUE(platform::replaceFile(machine.surroundings->applicationFolder / "updates.json",
                                          "{\"" + host.id.text() + "\": [7, " + text(timestampNow() - age) +
                                              ", " + text(host.updatedAt) + "]}"));
        UpdateChecker checker(*machine.surroundings, machine.store, agent, machine.mainQueue);
        if (isUpgraded) checker.expectUpgrade(now.id);
        EXPECT_EQ(checker.updates(host.id), 7) << "nobody has counted yet";
        checker.checkAfterLogin(now);
        return checker.updates(host.id) != 7;
    };
    EXPECT_FALSE(countsAgain(std::chrono::hours(19), host));
    EXPECT_TRUE(countsAgain(std::chrono::hours(23), host)) << "the next morning";
    EXPECT_TRUE(countsAgain(std::chrono::hours(-25), host)) << "the clock was wrong then";
    HostEntry edited = host;
    edited.updatedAt += std::chrono::milliseconds(1);
    EXPECT_TRUE(countsAgain(std::chrono::hours(1), edited));
    EXPECT_TRUE(countsAgain(std::chrono::hours(1), host, true));
}

TEST(UpdateChecker, countsOnARealServer) {
    if (const auto missing = SshServer::missingPiece()) GTEST_SKIP() << *missing;
    const auto pair = KeyTools::generateEd25519Key("");
    const SSHKeyEntry key{.privateKey = pair->privateKey, .publicKey = pair->publicKey};
    const SshServer server(key.publicKey);
    const HostEntry jump{.hostname = "127.0.0.1", .port = server.port(), .keyId = key.id};
    HostEntry target = jump;
    target.id = platform::Uuid::random();
    target.jumpHostId = jump.id;
    const VaultData vault{.hosts = {jump, target}, .keys = {key}};

    const FreshSurroundings surroundings;
    AgentManager agent(*surroundings);
    agent.sync(vault.keys);
    agent.queue().sync([] {});
    auto command = UpdateChecker::counting(target, vault, agent);
    command.path = server.clientFolder() + "/ssh";
    for (std::string& entry : command.environment)
        if (entry.starts_with("PATH=")) entry.insert(5, server.clientFolder() + ":");
    const auto result = platform::HelperProgram::run(command, std::chrono::minutes(2));
    EXPECT_EQ(packages::countIn(result.output), 1) << result.output;
}
