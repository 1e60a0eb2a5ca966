#pragma once

#include "engine/model/BufferLine.h"

#include <cstdint>
#include <optional>

namespace cobaltine {

class Terminal;

/// Scrolls the region up by one line. The new bottom line gets the wrap cause, for text that goes on there.
void scroll(Terminal& terminal, BufferLine::WrapCause wrapCause = BufferLine::WrapCause::none);

void reverseIndex(Terminal& terminal);

/// Blanks a row of the screen, with all that it carried.
void resetBufferLine(Terminal& terminal, std::int64_t row,
                     const std::optional<BidiPresentationState>& bidi = {});

/// Moves the columns from `at` to the right margin by `count`, in all rows of the scroll region.
struct ColumnShift {
    std::int64_t at = 0;
    std::int64_t count = 0;
    bool toLeft = false;
};
void columnScroll(Terminal& terminal, const ColumnShift& shift);

} // namespace cobaltine
