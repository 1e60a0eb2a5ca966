#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace platform {

/// The parts of an address.
struct Url {
    bool isValid = false; ///< whether the text is an address at all; if not, some parts may still be known
    std::string scheme;   ///< in lower case; empty for a relative address
    std::string host;
    std::string path;      ///< without any escapes, so it may hold every character
    bool hasQuery = false; ///< even an empty one
    bool hasFragment = false;
    std::string text; ///< the whole address, with everything escaped that needs it

    static Url parse(std::string_view text);
};

/// The address of a file.
std::string fileUrl(const std::filesystem::path& file);

} // namespace platform
