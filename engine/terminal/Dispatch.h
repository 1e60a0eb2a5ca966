#pragma once

#include "engine/terminal/CsiParameters.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace cobaltine {

class Terminal;

/// From a recognised control to the function behind it. What no row knows is ignored.
void executeControl(Terminal& terminal, std::uint8_t control);
void escDispatch(Terminal& terminal, std::string_view collect, char final);
void csiDispatch(Terminal& terminal, const CsiParameters& parameters, std::string_view collect, char final);

/// For messages: "[1, 2]".
std::string byteList(std::string_view bytes);
std::string parameterList(const CsiParameters& parameters);

} // namespace cobaltine
