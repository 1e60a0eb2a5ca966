#pragma once

#include <cstdint>

namespace cobaltine {

class Terminal;

/// Sets or resets a private mode with all that hangs on it. False when there is no such mode.
bool applyDECPrivateMode(Terminal& terminal, std::int64_t mode, bool on);

} // namespace cobaltine
