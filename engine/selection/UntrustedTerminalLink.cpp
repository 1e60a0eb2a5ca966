/*
 * Judges the target of a link and makes the text by which the user sees it. The raw characters are
 * checked first, then the target is parsed, and its scheme decides which further checks apply. A
 * file target is resolved to its real path on disk, and both the checks and the returned address
 * use that path. The display text finds files through the same helper, so it names the path that
 * was judged, and spells out invisible characters last.
 */
#include "engine/selection/UntrustedTerminalLink.h"

#include "platform/Characters.h"
#include "platform/FileType.h"
#include "platform/HostName.h"
#include "platform/Regex.h"
#include "platform/Text.h"
#include "platform/Url.h"

#include <algorithm>
#include <filesystem>
#include <optional>
#include <utility>

namespace cobaltine {

namespace {

namespace fs = std::filesystem;
using platform::Url;
using Link = UntrustedTerminalLink;
using enum Link::DenialReason;

// Both ends belong to the range.
struct ScalarRange {
    char32_t first;
    char32_t last;
};
constexpr ScalarRange invisibleCharacters[] = {
    {0x0000, 0x001F},                   // controls, with tab and line break
    {0x007F, 0x009F}, {0x061C, 0x061C}, // Arabic letter mark
    {0x200B, 0x200F},                   // of no width, and marks of direction
    {0x2028, 0x202E},                   // separators of lines and paragraphs, embeddings and overrides
    {0x2060, 0x2060},                   // word joiner
    {0x2066, 0x2069},                   // isolates
    {0xFEFF, 0xFEFF},                   // byte order mark
};

// Compared with a lowercased extension that includes its dot, so entries have to be in lower case
// and begin with a dot.
constexpr std::string_view unsafeExtensions[] = {
    ".action",   ".app",  ".applescript",  ".class",  ".command",  ".desktop",
    ".inetloc",  ".jar",  ".mobileconfig", ".mpkg",   ".pkg",      ".scpt",
    ".terminal", ".tool", ".url",          ".webloc", ".workflow",
};

/// Programs, scripts and what starts them.
constexpr const char* programTypes[] = {
    "application/x-executable",
    "application/x-sharedlib",
    "application/x-desktop",
    "application/x-ms-dos-executable",
};
/// What opens in a program that installs it.
constexpr const char* packageTypes[] = {
    "application/x-msi",
    "application/x-rpm",
    "application/vnd.debian.binary-package",
    "application/vnd.snap",
    "application/vnd.flatpak",
    "application/vnd.flatpak.ref",
    "application/vnd.flatpak.repo",
};

bool isUnsafe(char32_t character) {
    return std::ranges::any_of(invisibleCharacters, [&](ScalarRange range) {
        return range.first <= character && character <= range.last;
    });
}

/// "example.com:8080" and "main.cpp:12:5" look like a scheme with something behind it.
bool isHostOrFileWithNumbers(const Url& url, std::string_view link) {
    // Only a scheme with a dot is suspected. "main.cpp:12:5" parses as the scheme "main.cpp" and
    // matches the expression below, while "tel:12345" has no dot and passes on as a real scheme.
    if (!url.scheme.contains('.')) return false;
    static const auto expression = platform::Regex::compile("^[^:]+:[0-9]+(?::[0-9]+)?$").value();
    return expression.matcher(platform::utf16FromUtf8(link)).find();
}

/// Other fields may add a file of the user's to the mail.
bool hasOnlyPlainMailFields(std::string_view address) {
    const std::size_t question = address.find('?');
    if (question == std::string_view::npos) return true;
    constexpr std::string_view plainFields[] = {"to", "cc", "bcc", "subject", "body"};
    return std::ranges::all_of(
        platform::pieces(address.substr(question + 1), '&'), [&](std::string_view field) {
            // A field without "=" counts with its whole text as the name. In "?Subject=x&attach=y"
            // the first name is found after lowercasing and the second is not, so the answer is
            // false. Names are not percent-decoded, so an encoded one is not found either.
            const std::string name = platform::lowercased(field.substr(0, field.find('=')));
            return std::ranges::find(plainFields, name) != std::end(plainFields);
        });
}

/// Without "." and "..", and without a slash at the end.
fs::path standardized(const fs::path& path) {
    const fs::path normal = path.lexically_normal();
    // A path such as "/a/b/" has no file name after normalizing, so its parent "/a/b" is taken.
    // The root has no relative part and stays "/".
    return normal.has_filename() || !normal.has_relative_path() ? normal : normal.parent_path();
}

/// Where a path leads; none when nothing is there, or a file whose name no address can spell.
std::optional<fs::path> existingFile(const std::string& path) {
    if (path.contains('\0')) return std::nullopt; // the system would read the path only up to there
    std::error_code error;
    // The ".." parts are removed from the text before symbolic links are followed: "/link/../x"
    // becomes "/x" wherever the link leads. canonical then follows the links and fails when
    // nothing is there.
    fs::path file = fs::canonical(standardized(path), error);
    if (error || !platform::isValidUtf8(file.native())) return std::nullopt;
    return file;
}

bool isUnsafeFile(const fs::path& file, fs::file_status status) {
    const std::string extension = platform::lowercased(file.extension().string());
    // Tested before the kind of file, since some of these names, such as ".app", belong to
    // directories.
    if (std::ranges::find(unsafeExtensions, extension) != std::end(unsafeExtensions)) return true;
    const platform::FileType type(file);
    const auto isOfType = [&](const char* name) { return type.is(name); };
    // JSON counts as JavaScript, and that as a program.
    if (std::ranges::any_of(programTypes, isOfType) && !type.is("application/json")) return true;
    if (std::ranges::any_of(packageTypes, isOfType)) return true;
    constexpr fs::perms execute = fs::perms::owner_exec | fs::perms::group_exec | fs::perms::others_exec;
    // On a directory the execute bits mean that it may be entered, so they count for files only.
    // Mode 0755 on a file shares bits with the mask, 0644 does not.
    return !fs::is_directory(status) && (status.permissions() & execute) != fs::perms::none;
}

Link::Decision classifyFileLink(const Url& url) {
    // A local path has no use for a query or fragment, and a path on another host cannot be looked
    // up here.
    if (url.hasQuery || url.hasFragment || !platform::isLocalHost(url.host)) return Link::Deny{malformedURL};
    const std::optional<fs::path> file = existingFile(url.path);
    if (!file) return Link::Deny{inaccessibleFile};
    std::error_code error;
    const fs::file_status status = fs::status(*file, error);
    // A failed status call yields a type that is neither of these, so the error needs no test of
    // its own. Devices, pipes and sockets are turned away here as well.
    if (!fs::is_directory(status) && !fs::is_regular_file(status)) return Link::Deny{inaccessibleFile};
    if (isUnsafeFile(*file, status)) return Link::Deny{unsafeFile};
    // The address is built anew from the resolved path, so links and ".." in the given one play no
    // further part.
    return Link::Allow{platform::fileUrl(*file)};
}

} // namespace

Link::Decision Link::decision() const {
    // The host's refusal comes before any look at the target, and gives its own reason even for a
    // malformed one.
    return isBlockedByHost ? Deny{blockedByHost} : classifyUntrustedLink(string);
}

Link::Decision classifyUntrustedLink(std::string_view link) {
    if (link.empty()) return Link::Deny{malformedURL};
    // Looks at the text as it was printed, before the parser could change it.
    if (containsUnsafeLinkCharacters(link)) return Link::Deny{unsafeCharacters};
    const Url url = Url::parse(link);
    if (!url.isValid || url.scheme.empty() || isHostOrFileWithNumbers(url, link))
        return Link::Deny{malformedURL};

    if (url.scheme == "http" || url.scheme == "https") {
        if (url.host.empty()) return Link::Deny{invalidWebURL};
        return Link::Allow{url.text};
    }
    if (url.scheme == "mailto") {
        if (url.path.empty()) return Link::Deny{malformedURL};
        // A mail with other fields is not refused but left to the user.
        if (hasOnlyPlainMailFields(url.text)) return Link::Allow{url.text};
        return Link::Confirm{url.text};
    }
    if (url.scheme == "file") return classifyFileLink(url);
    // For any other scheme nothing is known about the program that opens it, so the user decides.
    return Link::Confirm{url.text};
}

std::string Link::displayText() const {
    if (string.empty()) return "";
    const Url url = Url::parse(string);
    std::string text = string;
    if (url.scheme == "file") {
        // A file that cannot be resolved is still shown, by its path tidied as text alone.
        text = existingFile(url.path).value_or(standardized(url.path));
    } else if (url.scheme.empty() && !isBlockedByHost) {
        std::error_code error;
        // Without a scheme the text is read as a path from the working directory of this process:
        // "src/a.cpp" under "/home" shows as "/home/src/a.cpp".
        text = standardized(fs::absolute(string, error));
    }
    // Escaping comes last because a resolved path can bring in characters that the link did not
    // contain.
    return escapeUnsafeLinkCharacters(text);
}

std::string_view message(Link::DenialReason reason) {
    switch (reason) {
    case malformedURL: return "The target is not an absolute URL with a scheme.";
    case unsafeCharacters: return "The target contains invisible characters or line breaks.";
    case invalidWebURL: return "The web target does not have a valid host.";
    case inaccessibleFile: return "The local target does not exist or is not a regular file or directory.";
    case unsafeFile: return "This local target can run code.";
    case blockedByHost: return "The application does not open this target.";
    }
    // A new reason needs its own case above, as reaching this line is undefined behaviour.
    std::unreachable();
}

bool containsUnsafeLinkCharacters(std::string_view text) {
    // takeScalar removes what it reads from the front of the text, which is what ends the loop.
    while (!text.empty())
        if (isUnsafe(platform::takeScalar(text))) return true;
    return false;
}

std::string escapeUnsafeLinkCharacters(std::string_view text) {
    std::string escaped;
    escaped.reserve(text.size());
    while (!text.empty()) {
        const char32_t character = platform::takeScalar(text);
        if (isUnsafe(character))
            escaped += platform::formatted("\\u{%X}", static_cast<unsigned>(character));
        else
            platform::appendScalar(escaped, character);
    }
    return escaped;
}

} // namespace cobaltine
