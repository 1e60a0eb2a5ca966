#pragma once

#include "platform/Secret.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

namespace platform {

/// A P-256 key pair that can agree with another one on a secret.
class AgreementKey {
  public:
    /// The point as ANSI X9.63 writes it, uncompressed: 0x04, X, Y.
    using Public = std::array<std::uint8_t, 65>;
    /// The x coordinate of the shared point.
    using Shared = SecretBytes<32>;

    static std::optional<AgreementKey> generate();

    const Public& publicKey() const { return public_; }
    /// None when the other side's key is no point of the curve.
    std::optional<Shared> sharedSecret(std::span<const std::uint8_t> otherPublicKey) const;

  private:
    AgreementKey(std::shared_ptr<void> pair, const Public& publicKey)
        : pair_(std::move(pair)), public_(publicKey) {}

    std::shared_ptr<void> pair_; ///< OpenSSL's
    Public public_;
};

} // namespace platform
