#pragma once

#include <array>
#include <cstdint>

namespace cobaltine {

/// What a graphic set prints in place of the bytes it redefines; 0 where the byte prints as itself.
using CharSet = std::array<char16_t, 128>;

/// The sets of the VT100 and VT220: line drawing and the national replacement sets.
struct CharSets {
    /// Whether the final byte of a designation names a set.
    static bool isDesignator(std::uint8_t final);

    /// None for plain ASCII and for a byte that names nothing. Designators of one set give the same address.
    static const CharSet* table(std::uint8_t final);
};

} // namespace cobaltine
