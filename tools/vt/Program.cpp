/*
 * Builds what is needed to start a command on a terminal: its path, arguments, environment and
 * name. The search and the child's environment use the same PATH, with a fixed one standing in
 * when this process has none.
 */
#include "tools/vt/Program.h"

#include "engine/terminal/ChildEnvironment.h"

#include <algorithm>
#include <cstdlib>
#include <unistd.h>

namespace vt {

namespace {

std::string searchPath() {
    const char* path = std::getenv("PATH");
    return path ? path : "/usr/bin:/bin";
}

std::string findProgram(std::string_view name) {
    // A name with a slash is taken as a path and not looked up.
    if (name.contains('/')) return std::string(name);
    const std::string path = searchPath();
    for (std::size_t at = 0; at <= path.size();) {
        // Behind the last colon find gives npos, which min cuts to the length. For "/usr/bin:/bin"
        // at goes 0, 9, 14, and 14 ends the loop.
        const std::size_t end = std::min(path.find(':', at), path.size());
        const std::string candidate = path.substr(at, end - at) + "/" + std::string(name);
        if (access(candidate.c_str(), X_OK) == 0) return candidate;
        at = end + 1;
    }
    throw BadArguments("no program '" + std::string(name) + "' along PATH");
}

} // namespace

// The command must have at least one element, since command[0] is read without a test.
cobaltine::LocalProcess::Program programOf(Arguments command) {
    std::vector<std::string> environment = cobaltine::getEnvironmentVariables("xterm-256color", true);
    environment.push_back("PATH=" + searchPath());
    return {
        .executable = findProgram(command[0]),
        .args = {command.begin() + 1, command.end()},
        .environment = std::move(environment),
        .execName = std::string(command[0]),
    };
}

} // namespace vt
