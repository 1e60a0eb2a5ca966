#pragma once

#include <sys/types.h>

namespace tidewell {

/// What a tab's own ssh does with its terminal at the moment. The ssh that passes a connection through a jump
/// host is another process, and tells nothing here.
struct SshTerminalUse {
    bool isAsking = false; ///< it reads an answer; only then it holds /dev/tty open
    bool echoes = true;    ///< what is typed now appears on the screen
    bool isRaw = false;    ///< it has logged in, and passes on every key

    bool operator==(const SshTerminalUse&) const = default;

    /// `terminal` is either side of the pseudo-terminal.
    static SshTerminalUse of(pid_t ssh, int terminal);
};

} // namespace tidewell
