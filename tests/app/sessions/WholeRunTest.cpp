/*
 * Types into the terminal page, with a real SSH server behind it, and judges the run by traces
 * outside the program: the files that typed commands leave and the logins in the server's log.
 * SetUp depends on its order: the known host and the vault entry take their data from the running
 * server, and the program starts last, when all it needs is there. The test waits for such a trace
 * before it types what builds on it.
 */
#include "app/vault/InterfaceTest.h"
#include "platform/testing/TestDisplay.h"
#include "tests/app/sessions/SshServer.h"
#include "tests/app/vault/TestMachine.h"

#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>
#include <pwd.h>
#include <sys/stat.h>

using namespace tidewell;
using platform::TestDisplay;

namespace {

namespace fs = std::filesystem;

/// Lets the person's own ssh know the server, as long as the test runs.
class KnownHost {
  public:
    // ssh takes the home folder from the password database and not from HOME, so the file is
    // looked up the same way.
    explicit KnownHost(const std::string& line)
        : file_(fs::path(getpwuid(getuid())->pw_dir) / ".ssh/known_hosts") {
        fs::create_directories(file_.parent_path());
        before_ = platform::readFile(file_).value_or("");
        std::ofstream(file_, std::ios::app) << line;
    }
    ~KnownHost() { (void)platform::replaceFile(file_, before_); }

  private:
    const fs::path file_;
    std::string before_;
};

/// The terminal page in a window, with a tab to a real server. What is typed leaves files there.
struct WholeRunTest : testing::Test {
    const char* user = std::getenv("TIDEWELL_TEST_USER");
    const char* password = std::getenv("TIDEWELL_TEST_PASSWORD");
    std::unique_ptr<TestDisplay> display;
    std::unique_ptr<SshServer> server;
    std::unique_ptr<KnownHost> knownHost;
    std::unique_ptr<platform::HelperProgram> tabs;
    fs::path files;

    void SetUp() override {
        // A skip returns from SetUp and keeps the test body from running, so the pointers that are
        // still null are not used.
        if (!user || !password) GTEST_SKIP() << "there is no user whose password the test knows";
        for (const auto& missing : {TestDisplay::missingPiece(), SshServer::missingPiece()})
            if (missing) GTEST_SKIP() << *missing;
        display = std::make_unique<TestDisplay>();
        server = std::make_unique<SshServer>("");
        knownHost = std::make_unique<KnownHost>(server->knownHostsLine());
        // The login user may be another account: 0711 lets it pass through this folder without
        // listing it, and 0777 lets it create files. chmod sets that mode whatever the umask is.
        chmod(display->home().c_str(), 0711);
        files = display->home() / "f";
        fs::create_directory(files);
        chmod(files.c_str(), 0777);
        makeVault(display->home() / "vault");

        auto environment = display->environment();
        environment.push_back("TIDEWELL_UI_TEST_DIR=" + (display->home() / "vault").string());
        environment.push_back("TIDEWELL_UI_TEST_PASSWORD=silver");
        tabs = std::make_unique<platform::HelperProgram>(platform::HelperProgram::Command{
            .path = fs::read_symlink("/proc/self/exe").parent_path() / "test-tabs",
            .arguments = {"web-01"},
            .environment = std::move(environment),
        });
    }

    void makeVault(const fs::path& folder) const {
        setenv("TIDEWELL_UI_TEST_DIR", folder.c_str(), 1);
        setenv("TIDEWELL_UI_TEST_PASSWORD", "silver", 1);
        const auto test = InterfaceTest::ifAsked();
        TestMachine machine;
        platform::Settings settings(test->surroundings().settingsFile);
        VaultStore store(test->surroundings(), settings, machine.helpers());
        ASSERT_TRUE(QCoro::waitFor(test->prepare(store)));
        store.saveHost({.label = "web-01",
                        .hostname = "127.0.0.1",
                        .port = server->port(),
                        .username = user,
                        .auth = AuthMethod::password,
                        .password = password},
                       VaultStore::Announcement::none);
        unsetenv("TIDEWELL_UI_TEST_DIR");
        unsetenv("TIDEWELL_UI_TEST_PASSWORD");
    }

    std::size_t logins() const {
        const std::string log = server->log();
        std::size_t count = 0;
        for (auto at = log.find("Accepted"); at != log.npos; at = log.find("Accepted", at + 1)) ++count;
        return count;
    }

    void run(const std::string& command) const {
        display->type(command);
        display->press("Return");
    }
    bool has(const char* name) const { return fs::exists(files / name); }
    std::string touch(const char* name) const { return "touch " + (files / name).string(); }
};

} // namespace

TEST_F(WholeRunTest, fromTheLoginOverAHeldCommandToALostConnectionAndBack) {
    waitUntil([&] { return logins() == 1; });
    run(touch("first"));
    waitUntil([&] { return has("first"); });

    // To the shell everything after # is a comment, so the word does no harm there, while the
    // program still sees it and holds the Return back.
    run(touch("held") + " # reboot");
    display->press("Escape");
    // After Escape the text still stands in the shell's line; without ctrl+u the next command
    // would be appended to it.
    display->press("ctrl+u");
    run(touch("second"));
    waitUntil([&] { return has("second"); });
    // The shell runs its lines in order, so had the held one got through, its file would be there
    // before "second".
    EXPECT_FALSE(has("held"));
    run(touch("confirmed") + " # reboot");
    display->press("Return");
    waitUntil([&] { return has("confirmed"); });

    // The shell's parent is the server's process for this connection, so killing it cuts the
    // connection off.
    run("kill -9 $PPID");
    waitUntil([&] {
        display->press("Return"); // too early for a second
        return logins() == 2;
    });
    run(touch("back"));
    waitUntil([&] { return has("back"); });
}
