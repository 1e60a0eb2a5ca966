#pragma once

#include <chrono>
#include <cstdint>
#include <expected>
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <system_error>
#include <utility>

namespace platform {

std::expected<std::string, std::error_code> readFile(const std::filesystem::path& path);

/// Where links lead from there, also when nothing is there yet. People keep a file in another folder that
/// way.
std::filesystem::path behindLinks(std::filesystem::path path);

/// The folder where the disk is mounted that this folder lies on. Without the disk it is an ordinary folder,
/// where one can read and write, too.
std::filesystem::path mountPointOf(std::filesystem::path folder);

/// Tells a folder from any other that is at its place later, such as the one below a disk. Zeros without a
/// folder.
using FolderId = std::pair<std::uint64_t, std::uint64_t>;
FolderId folderId(const std::filesystem::path& folder);

enum class OldFile {
    replaced,
    kept, ///< under another name beside the new one
};

/// Puts a new file in the place of the old one, for its owner alone. Whoever reads it, also after a crash,
/// finds either the old content or the new one, whole. A link stays: the file is replaced where it leads.
///
/// Returns where the old file is kept; nothing when there was none, or none was to be kept.
std::expected<std::filesystem::path, std::error_code>
replaceFile(const std::filesystem::path& name, std::string_view content, OldFile old = OldFile::replaced);

/// What programs left beside the file that were killed while they replaced it, the latest first. On a Windows
/// share it may be all there is: nothing lies at the file's place for a moment.
using Drafts = std::multimap<std::filesystem::file_time_type, std::filesystem::path, std::greater<>>;
Drafts draftsOf(const std::filesystem::path& name);

/// Removes those that were written this long ago or longer.
void removeDrafts(const std::filesystem::path& name, std::chrono::seconds age);

} // namespace platform
