// Control functions that are still to be built do nothing. Whoever builds one takes its line away here.

#include "engine/terminal/Printing.h"

namespace cobaltine {

// Printing.cpp, BasicControls.cpp, Scrolling.cpp
void printText(Terminal&, Bytes, std::size_t) {}
void printCell(Terminal&, PackedCell) {}
void wrapLine(Terminal&, BufferLine::WrapCause) {}

} // namespace cobaltine
