#pragma once

namespace platform {

/// While SIGCHLD is ignored the system reaps children itself and their exit codes are lost. A program can be
/// started that way. To be called before it starts one itself.
void keepExitCodes();

} // namespace platform
