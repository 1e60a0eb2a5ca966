#pragma once

#include <expected>
#include <filesystem>
#include <string>
#include <string_view>
#include <system_error>

namespace platform {

std::expected<std::string, std::error_code> readFile(const std::filesystem::path& path);

enum class FileAccess {
    ownerOnly, ///< from the first byte on
    byUmask,   ///< as any program makes files
};

/// Puts a new file in the place of the old one. Whoever reads it, also after a crash, finds either the old
/// content or the new one, whole.
std::expected<void, std::error_code> replaceFile(const std::filesystem::path& path, std::string_view content,
                                                 FileAccess access = FileAccess::ownerOnly);

} // namespace platform
