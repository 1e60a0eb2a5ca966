#pragma once

#include "app/vault/VaultData.h"

#include <string>

namespace tidewell {

/// The server through which ssh reaches the host; null when it goes there directly.
const HostEntry* jumpHostOf(const HostEntry& host, const VaultData& vault);

/// What the person calls the server.
inline const std::string& nameOf(const HostEntry& host) {
    return host.label.empty() ? host.hostname : host.label;
}

/// What to type into a shell to reach the host, whatever stands in the vault: nothing of it runs by itself.
std::string sshCommandLine(const HostEntry& host, const VaultData& vault);

} // namespace tidewell
