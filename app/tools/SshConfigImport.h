#pragma once

#include "app/tools/SshConfigReading.h"
#include "app/vault/VaultStore.h"

namespace tidewell {

/// The servers and keys that come from ssh's settings into the vault.
struct SshConfigImport {
    std::vector<HostEntry> hosts{};
    std::vector<SSHKeyEntry> keys{};
    std::string problem{}; ///< why nothing could come

    /// What the vault lacks of the reading.
    static SshConfigImport from(const SshConfigReading& reading, const VaultData& vault);
    /// Saves just that.
    static SshConfigImport into(VaultStore& store, const SshConfigReading& reading);

    /// One line about what came, and which keys want their passphrase.
    std::string summary() const;
};

} // namespace tidewell
