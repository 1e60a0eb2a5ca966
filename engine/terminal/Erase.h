#pragma once

#include <cstdint>

namespace cobaltine {

class Terminal;

/// Blanks columns from `start` up to, but without, `end` in a row of the screen.
struct EraseInLine {
    std::int64_t row = 0;
    std::int64_t start = 0;
    std::int64_t end = 0;
    bool clearWrap = false;       ///< the line no longer goes on with the one above
    bool clearRenderMode = false; ///< and has characters of ordinary size
};
void eraseInBufferLine(Terminal& terminal, const EraseInLine& erase);

/// Spares protected characters.
void eraseUnprotectedInBufferLine(Terminal& terminal, const EraseInLine& erase);

} // namespace cobaltine
