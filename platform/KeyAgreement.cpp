/*
 * Makes P-256 key pairs with OpenSSL and derives a shared secret from one's own pair and another
 * side's public point. Generating stores the pair along with its encoded point. Deriving first
 * turns the other point into an OpenSSL key, then runs the agreement; a failure at any step gives
 * an empty result instead of a partial secret.
 */
#include "platform/KeyAgreement.h"

#include <openssl/core_names.h>
#include <openssl/ec.h>
#include <openssl/evp.h>

namespace platform {

namespace {

struct Free {
    void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
    void operator()(EVP_PKEY_CTX* context) const { EVP_PKEY_CTX_free(context); }
};

using Key = std::unique_ptr<EVP_PKEY, Free>;
using Context = std::unique_ptr<EVP_PKEY_CTX, Free>;

char curve[] = "P-256";

Key keyFromPoint(std::span<const std::uint8_t> point) {
    const Context context(EVP_PKEY_CTX_new_from_name(nullptr, "EC", nullptr));
    if (!context || EVP_PKEY_fromdata_init(context.get()) != 1) return nullptr;
    // The length 0 lets OpenSSL measure the curve's name itself, so that must stay
    // null-terminated.
    OSSL_PARAM parameters[] = {
        OSSL_PARAM_construct_utf8_string(OSSL_PKEY_PARAM_GROUP_NAME, curve, 0),
        OSSL_PARAM_construct_octet_string(OSSL_PKEY_PARAM_PUB_KEY, const_cast<std::uint8_t*>(point.data()),
                                          point.size()),
        OSSL_PARAM_construct_end(),
    };
    EVP_PKEY* key = nullptr;
    // The status goes unread because a failed import leaves the key null, which sharedSecret tests
    // for.
    EVP_PKEY_fromdata(context.get(), &key, EVP_PKEY_PUBLIC_KEY, parameters);
    return Key(key);
}

} // namespace

std::optional<AgreementKey> AgreementKey::generate() {
    const std::shared_ptr<EVP_PKEY> pair(EVP_EC_gen(curve), Free());
    Public point;
    std::size_t length = 0;
    if (!pair || EVP_PKEY_get_octet_string_param(pair.get(), OSSL_PKEY_PARAM_PUB_KEY, point.data(),
                                                 point.size(), &length) != 1)
        return std::nullopt;
    // An uncompressed point has 1 + 32 + 32 = 65 bytes; another length would leave part of the
    // array without meaning.
    if (length != point.size()) return std::nullopt;
    return AgreementKey(pair, point);
}

std::optional<AgreementKey::Shared>
AgreementKey::sharedSecret(std::span<const std::uint8_t> otherPublicKey) const {
    // This also turns away the compressed form of a point, which has 33 bytes.
    if (otherPublicKey.size() != public_.size()) return std::nullopt;
    const Key other = keyFromPoint(otherPublicKey);
    const Context context(EVP_PKEY_CTX_new(static_cast<EVP_PKEY*>(pair_.get()), nullptr));
    Shared secret;
    // Goes in as the room available and comes back as the number of bytes written.
    std::size_t length = secret.bytes().size();
    const bool agreed = other && context && EVP_PKEY_derive_init(context.get()) == 1 &&
                        EVP_PKEY_derive_set_peer(context.get(), other.get()) == 1 &&
                        EVP_PKEY_derive(context.get(), secret.bytes().data(), &length) == 1;
    if (!agreed || length != secret.bytes().size()) return std::nullopt;
    return secret;
}

} // namespace platform
