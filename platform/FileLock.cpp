#include "platform/FileLock.h"

#include "platform/File.h"

#include <cerrno>
#include <chrono>
#include <sys/file.h>
#include <thread>

namespace platform {

std::expected<FileLock, std::error_code> FileLock::tryLock(const std::filesystem::path& path, int folder) {
    Descriptor file(openat(folder, path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600));
    if (!file || flock(file.get(), LOCK_EX | LOCK_NB) != 0)
        return std::unexpected(std::error_code(errno, std::generic_category()));
    return FileLock(std::move(file));
}

std::optional<FileLock> FileLock::toReplace(const std::filesystem::path& path) {
    // Of the folder, for a Windows share lets nobody replace a file that is open.
    const std::filesystem::path folder = behindLinks(path).parent_path();
    Descriptor opened(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (!opened) return std::nullopt;
    // A holder needs it for some milliseconds, or seconds on a busy disk. One that was stopped must not stop
    // the others.
    for (int tries = 0; tries < 1000; ++tries) {
        if (flock(opened.get(), LOCK_EX | LOCK_NB) == 0) return FileLock(std::move(opened));
        if (errno != EWOULDBLOCK) return std::nullopt;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return std::nullopt;
}

} // namespace platform
