#include "platform/Secret.h"

#include <openssl/crypto.h>

namespace platform {

void wipe(std::span<std::uint8_t> bytes) {
    OPENSSL_cleanse(bytes.data(), bytes.size());
}

void wipe(std::string& text) {
    text.resize(text.capacity()); // what an earlier, longer text left behind counts too
    OPENSSL_cleanse(text.data(), text.size());
    text.clear();
}

bool equalSecrets(std::span<const std::uint8_t> a, std::span<const std::uint8_t> b) {
    return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

} // namespace platform
