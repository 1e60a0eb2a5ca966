#pragma once

#include "platform/Descriptor.h"

#include <cstdint>
#include <expected>
#include <optional>
#include <set>
#include <string>
#include <sys/ioctl.h>
#include <sys/types.h>
#include <vector>

namespace cobaltine {

/// The system's calls for pseudo-terminals. A child stands on the secondary side; we hold the primary one.
struct PseudoTerminalHelpers {
    struct Program {
        std::string executable;        ///< a path; it is not looked up
        std::vector<std::string> args; ///< all of them, argument 0 included
        std::vector<std::string> env;  ///< all of it, each "NAME=value"
        std::optional<std::string> currentDirectory;
        winsize desiredWindowSize{};
    };
    struct Child {
        pid_t pid = 0;
        platform::Descriptor primary;
    };

    /// Starts a child with a clean signal state; fails with an errno. A program that cannot be executed is no
    /// failure: its child ends with 127. A directory that cannot be entered leaves the child in ours.
    static std::expected<Child, int> fork(const Program& program);

    /// What ioctl returns: 0, or -1 with errno.
    static int setWinSize(int primary, const winsize& size);

    struct AvailableBytes {
        int status = 0; ///< what ioctl returns
        int size = 0;
    };
    static AvailableBytes availableBytes(int descriptor);

    /// The bytes that the line discipline would act on instead of passing them to the program.
    static std::optional<std::set<std::uint8_t>> terminalControlBytesForPaste(int primary);
};

} // namespace cobaltine
