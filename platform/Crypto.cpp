#include "platform/Crypto.h"

#include "platform/Check.h"

#include <climits>
#include <memory>
#include <openssl/core_names.h>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/kdf.h>
#include <openssl/rand.h>

namespace platform {

namespace {

struct Free {
    void operator()(EVP_KDF* kdf) const { EVP_KDF_free(kdf); }
    void operator()(EVP_KDF_CTX* context) const { EVP_KDF_CTX_free(context); }
    void operator()(EVP_CIPHER_CTX* context) const { EVP_CIPHER_CTX_free(context); }
};

using CipherContext = std::unique_ptr<EVP_CIPHER_CTX, Free>;

/// OpenSSL would take its tables down when the program ends, also from under a thread that derives a key.
[[maybe_unused]] const int keepsTables = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);

} // namespace

bool fillRandom(std::span<std::uint8_t> bytes) {
    return bytes.size() <= INT_MAX && RAND_bytes(bytes.data(), static_cast<int>(bytes.size())) == 1;
}

std::array<std::uint8_t, 32> sha256(std::span<const std::uint8_t> bytes) {
    std::array<std::uint8_t, 32> digest;
    CHECK(EVP_Digest(bytes.data(), bytes.size(), digest.data(), nullptr, EVP_sha256(), nullptr) == 1);
    return digest;
}

bool derivePbkdf2(std::string_view password, std::span<const std::uint8_t> salt, std::int64_t rounds,
                  std::span<std::uint8_t> result) {
    if (rounds < 1 || rounds > INT_MAX || password.size() > INT_MAX || salt.size() > INT_MAX) return false;
    return PKCS5_PBKDF2_HMAC(password.data(), static_cast<int>(password.size()), salt.data(),
                             static_cast<int>(salt.size()), static_cast<int>(rounds), EVP_sha256(),
                             static_cast<int>(result.size()), result.data()) == 1;
}

bool deriveHkdf(std::span<const std::uint8_t> secret, std::span<const std::uint8_t> salt,
                std::string_view info, std::span<std::uint8_t> result) {
    const std::unique_ptr<EVP_KDF, Free> kdf(EVP_KDF_fetch(nullptr, "HKDF", nullptr));
    const std::unique_ptr<EVP_KDF_CTX, Free> context(EVP_KDF_CTX_new(kdf.get()));
    if (!context) return false;

    const auto octets = [](const char* name, std::span<const std::uint8_t> bytes) {
        return OSSL_PARAM_construct_octet_string(name, const_cast<std::uint8_t*>(bytes.data()), bytes.size());
    };
    char digest[] = "SHA256";
    OSSL_PARAM parameters[5] = {
        OSSL_PARAM_construct_utf8_string(OSSL_KDF_PARAM_DIGEST, digest, 0),
        octets(OSSL_KDF_PARAM_KEY, secret),
        octets(OSSL_KDF_PARAM_INFO, bytesOf(info)),
        OSSL_PARAM_construct_end(),
        OSSL_PARAM_construct_end(),
    };
    if (!salt.empty()) parameters[3] = octets(OSSL_KDF_PARAM_SALT, salt);
    return EVP_KDF_derive(context.get(), result.data(), result.size(), parameters) == 1;
}

std::optional<Bytes> seal(std::span<const std::uint8_t> plaintext, const SealingKey& key) {
    if (plaintext.size() > INT_MAX) return std::nullopt;
    Bytes box(sealingNonceLength + plaintext.size() + sealingTagLength);
    const std::span nonce = std::span(box).first(sealingNonceLength);
    if (!fillRandom(nonce)) return std::nullopt;

    std::uint8_t* const ciphertext = box.data() + sealingNonceLength;
    std::uint8_t* const tag = ciphertext + plaintext.size();
    const CipherContext context(EVP_CIPHER_CTX_new());
    int length = 0;
    const bool sealed = context &&
                        EVP_EncryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, key.bytes().data(),
                                           nonce.data()) == 1 &&
                        EVP_EncryptUpdate(context.get(), ciphertext, &length, plaintext.data(),
                                          static_cast<int>(plaintext.size())) == 1 &&
                        EVP_EncryptFinal_ex(context.get(), tag, &length) == 1 &&
                        EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_GET_TAG, sealingTagLength, tag) == 1;
    if (!sealed) return std::nullopt;
    return box;
}

std::optional<Bytes> openSealed(std::span<const std::uint8_t> box, const SealingKey& key) {
    if (box.size() < sealingNonceLength + sealingTagLength || box.size() > INT_MAX) return std::nullopt;
    const auto nonce = box.first(sealingNonceLength);
    const auto ciphertext =
        box.subspan(sealingNonceLength, box.size() - sealingNonceLength - sealingTagLength);
    const auto tag = box.last(sealingTagLength);

    Bytes plaintext(ciphertext.size());
    const CipherContext context(EVP_CIPHER_CTX_new());
    int length = 0;
    const bool opened = context &&
                        EVP_DecryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, key.bytes().data(),
                                           nonce.data()) == 1 &&
                        EVP_DecryptUpdate(context.get(), plaintext.data(), &length, ciphertext.data(),
                                          static_cast<int>(ciphertext.size())) == 1 &&
                        EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_SET_TAG, sealingTagLength,
                                            const_cast<std::uint8_t*>(tag.data())) == 1 &&
                        EVP_DecryptFinal_ex(context.get(), plaintext.data() + plaintext.size(), &length) == 1;
    if (!opened) return std::nullopt;
    return plaintext;
}

void releaseCryptoThread() {
    OPENSSL_thread_stop();
}

} // namespace platform
