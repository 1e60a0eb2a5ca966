#pragma once

#include "engine/model/Bytes.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace cobaltine {

/// The first character of a text from outside, where anything may be ill-formed.
struct Utf8Character {
    char32_t scalar = 0;
    std::uint8_t length = 1; ///< in bytes
    /// ASCII, or ill-formed: shown as the Latin-1 character of its first byte.
    bool isByte = true;
};

inline bool continuesUtf8(std::uint8_t byte) {
    return (byte & 0xC0) == 0x80;
}

/// The text is not empty. An ill-formed character takes along only bytes that could have continued it.
inline Utf8Character decodeUtf8(Bytes text) {
    const std::uint8_t lead = text[0];
    if (lead < 0xC2 || lead > 0xF4) return {lead, 1, true};
    // Most text beyond ASCII is this, and needs no loop.
    if (lead < 0xE0 && text.size() > 1 && continuesUtf8(text[1]))
        return {static_cast<char32_t>((lead & 0x1F) << 6 | (text[1] & 0x3F)), 2, false};
    const std::uint8_t wanted = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    char32_t scalar = lead & (0x7F >> wanted);
    std::uint8_t length = 1;
    for (; length < wanted && length < text.size() && continuesUtf8(text[length]); ++length)
        scalar = scalar << 6 | (text[length] & 0x3F);
    constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    const bool isWellFormed = length == wanted && scalar >= smallest[wanted] && scalar <= 0x10FFFF &&
                              (scalar & 0xFFFFF800) != 0xD800;
    if (!isWellFormed) return {lead, length, true};
    return {scalar, length, false};
}

} // namespace cobaltine
