#pragma once

#include "app/sessions/SSHLaunch.h"

#include <string>

namespace tidewell {

/// What the person calls the server.
inline const std::string& nameOf(const HostEntry& host) {
    return host.label.empty() ? host.hostname : host.label;
}

/// What to type into a shell to reach the host, whatever stands in the vault: nothing of it runs by itself.
std::string sshCommandLine(const HostEntry& host, const VaultData& vault);

} // namespace tidewell
