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

/// For the scalars of one and two bytes, most of all that is printed beyond ASCII.
extern const std::array<std::uint8_t, 0x800> columnsOfShortScalars;

/// The columns of an ordinary scalar; 0 for any other.
inline int columnsAlone(char32_t scalar) {
    if (scalar < columnsOfShortScalars.size()) return columnsOfShortScalars[scalar];
    if (!isOrdinary(UnicodeUtil::graphemeProperties(scalar)) || UnicodeUtil::isRegionalIndicator(scalar))
        return 0;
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
