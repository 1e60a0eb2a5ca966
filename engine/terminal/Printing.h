#pragma once

#include "engine/model/Bytes.h"

#include <cstddef>

namespace cobaltine {

class Terminal;

/// Puts text on the screen. `ascii` is the number of printable ASCII characters that it begins with.
void printText(Terminal& terminal, Bytes text, std::size_t ascii);

} // namespace cobaltine
