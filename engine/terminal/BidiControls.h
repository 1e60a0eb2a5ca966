#pragma once

#include "platform/OptionSet.h"

#include <cstdint>
#include <optional>

namespace cobaltine {

class Terminal;

enum class BidiStateProperty : std::uint8_t {
    supportMode = 1,
    autodetectDirection = 2,
    fallbackDirection = 4,
    boxMirroring = 8,
};
using BidiStateProperties = platform::OptionSet<BidiStateProperty>;

/// Follows a change of these properties in the terminal's state: new lines take it over, and so does the
/// paragraph at the cursor, if the cursor stands at the very start of one.
void bidiStateChanged(Terminal& terminal, BidiStateProperties properties);
/// Back to what the host chose.
void resetBidi(Terminal& terminal);

// Lines that are no neighbours any more must not count as one paragraph.

/// After lines scrolled through the scroll region. `insertedAtTop` new ones came in there, 0 for none.
void hardenBidiScrollBoundaries(Terminal& terminal, std::int64_t insertedAtTop);

/// After lines were inserted or deleted. All are rows of the buffer.
struct ShiftedLines {
    std::int64_t firstChanged = 0;
    std::optional<std::int64_t> firstMoved;
    std::int64_t lastChanged = 0;
};
void hardenBidiLineShiftBoundaries(Terminal& terminal, const ShiftedLines& lines);

} // namespace cobaltine
