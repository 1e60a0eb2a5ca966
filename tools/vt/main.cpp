/*
 * Picks a command by the first argument and hands it the remaining ones. What the command returns
 * becomes the exit status, while the two exceptions caught in main end as a message on standard
 * error and a status of 2 or 1. Log lines are redirected before any command runs.
 */
#include "platform/Log.h"
#include "tools/vt/Bench.h"
#include "tools/vt/Command.h"
#include "tools/vt/Frame.h"
#include "tools/vt/Keys.h"
#include "tools/vt/Link.h"
#include "tools/vt/Picture.h"
#include "tools/vt/Run.h"
#include "tools/vt/Screen.h"
#include "tools/vt/Sheet.h"
#include "tools/vt/Surfaces.h"
#ifdef VT_WINDOW
#include "tools/vt/Window.h"
#endif

#include <algorithm>
#include <cstdio>
#include <vector>

namespace {

using vt::BadArguments;
using vt::Command;

/// Each command stands in a file of its own.
const std::vector<Command> commands{
    vt::bench,  vt::frame,  vt::keys,  vt::link,     vt::pictureCommand,
    vt::run,    vt::screen, vt::sheet, vt::surfaces,
#ifdef VT_WINDOW
    vt::window,
#endif
};

int run(vt::Arguments arguments) {
    if (arguments.empty()) throw BadArguments("which command? See vt --help");
    if (arguments[0] == "--help") {
        for (const Command& command : commands)
            std::printf("vt %s %s\n", std::string(command.name).c_str(), std::string(command.usage).c_str());
        return 0;
    }
    // The name must match exactly, as the projection compares each command's whole name with the
    // argument.
    const auto command = std::ranges::find(commands, arguments[0], &Command::name);
    if (command == commands.end()) throw BadArguments("no command '" + std::string(arguments[0]) + "'");
    // The command doesn't see its own name: from "frame a b" it gets "a b".
    return command->run(arguments.subspan(1));
}

} // namespace

int main(int argc, char** argv) {
    // Standard output is for results alone.
    platform::setPrintedLines([](std::string_view line) {
        // A string_view needn't end in a null character, so the precision bounds what is read.
        std::fprintf(stderr, "%.*s\n", static_cast<int>(line.size()), line.data());
    });
    try {
        // The temporary vector lives until run returns, so the arguments stay valid throughout the
        // command.
        return run(std::vector<std::string_view>(argv + 1, argv + argc));
    } catch (const BadArguments& error) {
        std::fprintf(stderr, "vt: %s\n", error.what());
        return 2;
    } catch (const vt::CommandFailure& error) {
        std::fprintf(stderr, "vt: %s\n", error.what());
        return 1;
    }
}
