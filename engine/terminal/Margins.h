#pragma once

namespace cobaltine {

class Buffer;
class Terminal;

/// The whole screen scrolls again.
void resetMargins(Buffer& buffer);

/// DECSTR: modes, margins and attributes as at the start; screen, cursor and what is on it stay.
void softReset(Terminal& terminal);

} // namespace cobaltine
