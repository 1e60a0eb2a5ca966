#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace cobaltine {

/// Where a shell says that it stands.
struct ShellDirectory {
    std::string path = {}; ///< on this machine; empty when it isn't known
    bool isRemote = false; ///< on another one, so that its paths mean nothing here

    bool operator==(const ShellDirectory&) const = default;
};

/// From a path or the address of a file, as shells report it.
ShellDirectory shellDirectoryPath(const std::optional<std::string>& reported);

/// Whether a link has a scheme, and so isn't a path. "main.cpp:12" has none.
bool isNonFileLink(std::string_view link);

/// The address of the file that a path in a text means, if there is one. The numbers of a line and a column
/// may stand behind it. Asks the file system, which may take its time.
std::optional<std::string> localFileUrl(std::string_view path, const ShellDirectory& directory);

} // namespace cobaltine
