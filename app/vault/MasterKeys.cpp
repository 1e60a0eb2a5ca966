#include "app/vault/MasterKeys.h"

#include <algorithm>

namespace tidewell {

using platform::SecretBytes;

MasterKeys::MasterKeys(const Raw& raw) : encKey(raw.bytes().first<32>()), authKey(raw.bytes().last<32>()) {}

MasterKeys::Raw MasterKeys::rawRepresentation() const {
    Raw raw;
    std::ranges::copy(encKey.bytes(), raw.bytes().begin());
    std::ranges::copy(authKey.bytes(), raw.bytes().begin() + 32);
    return raw;
}

std::expected<MasterKeys, VaultError>
MasterKeys::derive(std::string_view password, std::span<const std::uint8_t> salt, std::int64_t iterations) {
    SecretBytes<64> stretched;
    MasterKeys keys;
    if (!platform::derivePbkdf2(password, salt, iterations, stretched.bytes()) ||
        !platform::deriveHkdf(stretched.bytes(), {}, "tidewell-enc-v1", keys.encKey.bytes()) ||
        !platform::deriveHkdf(stretched.bytes(), {}, "tidewell-auth-v1", keys.authKey.bytes()))
        return std::unexpected(VaultError{VaultError::Kind::crypto});
    return keys;
}

std::expected<MasterKeys::Salt, VaultError> MasterKeys::newSalt() {
    Salt salt;
    if (!platform::fillRandom(salt)) return std::unexpected(VaultError{VaultError::Kind::crypto});
    return salt;
}

std::expected<platform::Bytes, VaultError> MasterKeys::seal(const VaultData& vault) const {
    auto box = platform::seal(platform::bytesOf(vault.json()), encKey);
    if (!box) return std::unexpected(VaultError{VaultError::Kind::crypto});
    return std::move(*box);
}

std::expected<VaultData, VaultError> MasterKeys::open(std::span<const std::uint8_t> box) const {
    const auto text = platform::openSealed(box, encKey);
    if (!text) return std::unexpected(VaultError{VaultError::Kind::wrongPassword});
    auto vault = VaultData::fromJson({reinterpret_cast<const char*>(text->data()), text->size()});
    if (!vault) return std::unexpected(VaultError{VaultError::Kind::other, vault.error()});
    return std::move(*vault);
}

} // namespace tidewell
