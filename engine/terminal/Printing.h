#pragma once

#include "engine/model/BufferLine.h"
#include "engine/model/Bytes.h"

#include <cstddef>

namespace cobaltine {

class Buffer;
class Terminal;

/// Puts text on the screen. `ascii` is the number of printable ASCII characters that it begins with.
void printText(Terminal& terminal, Bytes text, std::size_t ascii);

/// Prints one cell as it is, but for what the buffer adds to every cell.
void printCell(Terminal& terminal, PackedCell cell);

/// Takes the cursor to the start of the next line, as text does that goes on there.
void wrapLine(Terminal& terminal, BufferLine::WrapCause cause);

/// What insert mode does first: the text at the cursor makes room for a new cell. Right of the margin it
/// stays.
void shiftForInsertion(Buffer& buffer, std::int64_t count, PackedCell inserted);

} // namespace cobaltine
