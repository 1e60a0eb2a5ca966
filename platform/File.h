#pragma once

#include <expected>
#include <filesystem>
#include <string>
#include <string_view>
#include <system_error>

namespace platform {

std::expected<std::string, std::error_code> readFile(const std::filesystem::path& path);

/// Puts a new file in the place of the old one, for its owner alone. Whoever reads it, also after a crash,
/// finds either the old content or the new one, whole. A link stays: the file is replaced where it leads.
std::expected<void, std::error_code> replaceFile(const std::filesystem::path& name, std::string_view content);

/// Gives a file that could not be read another name beside its own, so that a new one doesn't replace it.
/// Without a file there is nothing to do.
std::expected<void, std::error_code> setDamagedFileAside(const std::filesystem::path& name);

} // namespace platform
