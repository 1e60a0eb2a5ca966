#pragma once

#include "platform/OptionSet.h"

#include <cstdint>

namespace cobaltine {

/// What a program asked of the kitty keyboard protocol.
enum class KittyKeyboardFlag : std::uint8_t {
    disambiguate = 1,
    reportEvents = 2,
    reportAlternates = 4,
    reportAllKeys = 8,
    reportText = 16,
};
using KittyKeyboardFlags = platform::OptionSet<KittyKeyboardFlag>;

} // namespace cobaltine
