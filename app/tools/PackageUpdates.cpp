#include "app/tools/PackageUpdates.h"

#include "platform/Text.h"

#include <charconv>

namespace tidewell::packages {

namespace {

constexpr std::string_view mark = "tidewell-updates=";

// Login shells agree only on single quotes around a text without quotes of that kind, backslashes and line
// breaks. So the scripts have none.

// apt names each package with its old version in brackets, and new ones without. dnf ends with 100 when there
// is something to do, and lists what becomes obsolete below the updates; long lines go on after blanks.
constexpr std::string_view countScript =
    R"sh(export LC_ALL=C; )sh"
    R"sh(if command -v apt-get >/dev/null; then )sh"
    R"sh(list=$(apt-get -s --with-new-pkgs upgrade 2>/dev/null) || exit 75; )sh"
    R"sh(count=$(echo "$list" | grep -c "^Inst [^ ]* [[]"); )sh"
    R"sh(elif command -v dnf >/dev/null; then )sh"
    R"sh(list=$(dnf -q check-update 2>/dev/null); )sh"
    R"sh(case $? in 0|100) ;; *) exit 75;; esac; )sh"
    R"sh(count=$(echo "$list" | sed "/^Obsoleting/q" | grep -c "^[^ ]*[.]"); )sh"
    R"sh(else count=0; fi; )sh"
    R"sh(echo "tidewell-updates=$count")sh";

constexpr std::string_view upgradeScript =
    R"sh(if command -v apt-get >/dev/null; )sh"
    R"sh(then upgrade="apt-get update && apt-get --with-new-pkgs upgrade"; )sh"
    R"sh(else upgrade="dnf upgrade"; fi; )sh"
    R"sh(if [ "$(id -u)" = 0 ]; then exec sh -c "$upgrade"; else exec sudo sh -c "$upgrade"; fi)sh";

std::string forAnyShell(std::string_view script) {
    return "sh -c '" + std::string(script) + "'";
}

} // namespace

std::string countCommand() {
    return forAnyShell(countScript);
}

std::optional<std::int64_t> countIn(std::string_view output) {
    for (std::string_view line : platform::pieces(output, '\n')) {
        if (!line.starts_with(mark)) continue;
        line = platform::trimmed(line.substr(mark.size()), " \r");
        std::int64_t count = 0;
        const auto [end, error] = std::from_chars(line.data(), line.data() + line.size(), count);
        if (error == std::errc() && end == line.data() + line.size() && count >= 0) return count;
    }
    return std::nullopt;
}

std::string upgradeCommand() {
    return forAnyShell(upgradeScript);
}

} // namespace tidewell::packages
