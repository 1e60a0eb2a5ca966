#pragma once

#include "engine/terminal/ControlFunctions.h"

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace cobaltine {

class Terminal;

/// From a recognised control to the function behind it. What no row knows is ignored.
extern const std::array<EscFunction*, 256> controlFunctions;
inline void executeControl(Terminal& terminal, std::uint8_t control) {
    controlFunctions[control](terminal);
}

void escDispatch(Terminal& terminal, std::string_view collect, char final);

/// The functions of the sequences that collected nothing, by the final byte: nearly all that programs send.
extern const std::array<CsiFunction*, 128> plainSequences;
void dispatchRareCsi(Terminal& terminal, const CsiParameters& parameters, std::string_view collect,
                     char final);
inline void csiDispatch(Terminal& terminal, const CsiParameters& parameters, std::string_view collect,
                        char final) {
    CsiFunction* const plain = plainSequences[static_cast<std::size_t>(final) & 127];
    if (collect.empty() && plain) return plain(terminal, parameters, collect);
    dispatchRareCsi(terminal, parameters, collect, final);
}

/// For messages: "[1, 2]".
std::string byteList(std::string_view bytes);
std::string parameterList(const CsiParameters& parameters);

} // namespace cobaltine
