#pragma once

#include <optional>
#include <string_view>

namespace cobaltine {

/// C0, DEL or C1.
constexpr bool isControlCharacter(char32_t scalar) {
    return scalar < 0x20 || (scalar >= 0x7F && scalar <= 0x9F);
}

/// The texts of a key that types no character are empty, or hold one that stands for the key.
bool typesNothing(std::string_view characters);

/// Not empty, and without control characters.
bool isPrintableText(std::string_view text);

/// Latin letters with all their accents, and the signs around them.
constexpr bool isLatin(char32_t scalar) {
    return scalar < 0x370 || (scalar >= 0x1E00 && scalar < 0x1F00);
}

std::optional<char32_t> firstScalar(std::string_view text);
/// The scalar of a text that has exactly one.
std::optional<char32_t> singleScalar(std::string_view text);

/// What Control makes of a character in a terminal that knows no other way to report it.
std::optional<char> controlByte(char32_t character);
/// The same for a key. A letter that is not Latin counts by its place, so that Control-C interrupts on every
/// layout.
std::optional<char> controlByte(char32_t key, std::optional<char32_t> baseLayoutKey);

} // namespace cobaltine
