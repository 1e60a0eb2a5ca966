#pragma once

namespace cobaltine {

class Terminal;

/// Whether the scalar, coming after others of its kind, always gets a cell of its own. True for most letters
/// and ideographs.
bool standsAlone(char32_t scalar);

/// Whether the scalar may continue a character that ends with the other one. Both are what cells hold.
bool mayJoin(char32_t previous, char32_t next);

/// Adds a scalar of 0, 1 or 2 columns to the character before the cursor, when it continues that one. False
/// when it doesn't, and is to get a cell of its own.
bool joinScalar(Terminal& terminal, char32_t scalar, int columns);

} // namespace cobaltine
