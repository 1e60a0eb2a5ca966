#include "platform/FileLock.h"

#include <cerrno>
#include <chrono>
#include <sys/file.h>
#include <sys/stat.h>
#include <thread>

namespace platform {

std::expected<FileLock, std::error_code> FileLock::tryLock(const std::filesystem::path& path, int folder) {
    Descriptor file(openat(folder, path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600));
    if (!file || flock(file.get(), LOCK_EX | LOCK_NB) != 0)
        return std::unexpected(std::error_code(errno, std::generic_category()));
    return FileLock(std::move(file));
}

std::optional<FileLock> FileLock::toReplace(const std::filesystem::path& path) {
    // A holder needs it for some milliseconds. One that was stopped must not stop the others.
    for (int tries = 0; tries < 400; ++tries) {
        Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
        if (!file) return std::nullopt;
        if (flock(file.get(), LOCK_EX | LOCK_NB) != 0) {
            if (errno != EWOULDBLOCK) return std::nullopt;
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            continue;
        }
        struct stat held{}, there{};
        if (fstat(file.get(), &held) != 0 || stat(path.c_str(), &there) != 0) return std::nullopt;
        if (held.st_dev == there.st_dev && held.st_ino == there.st_ino) return FileLock(std::move(file));
        // Whoever had it before has replaced it.
    }
    return std::nullopt;
}

} // namespace platform
