#pragma once

#include "platform/Crypto.h"
#include "platform/KeyAgreement.h"

#include <functional>
#include <optional>
#include <span>
#include <string_view>

namespace tidewell {

/// Keeps P-256 keys that work only after a fingerprint was accepted, and never leave it.
class FingerprintHardware {
  public:
    struct NewKey {
        platform::Bytes handle; ///< names the key to this hardware, and means nothing to any other
        platform::AgreementKey::Public publicKey;
    };
    /// Agrees, for the key behind the handle, with another public key.
    using Agreement = std::function<std::optional<platform::AgreementKey::Shared>(
        std::span<const std::uint8_t> handle, std::span<const std::uint8_t> otherPublicKey)>;

    /// What this machine has. On Linux that is none: it is never available, and refuses everything.
    static FingerprintHardware& ofThisMachine();

    virtual ~FingerprintHardware() = default;

    virtual bool isAvailable() const = 0;
    virtual std::optional<NewKey> createKey() = 0;
    /// Asks for a fingerprint and shows the reason. Calls back once; with an empty function when it was
    /// refused.
    virtual void confirm(std::string_view reason, std::move_only_function<void(Agreement)> done) = 0;
};

} // namespace tidewell
