#include "platform/File.h"
#include "platform/FileLock.h"
#include "platform/Settings.h"
#include "platform/Uuid.h"

#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <fstream>
#include <gtest/gtest.h>
#include <linux/magic.h>
#include <optional>
#include <string>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace platform;
namespace fs = std::filesystem;

namespace {

/// Whether files lie on a Windows share, and somebody has them open.
bool isOnBusyShare = false;

} // namespace

extern "C" int fstatfs(int file, struct statfs* disk) noexcept {
    const auto result = static_cast<int>(syscall(SYS_fstatfs, file, disk));
    if (isOnBusyShare) disk->f_type = SMB2_SUPER_MAGIC;
    return result;
}

extern "C" int rename(const char* from, const char* to) noexcept {
    if (renameat2(AT_FDCWD, from, AT_FDCWD, to, isOnBusyShare ? RENAME_NOREPLACE : 0) == 0) return 0;
    if (!isOnBusyShare || errno != EEXIST) return -1;
    unlink(to); // as Linux does
    errno = EACCES;
    return -1;
}

namespace {

class FileTest : public testing::Test {
  protected:
    FileTest() {
        std::string name = "/tmp/file-test-XXXXXX";
        folder = mkdtemp(name.data());
    }
    ~FileTest() override { fs::remove_all(folder); }

    fs::path folder;
};

mode_t modeOf(const fs::path& path) {
    struct stat status{};
    stat(path.c_str(), &status);
    return status.st_mode & 07777;
}

/// What another process finds when it tries the lock.
std::error_code lockElsewhere(const fs::path& path) {
    const pid_t child = fork();
    if (child == 0) {
        const auto lock = FileLock::tryLock(path);
        _exit(lock ? 0 : lock.error().value());
    }
    int status = 0;
    waitpid(child, &status, 0);
    return {WEXITSTATUS(status), std::generic_category()};
}

using Locking = FileTest;
using SettingsFile = FileTest;

} // namespace

TEST_F(FileTest, isReplacedWholeAndStaysPrivate) {
    const fs::path file = folder / "file";
    ASSERT_TRUE(replaceFile(file, "old"));
    const fs::path earlier = folder / "earlier";
    fs::create_hard_link(file, earlier);
    chmod(file.c_str(), 0644);

    const std::string content(100'000, '\0');
    ASSERT_TRUE(replaceFile(file, content));
    EXPECT_EQ(readFile(file), content);
    EXPECT_EQ(readFile(earlier), "old") << "the old file was written over";
    EXPECT_EQ(modeOf(file), 0600u);
}

TEST_F(FileTest, aFailureLeavesNothingBehind) {
    fs::create_directory(folder / "taken");
    const auto replaced = replaceFile(folder / "taken", "content");
    ASSERT_FALSE(replaced);
    EXPECT_EQ(replaced.error(), std::errc::is_a_directory);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
    EXPECT_EQ(readFile(folder / "missing").error(), std::errc::no_such_file_or_directory);
}

TEST_F(FileTest, aLinkStaysAndTheFileChangesWhereItLeads) {
    const fs::path link = folder / "settings" / "file";
    const fs::path backup = folder / "backup";
    fs::create_directories(link.parent_path());
    fs::create_directories(backup);
    fs::create_symlink("../second", link);
    fs::create_symlink(backup / "file", folder / "second");
    for (const char* content : {"the first one", "the next"}) {
        ASSERT_TRUE(replaceFile(link, content));
        EXPECT_EQ(readFile(backup / "file"), content);
    }
    EXPECT_EQ(std::distance(fs::directory_iterator(backup), {}), 1) << "no draft stays";
    EXPECT_TRUE(fs::is_symlink(link));

    fs::create_symlink("circle", folder / "circle");
    EXPECT_TRUE(replaceFile(folder / "circle", "content"));
}

TEST_F(FileTest, keepsTheOldFileWhereThatIsWanted) {
    const fs::path file = folder / "file";
    EXPECT_EQ(replaceFile(file, "first", OldFile::kept), fs::path()) << "there was none";
    const auto kept = replaceFile(file, "second", OldFile::kept);
    ASSERT_TRUE(kept);
    EXPECT_EQ(readFile(*kept), "first");
    EXPECT_EQ(readFile(file), "second");
    EXPECT_EQ(kept->parent_path(), folder);

    fs::remove(file);
    fs::create_directories(file / "something");
    const auto keptFolder = replaceFile(file, "third", OldFile::kept);
    ASSERT_TRUE(keptFolder);
    EXPECT_TRUE(fs::exists(*keptFolder / "something"));
}

TEST_F(FileTest, isReplacedOnAWindowsShareWhileSomebodyReadsIt) {
    const fs::path file = folder / "file";
    isOnBusyShare = true;
    for (const char* content : {"first", "second", "third"}) {
        EXPECT_TRUE(replaceFile(file, content));
        EXPECT_EQ(readFile(file), content);
    }
    isOnBusyShare = false;
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
}

TEST_F(FileTest, clearsAwayOldDraftsOnly) {
    const std::string id = Uuid::random().text();
    const fs::path old = folder / ("file." + id);
    const fs::path stay[] = {folder / "file", folder / ("file." + Uuid::random().text()),
                             folder / ("file." + id + "x"), folder / ("other." + id)};
    const auto yesterday = fs::file_time_type::clock::now() - std::chrono::hours(25);
    std::ofstream(old) << "draft";
    fs::last_write_time(old, yesterday);
    for (const fs::path& path : stay) {
        std::ofstream(path) << "content";
        if (&path != &stay[1]) fs::last_write_time(path, yesterday);
    }
    fs::create_symlink("file", folder / "link");
    removeDrafts(folder / "link", std::chrono::hours(24));
    EXPECT_FALSE(fs::exists(old));
    for (const fs::path& path : stay) EXPECT_TRUE(fs::exists(path)) << path;
}

TEST_F(Locking, letsProgramsReplaceAFileInTurn) {
    constexpr int programs = 4, times = 50;
    const fs::path file = folder / "number";
    ASSERT_TRUE(replaceFile(file, "0"));
    for (int program = 0; program < programs; ++program) {
        if (fork() != 0) continue;
        for (int i = 0; i < times; ++i) {
            std::optional<FileLock> turn;
            while (!turn) turn = FileLock::toReplace(file); // on a busy machine it may take several
            if (!replaceFile(file, std::to_string(std::stoi(*readFile(file)) + 1))) break;
        }
        _exit(0);
    }
    while (wait(nullptr) > 0) {
    }
    EXPECT_EQ(readFile(file), std::to_string(programs * times));
    EXPECT_FALSE(FileLock::toReplace(folder / "missing" / "file"));
}

TEST_F(Locking, keepsOtherProgramsOutUntilItsHolderEnds) {
    const fs::path path = folder / "lock";
    {
        const auto lock = FileLock::tryLock(path);
        ASSERT_TRUE(lock);
        EXPECT_EQ(lockElsewhere(path), std::errc::operation_would_block);
    }
    EXPECT_FALSE(lockElsewhere(path));

    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t holder = fork();
    if (holder == 0) {
        const auto lock = FileLock::tryLock(path);
        write(ready[1], lock ? "y" : "n", 1);
        for (;;) pause();
    }
    char answer = 0;
    ASSERT_EQ(read(ready[0], &answer, 1), 1);
    EXPECT_EQ(answer, 'y');
    EXPECT_EQ(FileLock::tryLock(path).error(), std::errc::operation_would_block);
    kill(holder, SIGKILL);
    waitpid(holder, nullptr, 0);
    EXPECT_TRUE(FileLock::tryLock(path));
    close(ready[0]);
    close(ready[1]);
}

TEST_F(SettingsFile, keepsTheTypesOfItsValues) {
    const fs::path file = folder / "new" / "settings.json";
    {
        Settings settings(file);
        settings.set("flag", false);
        settings.set("whole", 9007199254740993);
        settings.set("number", 13.0);
        settings.set("text", "true");
    }
    const Settings settings(file);
    EXPECT_EQ(modeOf(file), 0600u);
    EXPECT_EQ(settings.value<bool>("flag"), false);
    EXPECT_EQ(settings.value<std::int64_t>("flag"), std::nullopt);
    EXPECT_EQ(settings.value<std::int64_t>("whole"), 9007199254740993);
    EXPECT_EQ(settings.value<bool>("whole"), std::nullopt);
    EXPECT_EQ(settings.value<double>("number"), 13.0);
    EXPECT_EQ(settings.value<std::string>("text"), "true");
    EXPECT_EQ(settings.value<bool>("text"), std::nullopt);
    EXPECT_EQ((settings[Setting<std::int64_t>{"missing", 30}]), 30);
}

/// A slip in an editor must not cost all that was chosen before.
TEST_F(SettingsFile, keepsAFileThatItCannotRead) {
    const fs::path file = folder / "settings.json";
    const std::string content = R"({"appearance": "dark",, "autoLockMinutes": 5})";
    std::ofstream(file) << content;
    Settings settings(file);
    EXPECT_EQ(readFile(file), content);
    settings.set("text", "new");
    settings.set("text", "newer");

    std::vector<std::string> others;
    for (const auto& entry : fs::directory_iterator(folder))
        if (entry.path() != file) others.push_back(readFile(entry.path()).value_or(""));
    EXPECT_EQ(others, std::vector{content});
    EXPECT_EQ(Settings(file).value<std::string>("text"), "newer");
}

TEST_F(SettingsFile, tellsWhoeverStillListens) {
    Settings settings(folder / "settings.json");
    std::string told;
    Subscription second;
    Subscription first = settings.changed.subscribe([&](std::string_view key) {
        told += "1" + std::string(key);
        second.reset();
    });
    second = settings.changed.subscribe([&](std::string_view key) { told += "2" + std::string(key); });

    settings.set("a", 1);
    settings.set("a", 1.0);
    first.reset();
    settings.set("a", 2);
    EXPECT_EQ(told, "1a");
}
