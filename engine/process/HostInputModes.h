#pragma once

#include "engine/process/TerminalKeyboardModes.h"

#include <cstdint>

namespace cobaltine {

class Terminal;

/// What a host must know to turn input into bytes, in one word that any language can pass on:
///
///     bit 0  application cursor keys    bits 8-12  kitty keyboard flags of the screen that is shown
///         1  application keypad             16     Backspace sends 08
///         2  bracketed paste
///         3  paste events
std::uint32_t hostInputModes(const Terminal& terminal);

TerminalKeyboardModes keyboardModes(std::uint32_t hostInputModes);

} // namespace cobaltine
