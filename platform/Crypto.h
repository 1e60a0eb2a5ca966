#pragma once

#include "platform/Secret.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace platform {

using Bytes = std::vector<std::uint8_t>;

/// The bytes of a text, unchanged.
inline std::span<const std::uint8_t> bytesOf(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

/// From the system's secure generator; false when it failed, and then the bytes are not to be used.
[[nodiscard]] bool fillRandom(std::span<std::uint8_t> bytes);

std::array<std::uint8_t, 32> sha256(std::span<const std::uint8_t> bytes);

/// PBKDF2 with HMAC-SHA256. False for a round count that is not a positive `int`.
[[nodiscard]] bool derivePbkdf2(std::string_view password, std::span<const std::uint8_t> salt,
                                std::int64_t rounds, std::span<std::uint8_t> result);

/// HKDF with SHA-256; an empty salt stands for 32 zero bytes.
[[nodiscard]] bool deriveHkdf(std::span<const std::uint8_t> secret, std::span<const std::uint8_t> salt,
                              std::string_view info, std::span<std::uint8_t> result);

using SealingKey = SecretBytes<32>;

/// AES-256-GCM without associated data. A box holds the nonce, the ciphertext and the tag.
constexpr std::size_t sealingNonceLength = 12;
constexpr std::size_t sealingTagLength = 16;

/// Sealed under a fresh random nonce.
std::optional<Bytes> seal(std::span<const std::uint8_t> plaintext, const SealingKey& key);
/// None when the box is too short or was not sealed, just so, with this key.
std::optional<Bytes> openSealed(std::span<const std::uint8_t> box, const SealingKey& key);

/// Frees what the crypto library keeps for this thread. To be called at the end of work on a borrowed thread,
/// which may still be ending when the program does.
void releaseCryptoThread();

} // namespace platform
