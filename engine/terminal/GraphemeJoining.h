#pragma once

#include "engine/model/UnicodeUtil.h"

#include <array>
#include <cstdint>

namespace cobaltine {

class Terminal;

/// Whether a scalar with these properties always gets a cell of its own when it comes after another such one:
/// most letters, ideographs and whole Hangul syllables.
constexpr bool isOrdinary(UnicodeUtil::GraphemeProperties properties) {
    constexpr std::uint8_t hangulLV = 4, hangulLVT = 5, consonant = 0x40;
    return properties.bits == 0 || properties.bits == hangulLV || properties.bits == hangulLVT ||
           properties.bits == consonant;
}

/// Which of 64 scalars in a row are ordinary: a bit for each, by the columns that it takes.
struct ScalarRow {
    std::uint64_t narrow = 0;
    std::uint64_t wide = 0;

    bool isNarrow(char32_t scalar) const { return (narrow >> (scalar & 63) & 1) != 0; }
    bool isWide(char32_t scalar) const { return (wide >> (scalar & 63) & 1) != 0; }
};

/// The scalars below U+20000, nearly everything that is printed.
extern const std::array<ScalarRow, 0x20000 / 64> scalarRows;

/// The columns of an ordinary scalar; 0 for any other.
inline int columnsAlone(char32_t scalar) {
    if (scalar < 0x20000) {
        const ScalarRow& row = scalarRows[scalar / 64];
        return row.isWide(scalar) ? 2 : row.isNarrow(scalar) ? 1 : 0;
    }
    if (!isOrdinary(UnicodeUtil::graphemeProperties(scalar))) return 0;
    return UnicodeUtil::columns(UnicodeUtil::widthClass(scalar));
}

/// Whether even an ordinary scalar could belong to the character before the cursor.
bool mayContinueCharacter(Terminal& terminal);

/// Whether the scalar may continue a character that ends with the other one. Both are what cells hold.
bool mayJoin(char32_t previous, char32_t next);

/// Adds a scalar of 0, 1 or 2 columns to the character before the cursor, when it continues that one. False
/// when it doesn't, and is to get a cell of its own.
bool joinScalar(Terminal& terminal, char32_t scalar, int columns);

} // namespace cobaltine
