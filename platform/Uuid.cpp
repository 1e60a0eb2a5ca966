#include "platform/Uuid.h"

#include "platform/Check.h"
#include "platform/Crypto.h"

namespace platform {

namespace {

constexpr std::size_t textLength = 36;

constexpr bool isDashAt(std::size_t position) {
    return position == 8 || position == 13 || position == 18 || position == 23;
}

std::optional<std::uint8_t> hexValue(char digit) {
    if (digit >= '0' && digit <= '9') return digit - '0';
    if (digit >= 'a' && digit <= 'f') return digit - 'a' + 10;
    if (digit >= 'A' && digit <= 'F') return digit - 'A' + 10;
    return std::nullopt;
}

} // namespace

Uuid Uuid::random() {
    Uuid id;
    CHECK(fillRandom(id.bytes_));
    id.bytes_[6] = (id.bytes_[6] & 0x0F) | 0x40; // version 4: random
    id.bytes_[8] = (id.bytes_[8] & 0x3F) | 0x80;
    return id;
}

std::optional<Uuid> Uuid::parsed(std::string_view text) {
    if (text.size() != textLength) return std::nullopt;
    Uuid id;
    std::size_t digits = 0;
    for (std::size_t at = 0; at < textLength; ++at) {
        if (isDashAt(at)) {
            if (text[at] != '-') return std::nullopt;
            continue;
        }
        const auto value = hexValue(text[at]);
        if (!value) return std::nullopt;
        std::uint8_t& byte = id.bytes_[digits++ / 2];
        byte = static_cast<std::uint8_t>(byte << 4 | *value);
    }
    return id;
}

std::string Uuid::text() const {
    std::string text;
    text.reserve(textLength);
    for (const std::uint8_t byte : bytes_) {
        if (isDashAt(text.size())) text += '-';
        text += "0123456789ABCDEF"[byte >> 4];
        text += "0123456789ABCDEF"[byte & 15];
    }
    return text;
}

} // namespace platform
