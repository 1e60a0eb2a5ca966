/*
 * Tells paths in a text from links with a scheme, and resolves such paths against the directory
 * that a shell reported. localFileUrl expands a leading tilde, joins the result to the directory
 * and tries it with and without trailing line numbers. A remote directory yields no file.
 */
#include "engine/selection/LocalLinks.h"

#include "platform/HostName.h"
#include "platform/Url.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <pwd.h>
#include <unistd.h>

namespace cobaltine {

namespace {

namespace fs = std::filesystem;
using platform::Url;

constexpr std::string_view schemesWithNumbers[] = {"tel",    "sms", "facetime", "facetime-audio",
                                                   "callto", "fax"};

/// What stands before the number of a line, and perhaps of a column.
std::string_view withoutLineNumber(std::string_view text) {
    // Two rounds take "main.cpp:12:5" to "main.cpp:12" and then to "main.cpp". Text that is all
    // digits, or has no digits after its last colon, stays as it is.
    for (int number = 0; number < 2; ++number) {
        const std::size_t colon = text.find_last_not_of("0123456789");
        if (colon == std::string_view::npos || colon + 1 == text.size() || text[colon] != ':') break;
        text = text.substr(0, colon);
    }
    return text;
}

/// Of the person with this name, or of the one who runs the program.
std::string homeDirectory(const std::string& name) {
    const char* own = std::getenv("HOME");
    if (name.empty() && own && *own) return own;
    std::array<char, 16384> texts{};
    passwd entry{};
    passwd* found = nullptr;
    // When the lookup fails, found stays null and the result is empty.
    name.empty() ? getpwuid_r(getuid(), &entry, texts.data(), texts.size(), &found)
                 : getpwnam_r(name.c_str(), &entry, texts.data(), texts.size(), &found);
    return found ? found->pw_dir : "";
}

fs::path withHome(std::string_view path) {
    if (!path.starts_with('~')) return path;
    // For "~/notes" the name is empty and "/notes" is kept; a lone "~" has no slash, so its size
    // is the end. An unknown home leaves the path unchanged.
    const std::size_t end = std::min(path.find('/'), path.size());
    const std::string home = homeDirectory(std::string(path.substr(1, end - 1)));
    return home.empty() ? fs::path(path) : fs::path(home + std::string(path.substr(end)));
}

} // namespace

ShellDirectory shellDirectoryPath(const std::optional<std::string>& reported) {
    if (!reported || reported->empty()) return {};
    if (reported->starts_with('/')) return {.path = *reported};
    const Url url = Url::parse(*reported);
    if (!url.isValid || url.scheme.empty() || url.path.empty()) return {};
    if (!platform::isLocalHost(url.host)) return {.isRemote = true};
    return {.path = url.path};
}

bool isNonFileLink(std::string_view link) {
    const Url url = Url::parse(link);
    if (!url.isValid || url.scheme.empty()) return false;
    // Checked first, because "tel:12" would otherwise pass for a file with a line number.
    if (std::ranges::find(schemesWithNumbers, url.scheme) != std::end(schemesWithNumbers)) return true;
    const std::string_view name = withoutLineNumber(link);
    return name.size() == link.size() || name.find_first_of(":/") != std::string_view::npos;
}

std::optional<std::string> localFileUrl(std::string_view path, const ShellDirectory& directory) {
    if (directory.isRemote) return std::nullopt;
    const fs::path whole = fs::path(directory.path) / withHome(path);
    // The whole text goes first, so a file really named "notes:12" wins over "notes".
    for (const fs::path& file : {whole, fs::path(withoutLineNumber(whole.native()))}) {
        std::error_code error;
        if (fs::exists(file, error)) return platform::fileUrl(fs::absolute(file, error));
    }
    return std::nullopt;
}

} // namespace cobaltine
