#pragma once

#include "app/vault/MasterKeys.h"

#include <cstdint>
#include <expected>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace tidewell {

/// The vault as it lies on this machine: sealed, with what it takes to derive its keys again and to tell
/// whether it matches the server's copy.
struct LocalFile {
    std::string salt{}; ///< in base64, like the blob
    std::int64_t iterations = MasterKeys::newVaultIterations;
    std::string blob{};
    std::int64_t remoteRev = 0;
    bool dirty = false;
    std::optional<std::string> email{};
    std::vector<std::string> known{}; ///< while an account lacks edits: what its server has or may have

    bool operator==(const LocalFile&) const = default;

    std::string json() const;
    /// None when anything but the last two is missing, or anything but the last has another type.
    static std::optional<LocalFile> fromJson(std::string_view text);

    std::expected<MasterKeys, VaultError> deriveKeys(std::string_view password) const;
    std::expected<VaultData, VaultError> open(const MasterKeys& keys) const;
    /// What the server has or may have, as far as it can be read: it only helps to bring edits together.
    std::vector<VaultData> openKnown(const MasterKeys& keys) const;
    /// Puts the vault into the blob, and what the server knows beside it. On failure both stay as they were.
    std::expected<void, VaultError> seal(const VaultData& vault, const MasterKeys& keys,
                                         std::span<const VaultData> knownThere = {});
};

} // namespace tidewell
