#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace tidewell {

/// The file in which a person names servers for ssh.
struct SshConfigFile {
    std::filesystem::path path{};
    std::filesystem::path home{}; ///< what "~" stands for

    static SshConfigFile ofThePerson();

    /// The names behind "Host" in the file and in what it includes, each once and in their order. Patterns
    /// are no names.
    std::vector<std::string> names() const;

    /// A path as ssh's settings write it, with "~" for the home folder.
    std::filesystem::path expanded(std::string_view text) const;
};

} // namespace tidewell
