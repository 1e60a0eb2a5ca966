#pragma once

#include "app/sessions/AgentManager.h"
#include "app/vault/VaultData.h"

#include <optional>
#include <string>
#include <vector>

namespace tidewell {

/// All that starts ssh on a terminal. The program's own name, "ssh", comes before the arguments.
struct SSHLaunch {
    std::string executable;
    std::vector<std::string> args;
    std::vector<std::string> env; ///< all of it

    bool operator==(const SSHLaunch&) const = default;
};

/// Connects to a host of the vault, through its jump host if it has one, for a shell or for one command.
SSHLaunch sshLaunch(const HostEntry& host, const VaultData& vault, const AgentManager& agent,
                    const std::optional<std::string>& command = std::nullopt);

/// How ssh proves to the host who the user is.
std::vector<std::string> identityOptions(const HostEntry& host, const VaultData& vault,
                                         const AgentManager& agent);

/// The server through which ssh reaches the host; null when it goes there directly.
const HostEntry* jumpHostOf(const HostEntry& host, const VaultData& vault);

/// Whether the way to the host needs a key that only the agent has.
bool needsAgent(const HostEntry& host, const VaultData& vault);

/// "user@host", or the host alone.
std::string sshDestination(const HostEntry& host);

} // namespace tidewell
