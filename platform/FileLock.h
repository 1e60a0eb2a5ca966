#pragma once

#include "platform/Descriptor.h"

#include <expected>
#include <fcntl.h>
#include <filesystem>
#include <optional>
#include <system_error>

namespace platform {

/// Held by one program at a time. The system frees it when the holder ends, however it ends.
class FileLock {
  public:
    /// Makes the file when it is missing; it stays there, for removing it would let two in. A relative path
    /// starts at the open folder. While another holds the lock the error is `operation_would_block`.
    static std::expected<FileLock, std::error_code> tryLock(const std::filesystem::path& path,
                                                            int folder = AT_FDCWD);

    /// Waits for the turn to replace the file that lies there, five seconds at most. None after that, without
    /// its folder, and on a disk without locks.
    static std::optional<FileLock> toReplace(const std::filesystem::path& path);

  private:
    explicit FileLock(Descriptor file) : file_(std::move(file)) {}

    Descriptor file_;
};

} // namespace platform
