#include "app/vault/Surroundings.h"
#include "platform/File.h"
#include "tests/app/vault/TestServer.h"

#include <gmock/gmock.h>

using namespace tidewell;

namespace {

struct SyncTest : testing::Test {
    /// What the program prints, and its exit code.
    std::string outcome(const std::string& server) const {
        QProcess program;
        program.setProcessEnvironment([&] {
            QProcessEnvironment environment;
            environment.insert("HOME", QString::fromStdString(home.string()));
            environment.insert("TIDEWELL_ALLOW_HTTP", "1");
            return environment;
        }());
        program.start(QCoreApplication::applicationDirPath() + "/tidewell",
                      {"--synctest", QString::fromStdString(server)});
        EXPECT_TRUE(program.waitForFinished(300'000));
        return program.readAllStandardOutput().toStdString() + std::to_string(program.exitCode());
    }

    const FreshSurroundings surroundings;
    const std::filesystem::path home = surroundings->applicationFolder;
};

} // namespace

TEST_F(SyncTest, passesAndLeavesThePersonsSettingsAlone) {
    const std::string own = R"({"serverURL": "https://example.org/"})";
    const auto settings = home / ".config/Tidewell/settings.json";
    std::filesystem::create_directories(settings.parent_path());
    ASSERT_TRUE(platform::replaceFile(settings, own));

    const TestServer server;
    EXPECT_EQ(outcome(server.url), "ok   A created vault\n"
                                   "ok   A synced\n"
                                   "ok   B wrong password rejected\n"
                                   "ok   B sees A's host with password\n"
                                   "ok   both edits merged on A\n"
                                   "ok   both edits merged on B\n"
                                   "ok   delete propagated\n"
                                   "ok   locked clears data\n"
                                   "ok   unlock wrong password fails\n"
                                   "ok   unlock restores data\n"
                                   "\nsync: all passed\n0");
    EXPECT_EQ(platform::readFile(settings), own);
}

TEST_F(SyncTest, failsOnceWithoutAServer) {
    EXPECT_EQ(outcome("http://127.0.0.1:1/"),
              "FAIL error: Нет связи с сервером: Connection refused\n\nsync: 1 FAILED\n1");
}
