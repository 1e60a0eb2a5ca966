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
    std::vector<std::string> env;       ///< all of it
    std::vector<platform::Uuid> keys{}; ///< that the agent must have before
    std::string notice{};               ///< lines for the terminal, above those of ssh

    bool operator==(const SSHLaunch&) const = default;
};

/// Connects to a host of the vault, through its jump host if it has one, for a shell or for one command.
SSHLaunch sshLaunch(const HostEntry& host, const VaultData& vault, const AgentManager& agent,
                    const std::optional<std::string>& command = std::nullopt);

/// What ssh, and the programs that its settings call, get of the person's session.
std::vector<std::string> sshEnvironment();

/// None where ssh's settings tell the port: they also hold for a host that was left at the usual one.
std::vector<std::string> portOption(const HostEntry& host);

/// How ssh proves to the host who the user is.
std::vector<std::string> identityOptions(const HostEntry& host, const VaultData& vault,
                                         const AgentManager& agent);

/// The vault's key with which the host lets the person in; null when it does that in another way.
const SSHKeyEntry* keyOf(const HostEntry& host, const VaultData& vault);

/// Whether nobody can use the key before its passphrase is typed into the vault.
bool lacksPassphrase(const SSHKeyEntry& key);

/// The server through which ssh reaches the host; null when it goes there directly.
const HostEntry* jumpHostOf(const HostEntry& host, const VaultData& vault);

/// "user@host", or the host alone.
std::string sshDestination(const HostEntry& host);

} // namespace tidewell
