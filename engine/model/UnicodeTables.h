// Written by tools/unicode/generate.mjs from the Unicode Character Database.
// Copyright © 1991-2025 Unicode, Inc., Unicode License V3 (https://www.unicode.org/license.txt).
// clang-format off
#pragma once

#include <array>
#include <cstdint>

namespace cobaltine::UnicodeUtil {

/// A range of scalars, both ends included. Tables of them are sorted and don't overlap.
struct LH {
    char32_t lo;
    char32_t hi;
};

extern const std::array<LH, 40> emojiModifierBases; ///< take a skin tone
extern const std::array<LH, 183> emojiVariationBases; ///< take U+FE0E or U+FE0F
extern const std::array<LH, 193> spacingMarks; ///< General Category Mc
extern const std::array<LH, 58> viramas; ///< combining class 9
extern const std::array<LH, 78> extendedPictographics; ///< join across U+200D
extern const std::array<LH, 151> emoji; ///< have an emoji form
extern const std::array<LH, 81> emojiPresentations; ///< are emoji unless told otherwise

namespace detail {

extern const std::array<std::uint8_t, 4352> widthIndex;
extern const std::array<std::uint8_t, 6912> widthPages;
extern const std::array<std::uint8_t, 4352> propertyIndex;
extern const std::array<std::uint8_t, 23040> propertyPages;

} // namespace detail

} // namespace cobaltine::UnicodeUtil
