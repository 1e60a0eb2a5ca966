#pragma once

#include "engine/model/CircularBufferLineList.h"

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

/// The columns that scrolling moves: between the margins when they are in force, else all.
ColumnRange scrolledColumns(const Terminal& terminal);

/// Rows of the ring whose content moves up by `delta`, or down when it is negative. Blank ones come in.
struct RowShift {
    RowRange rows;
    std::int64_t delta = 0;
};
/// Moves whole lines.
void shiftLines(Terminal& terminal, const RowShift& shift);
/// Moves the cells between the margins, out of their lines.
void shiftBand(Terminal& terminal, const RowShift& shift);

/// Moves the columns from `at` to the right margin sideways, in all rows of the scroll region.
struct ColumnShift {
    std::int64_t at = 0;
    std::int64_t count = 0;
    bool toLeft = false;
};
void columnScroll(Terminal& terminal, const ColumnShift& shift);

} // namespace cobaltine
