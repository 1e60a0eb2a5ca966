/*
 * Turns a stored cell into scalars to draw, with U+FFFD in place of invalid ones.
 */
#include "engine/frames/TerminalSnapshot.h"

#include <algorithm>

namespace cobaltine {

std::u32string TerminalSnapshot::Row::text(std::int64_t column) const {
    constexpr char32_t replacement = 0xFFFD;
    // Must precede the clamp, whose upper bound would otherwise be -1, below its lower one.
    if (line.count() == 0) return U" ";
    const PackedCell cell = line[std::clamp<std::int64_t>(column, 0, line.count() - 1)];
    if (!cell.hasCharacter()) return U" ";
    std::u32string text = line.arena()->scalars(cell);
    if (text.empty() || text.front() == 0) return U" ";
    for (char32_t& scalar : text)
        if (!isUnicodeScalar(scalar)) scalar = replacement;
    return text;
}

} // namespace cobaltine
