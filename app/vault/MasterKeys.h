#pragma once

#include "app/vault/VaultData.h"
#include "app/vault/VaultError.h"
#include "platform/Crypto.h"

#include <array>
#include <cstdint>
#include <expected>
#include <span>
#include <string_view>

namespace tidewell {

/// What the master password stands for: the key that seals the vault, and the credential of the sync account.
/// Knowing the one tells nothing about the other.
///
/// The password is never stored, not even as a check. A wrong one gives other keys, which open nothing.
struct MasterKeys {
    platform::SealingKey encKey;
    platform::SecretBytes<32> authKey;

    /// Both keys, `encKey` first.
    using Raw = platform::SecretBytes<64>;
    using Salt = std::array<std::uint8_t, 16>;
    static constexpr std::int64_t newVaultIterations = 600'000;

    MasterKeys() = default;
    explicit MasterKeys(const Raw& raw);
    Raw rawRepresentation() const;

    bool operator==(const MasterKeys&) const = default;

    /// Takes as long as the iterations ask for: not for the main thread. The password counts byte for byte.
    static std::expected<MasterKeys, VaultError>
    derive(std::string_view password, std::span<const std::uint8_t> salt, std::int64_t iterations);
    static std::expected<Salt, VaultError> newSalt();

    std::expected<platform::Bytes, VaultError> seal(const VaultData& vault) const;
    std::expected<VaultData, VaultError> open(std::span<const std::uint8_t> box) const;
};

} // namespace tidewell
