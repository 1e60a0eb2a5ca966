#pragma once

#include "platform/text/Font.h"

namespace platform {

/// Letters, digits and signs of Latin, Greek and Cyrillic text, without marks: most of what terminals show.
constexpr bool isPlainLetter(char32_t character) {
    return (character >= 0x20 && character <= 0x7E) ||
           (character >= 0xA0 && character <= 0x24F && character != 0xAD) ||
           (character >= 0x370 && character <= 0x52F && !(character >= 0x483 && character <= 0x489));
}
constexpr char32_t plainLettersEnd = 0x530;

/// Whether the font draws each of them the same whatever stands beside it. Then `shape` gives its own glyph
/// for it, always. No for fonts with ligatures. Remembered for each face; usable from any thread.
bool drawsLettersApart(const Font& font);
/// Whether it has a glyph for every printable character of ASCII.
bool hasAllOfAscii(const Font& font);

} // namespace platform
