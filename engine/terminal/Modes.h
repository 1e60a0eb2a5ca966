#pragma once

#include <cstdint>

namespace cobaltine {

class Terminal;

/// Sets or resets a private mode with all that hangs on it.
void applyDECPrivateMode(Terminal& terminal, std::int64_t mode, bool on);

} // namespace cobaltine
