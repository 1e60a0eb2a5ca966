#pragma once

#include "engine/model/Bytes.h"
#include "engine/terminal/ControlString.h"
#include "engine/terminal/DcsHandler.h"

#include <memory>
#include <string_view>

namespace cobaltine {

class Terminal;

/// Observers hear of the command first, then the host's own handler or else the terminal's.
void routeOscString(Terminal& terminal, const OscCommand& command);
void routeApcString(Terminal& terminal, Bytes command);
/// None for a string that nobody wants.
std::unique_ptr<DcsHandler> makeDcsHandler(Terminal& terminal, std::string_view collect,
                                           const CsiParameters& parameters, char final);

} // namespace cobaltine
