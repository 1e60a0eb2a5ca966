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

namespace detail {

/// Takes along only bytes that could have continued the character.
[[gnu::noinline]] inline Utf8Character illFormedUtf8(Bytes text) {
    const std::uint8_t lead = text[0];
    const std::size_t wanted = lead < 0xC2 || lead > 0xF4 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    std::uint8_t length = 1;
    while (length < wanted && length < text.size() && continuesUtf8(text[length])) ++length;
    return {lead, length, true};
}

} // namespace detail

/// The text is not empty.
[[gnu::always_inline]] inline Utf8Character decodeUtf8(Bytes text) {
    const std::uint8_t lead = text[0];
    const std::size_t length = lead < 0xC2 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    if (length > text.size()) return detail::illFormedUtf8(text);
    const auto continues = [&](std::size_t at) { return continuesUtf8(text[at]); };
    const auto bits = [&](std::size_t at, int shift) { return (text[at] & 0x3FU) << shift; };
    if (length == 2 && continues(1)) return {(lead & 0x1FU) << 6 | bits(1, 0), 2, false};
    if (length == 3 && continues(1) && continues(2)) {
        const char32_t scalar = (lead & 0x0FU) << 12 | bits(1, 6) | bits(2, 0);
        if (scalar >= 0x800 && (scalar & 0xFFFFF800) != 0xD800) return {scalar, 3, false};
    }
    if (length == 4 && continues(1) && continues(2) && continues(3)) {
        const char32_t scalar = (lead & 0x0FU) << 18 | bits(1, 12) | bits(2, 6) | bits(3, 0);
        if (scalar >= 0x10000 && scalar <= 0x10FFFF) return {scalar, 4, false};
    }
    return detail::illFormedUtf8(text);
}

} // namespace cobaltine
