#pragma once

#include "app/vault/MasterKeys.h"

#include <cstdint>
#include <expected>
#include <optional>
#include <string>
#include <string_view>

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

    bool operator==(const LocalFile&) const = default;

    std::string json() const;
    /// None when anything but the e-mail is missing, or anything has another type.
    static std::optional<LocalFile> fromJson(std::string_view text);

    std::expected<MasterKeys, VaultError> deriveKeys(std::string_view password) const;
    std::expected<VaultData, VaultError> open(const MasterKeys& keys) const;
    /// Puts the vault into the blob, which stays as it was on failure.
    std::expected<void, VaultError> seal(const VaultData& vault, const MasterKeys& keys);
};

} // namespace tidewell
