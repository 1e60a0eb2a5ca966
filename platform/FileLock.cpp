#include "platform/FileLock.h"

#include <cerrno>
#include <sys/file.h>

namespace platform {

std::expected<FileLock, std::error_code> FileLock::tryLock(const std::filesystem::path& path, int folder) {
    Descriptor file(openat(folder, path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600));
    if (!file || flock(file.get(), LOCK_EX | LOCK_NB) != 0)
        return std::unexpected(std::error_code(errno, std::generic_category()));
    return FileLock(std::move(file));
}

} // namespace platform
