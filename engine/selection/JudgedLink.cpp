/*
 * Judges a link in two steps: of keeps the shell's directory where the text may be a path, and
 * judge uses it to put a file's address in place of the path before it decides. A path without an
 * existing file is judged as it was written.
 */
#include "engine/selection/JudgedLink.h"

#include "platform/Url.h"

namespace cobaltine {

UnjudgedLink UnjudgedLink::of(std::string_view link, bool isExplicit, const ShellDirectory& directory) {
    UnjudgedLink result{.target = {.string = std::string(link)}};
    if (!isExplicit && !containsUnsafeLinkCharacters(link) && !isNonFileLink(link))
        result.pathsFrom = directory;
    return result;
}

bool UnjudgedLink::asksFileSystem() const {
    return pathsFrom || platform::Url::parse(target.string).scheme == "file";
}

JudgedLink UnjudgedLink::judge() const {
    JudgedLink result{.target = target, .decision = UntrustedTerminalLink::Deny{}, .displayText = {}};
    if (pathsFrom) result.target.string = localFileUrl(target.string, *pathsFrom).value_or(target.string);
    result.decision = result.target.decision();
    result.displayText = result.target.displayText();
    return result;
}

} // namespace cobaltine
