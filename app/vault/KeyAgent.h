#pragma once

#include "app/vault/VaultData.h"

#include <vector>

namespace tidewell {

/// Keeps the vault's SSH keys ready for ssh while the vault is open.
class KeyAgent {
  public:
    virtual ~KeyAgent() = default;

    /// Brings the agent in step with the vault's keys, without tombstones. Returns at once.
    virtual void sync(std::vector<SSHKeyEntry> keys) = 0;
    /// No key is held any more when it returns.
    virtual void stop() = 0;
};

} // namespace tidewell
