#include "app/sessions/SshTerminalUse.h"

#include <algorithm>
#include <filesystem>
#include <string>
#include <termios.h>

namespace tidewell {

namespace {

namespace fs = std::filesystem;

bool holdsControllingTerminal(pid_t process) {
    std::error_code error;
    const fs::directory_iterator files("/proc/" + std::to_string(process) + "/fd", error);
    if (error) return false;
    return std::ranges::any_of(files, [](const fs::directory_entry& file) {
        std::error_code gone;
        return fs::read_symlink(file.path(), gone) == "/dev/tty";
    });
}

} // namespace

SshTerminalUse SshTerminalUse::of(pid_t ssh, int terminal) {
    termios modes{};
    if (ssh <= 0 || tcgetattr(terminal, &modes) != 0) return {};
    const bool isRaw = (modes.c_lflag & (ECHO | ICANON | ISIG)) == 0;
    return {
        .isAsking = !isRaw && holdsControllingTerminal(ssh),
        .echoes = (modes.c_lflag & ECHO) != 0,
        .isRaw = isRaw,
    };
}

} // namespace tidewell
