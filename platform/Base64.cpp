#include "platform/Base64.h"

#include <array>

namespace platform {

namespace {

constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::uint8_t invalid = 0xFF;

constexpr std::array<std::uint8_t, 256> values = [] {
    std::array<std::uint8_t, 256> table{};
    table.fill(invalid);
    for (std::size_t i = 0; i < alphabet.size(); ++i)
        table[static_cast<std::uint8_t>(alphabet[i])] = static_cast<std::uint8_t>(i);
    return table;
}();

} // namespace

std::string base64Encoded(std::span<const std::uint8_t> bytes) {
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (std::size_t at = 0; at < bytes.size(); at += 3) {
        const std::size_t here = std::min<std::size_t>(3, bytes.size() - at);
        std::uint32_t group = std::uint32_t{bytes[at]} << 16;
        if (here > 1) group |= std::uint32_t{bytes[at + 1]} << 8;
        if (here > 2) group |= bytes[at + 2];
        text += alphabet[group >> 18];
        text += alphabet[(group >> 12) & 63];
        text += here > 1 ? alphabet[(group >> 6) & 63] : '=';
        text += here > 2 ? alphabet[group & 63] : '=';
    }
    return text;
}

std::string base64Encoded(std::string_view bytes) {
    return base64Encoded(std::span(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()));
}

std::optional<std::vector<std::uint8_t>> base64Decoded(std::string_view text, Base64Padding padding) {
    const bool isComplete = text.size() % 4 == 0;
    const bool mayBeOpen = padding == Base64Padding::optional && text.size() % 4 != 1 && !text.ends_with('=');
    if (!isComplete && !mayBeOpen) return std::nullopt;
    for (int i = 0; i < 2 && text.ends_with('='); ++i) text.remove_suffix(1);

    std::vector<std::uint8_t> bytes;
    bytes.reserve(text.size() * 3 / 4);
    std::uint32_t pending = 0;
    int pendingBits = 0;
    for (const char character : text) {
        const std::uint8_t value = values[static_cast<std::uint8_t>(character)];
        if (value == invalid) return std::nullopt;
        pending = pending << 6 | value;
        pendingBits += 6;
        if (pendingBits < 8) continue;
        pendingBits -= 8;
        bytes.push_back(static_cast<std::uint8_t>(pending >> pendingBits));
        pending &= (1u << pendingBits) - 1;
    }
    if (pending != 0) return std::nullopt;
    return bytes;
}

} // namespace platform
