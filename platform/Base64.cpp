#include "platform/Base64.h"

#include <algorithm>
#include <array>
#include <cstring>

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

namespace {

constexpr std::uint32_t noGroup = 1u << 31;

/// The bits that a character adds to the bytes of its group, by its place there, with the first byte lowest.
using GroupBits = std::array<std::array<std::uint32_t, 256>, 4>;
constexpr GroupBits groupBits = [] {
    GroupBits bits{};
    for (std::size_t place = 0; place < 4; ++place)
        for (std::size_t character = 0; character < 256; ++character) {
            const std::uint32_t group = std::uint32_t{values[character]} << (18 - 6 * place);
            bits[place][character] = values[character] == invalid
                                         ? noGroup
                                         : (group >> 16 & 0xFF) | (group & 0xFF00) | (group & 0xFF) << 16;
        }
    return bits;
}();

/// Writes the bytes of whole groups, and one more that doesn't count, and returns how many characters it
/// took.
std::size_t decodeGroups(std::string_view text, std::uint8_t* bytes) {
    const auto* at = reinterpret_cast<const std::uint8_t*>(text.data());
    std::size_t taken = 0;
    for (; taken + 4 <= text.size(); taken += 4, bytes += 3) {
        const std::uint32_t group = groupBits[0][at[taken]] | groupBits[1][at[taken + 1]] |
                                    groupBits[2][at[taken + 2]] | groupBits[3][at[taken + 3]];
        if (group & noGroup) break;
        std::memcpy(bytes, &group, 4);
    }
    return taken;
}

} // namespace

bool Base64Stream::decode(std::string_view piece, std::vector<std::uint8_t>& bytes) {
    for (std::size_t at = 0; at < piece.size();) {
        if (count_ == 0) {
            const std::size_t before = bytes.size();
            bytes.resize(before + (piece.size() - at) / 4 * 3 + 1);
            const std::size_t taken = decodeGroups(piece.substr(at), bytes.data() + before);
            bytes.resize(before + taken / 4 * 3);
            at += taken;
            if (at == piece.size()) break;
        }
        if (piece[at] == '=') return takePadding(piece.substr(at), bytes);
        const std::uint8_t value = values[static_cast<std::uint8_t>(piece[at++])];
        if (value == invalid || isHalfPadded_) return false;
        group_ = group_ << 6 | value;
        if (++count_ < 4) continue;
        for (const int shift : {16, 8, 0}) bytes.push_back(static_cast<std::uint8_t>(group_ >> shift));
        group_ = 0;
        count_ = 0;
    }
    return true;
}

bool Base64Stream::takePadding(std::string_view padding, std::vector<std::uint8_t>& bytes) {
    const std::string_view rest = std::string_view("==").substr(count_ == 3 || isHalfPadded_);
    if (count_ < 2 || !rest.starts_with(padding)) return false;
    isHalfPadded_ = padding.size() < rest.size();
    if (isHalfPadded_) return true;
    bytes.push_back(static_cast<std::uint8_t>(group_ >> (count_ == 2 ? 4 : 10)));
    if (count_ == 3) bytes.push_back(static_cast<std::uint8_t>(group_ >> 2));
    group_ = 0;
    count_ = 0;
    return true;
}

} // namespace platform
