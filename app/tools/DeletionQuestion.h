#pragma once

#include "app/vault/VaultData.h"

#include <string>

namespace tidewell {

/// What is asked before an entry is deleted. It names the servers that need the entry.
struct DeletionQuestion {
    std::string title;
    std::string text;

    static DeletionQuestion about(const HostEntry& host, const VaultData& vault);
    static DeletionQuestion about(const SSHKeyEntry& key, const VaultData& vault);
    static DeletionQuestion about(const SnippetEntry& snippet);
};

} // namespace tidewell
