#include "app/vault/Keychain.h"

#include "platform/Base64.h"
#include "platform/File.h"

#include <QJsonDocument>
#include <QJsonObject>

namespace tidewell {

using namespace Qt::StringLiterals;
using platform::AgreementKey;
using platform::Bytes;

namespace {

/// What the file holds.
struct Wrapped {
    Bytes handle;             ///< of the key in the hardware
    Bytes ephemeralPublicKey; ///< the hardware's key and this one together give the wrapping key again
    Bytes box;                ///< the master keys, sealed with the wrapping key
};

QString inBase64(std::span<const std::uint8_t> bytes) {
    return QString::fromStdString(platform::base64Encoded(bytes));
}

std::string written(const Wrapped& wrapped) {
    const QJsonObject object{{"se"_L1, inBase64(wrapped.handle)},
                             {"eph"_L1, inBase64(wrapped.ephemeralPublicKey)},
                             {"box"_L1, inBase64(wrapped.box)}};
    return QJsonDocument(object).toJson(QJsonDocument::Compact).toStdString();
}

std::optional<Wrapped> read(const std::filesystem::path& file) {
    const auto text = platform::readFile(file);
    if (!text) return std::nullopt;
    const QJsonObject object = QJsonDocument::fromJson(QByteArray::fromStdString(*text)).object();
    const auto bytes = [&](QLatin1StringView key) -> std::optional<Bytes> {
        const QJsonValue value = object[key];
        return value.isString() ? platform::base64Decoded(value.toString().toStdString()) : std::nullopt;
    };
    auto handle = bytes("se"_L1);
    auto ephemeral = bytes("eph"_L1);
    auto box = bytes("box"_L1);
    if (!handle || !ephemeral || !box) return std::nullopt;
    return Wrapped{std::move(*handle), std::move(*ephemeral), std::move(*box)};
}

std::optional<platform::SealingKey> wrappingKey(const AgreementKey::Shared& secret,
                                                std::span<const std::uint8_t> ephemeralPublicKey) {
    platform::SealingKey key;
    if (!platform::deriveHkdf(secret.bytes(), ephemeralPublicKey, "tidewell-touchid-v2", key.bytes()))
        return std::nullopt;
    return key;
}

std::optional<MasterKeys> unwrapped(const Wrapped& wrapped, const FingerprintHardware::Agreement& agree) {
    const auto secret = agree(wrapped.handle, wrapped.ephemeralPublicKey);
    if (!secret) return std::nullopt;
    const auto key = wrappingKey(*secret, wrapped.ephemeralPublicKey);
    if (!key) return std::nullopt;
    auto raw = platform::openSealed(wrapped.box, *key);
    if (!raw) return std::nullopt;

    constexpr std::size_t length = 64;
    std::optional<MasterKeys> keys;
    if (raw->size() == length) keys.emplace(MasterKeys::Raw(std::span(*raw).first<length>()));
    platform::wipe(*raw);
    return keys;
}

} // namespace

Keychain::Keychain(const Surroundings& surroundings, FingerprintHardware& hardware)
    : file_(surroundings.applicationFolder / "touchid.json"), hardware_(hardware) {}

bool Keychain::holdsKeys() const {
    std::error_code ignored;
    return std::filesystem::exists(file_, ignored);
}

void Keychain::enable(const MasterKeys& keys) {
    if (!hardware_.isAvailable()) return;
    const auto kept = hardware_.createKey();
    const auto ephemeral = AgreementKey::generate();
    if (!kept || !ephemeral) return;
    const auto secret = ephemeral->sharedSecret(kept->publicKey);
    if (!secret) return;
    const auto key = wrappingKey(*secret, ephemeral->publicKey());
    if (!key) return;
    const auto box = platform::seal(keys.rawRepresentation().bytes(), *key);
    if (!box) return;

    const auto& publicKey = ephemeral->publicKey();
    const std::string content = written({kept->handle, Bytes(publicKey.begin(), publicKey.end()), *box});
    [[maybe_unused]] const auto outcome = platform::replaceFile(file_, content);
}

void Keychain::unlock(std::string_view reason,
                      std::move_only_function<void(std::optional<MasterKeys>)> done) {
    auto wrapped = read(file_);
    if (!wrapped) return done(std::nullopt);
    hardware_.confirm(reason, [wrapped = std::move(*wrapped),
                               done = std::move(done)](const FingerprintHardware::Agreement& agree) mutable {
        done(agree ? unwrapped(wrapped, agree) : std::nullopt);
    });
}

void Keychain::disable() {
    std::error_code ignored;
    std::filesystem::remove(file_, ignored);
}

} // namespace tidewell
