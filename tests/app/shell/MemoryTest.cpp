#include "tests/app/vault/TestMachine.h"

#include <QProcess>
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace tidewell;

/// The kernel gives what tells of a closed process to root, whoever runs it. So this runs it as somebody
/// else.
TEST(Memory, isClosedToOtherProgramsOnceTheWindowIsThere) {
    const FreshSurroundings surroundings;
    const std::filesystem::path folder = surroundings->settingsFile.parent_path();
    std::filesystem::permissions(folder, std::filesystem::perms::all);
    QProcess program;
    QProcessEnvironment environment;
    environment.insert("HOME", QString::fromStdString(folder));
    environment.insert("QT_QPA_PLATFORM", "offscreen");
    environment.insert("TIDEWELL_UI_TEST_DIR", QString::fromStdString(folder / "vault"));
    program.setProcessEnvironment(environment);
    constexpr uid_t nobody = 65534;
    if (getuid() == 0)
        program.setChildProcessModifier([] {
            if (setgid(nobody) != 0 || setuid(nobody) != 0) _exit(1);
        });
    program.start(QCoreApplication::applicationDirPath() + "/tidewell", QStringList());
    if (!program.waitForStarted()) GTEST_SKIP() << "nobody else may run the program here";

    const std::string memory = "/proc/" + std::to_string(program.processId()) + "/mem";
    const auto owner = [&] {
        struct stat file{};
        return stat(memory.c_str(), &file) == 0 ? std::optional(file.st_uid) : std::nullopt;
    };
    waitUntil([&] { return owner() == 0U; });
    program.terminate();
    if (!program.waitForFinished()) program.kill();
    program.waitForFinished();
}
