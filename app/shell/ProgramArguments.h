#pragma once

#include <optional>
#include <span>
#include <string>

namespace tidewell {

/// What the program was started with. Qt's own options stay, and are left to Qt.
struct ProgramArguments {
    enum class Task { window, help, selfTest, syncTest };

    Task task = Task::window;
    const char* syncServer = nullptr;   ///< for `syncTest`
    std::optional<std::string> error{}; ///< an argument that nobody knows, or one that lacks its value

    /// Without the program's name.
    static ProgramArguments parsed(std::span<char* const> arguments);
    static const char* const help;
};

} // namespace tidewell
