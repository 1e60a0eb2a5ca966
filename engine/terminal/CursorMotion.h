#pragma once

#include "engine/terminal/CsiParameters.h"

#include <algorithm>
#include <cstdint>

namespace cobaltine {

class Terminal;

/// Keeps the cursor on the screen, or inside the scroll region in origin mode. Ends a pending wrap.
void restrictCursor(Terminal& terminal);

/// Counts from the top left of the screen, or in origin mode of the region and margins.
void setCursor(Terminal& terminal, std::int64_t col, std::int64_t row);

void cursorForward(Terminal& terminal, std::int64_t count);
void cursorBackward(Terminal& terminal, std::int64_t count);
/// Goes on in the line above when the program switched that on.
void reverseWrapBackward(Terminal& terminal, std::int64_t count);
bool wrapsBackward(const Terminal& terminal);
/// Called before the cursor's line changes: the program may have gone back to its beginning after a new
/// width.
void drawRowAnew(Terminal& terminal);

/// The first parameter as a count: nothing and 0 mean 1.
inline std::int64_t countOf(const CsiParameters& parameters) {
    return parameters.empty() ? 1 : std::max<std::int64_t>(parameters[0], 1);
}

/// A place as programs count it, from 1; a missing one is the first.
inline std::int64_t indexOf(const CsiParameters& parameters, std::size_t parameter) {
    return parameter < parameters.size() ? std::max<std::int64_t>(parameters[parameter] - 1, 0) : 0;
}

} // namespace cobaltine
