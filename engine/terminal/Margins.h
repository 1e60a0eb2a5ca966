#pragma once

#include "engine/terminal/CursorStyle.h"

namespace cobaltine {

class Buffer;
class Terminal;

/// The whole screen scrolls again.
void resetMargins(Buffer& buffer);

/// DECSTR: modes, margins and attributes as at the start; screen, cursor and what is on it stay.
void softReset(Terminal& terminal);

void setCursorStyle(Terminal& terminal, CursorStyle style);

} // namespace cobaltine
