/*
 * Builds the environment entries for a child process: the terminal type, colour support, a UTF-8
 * locale and a few of the caller's own variables, where they are set.
 */
#include "engine/terminal/ChildEnvironment.h"

#include <cstdlib>
#include <locale.h>

namespace cobaltine {

namespace {

constexpr const char* copiedVariables[] = {"LOGNAME", "USER", "DISPLAY", "LC_TYPE", "HOME"};

// Loading the locale is the test: newlocale returns null if it is not available, and otherwise the
// handle must be freed.
bool machineHasLocale(const char* name) {
    const locale_t locale = newlocale(LC_ALL_MASK, name, nullptr);
    if (!locale) return false;
    freelocale(locale);
    return true;
}

} // namespace

std::vector<std::string> getEnvironmentVariables(std::optional<std::string_view> termName, bool trueColor) {
    std::vector<std::string> entries{"TERM=" + std::string(termName.value_or("xterm-256color"))};
    if (trueColor) entries.emplace_back("COLORTERM=truecolor");
    entries.emplace_back(machineHasLocale("en_US.UTF-8") ? "LANG=en_US.UTF-8" : "LANG=C.UTF-8");
    for (const char* name : copiedVariables)
        if (const char* value = std::getenv(name)) entries.push_back(std::string(name) + "=" + value);
    return entries;
}

} // namespace cobaltine
