#pragma once

#include <cstdint>

namespace cobaltine {

/// Who puts right-to-left text in order: the terminal, or the program itself.
enum class BidiSupportMode : std::uint8_t { implicit, explicitOrder };

enum class BidiDirection : std::uint8_t { leftToRight, rightToLeft };

/// Whether a view puts text in order as the terminal asks, or shows every row from left to right.
enum class BidiHostPolicy : std::uint8_t { respectTerminal, legacyLeftToRight };

/// How a line's text is laid out. Lines that continue it take it over.
struct BidiPresentationState {
    BidiSupportMode supportMode = BidiSupportMode::implicit;
    bool autodetectDirection = true;
    BidiDirection fallbackDirection = BidiDirection::leftToRight;
    bool boxMirroring = false; ///< box-drawing characters turn around in right-to-left text

    bool operator==(const BidiPresentationState&) const = default;
};

} // namespace cobaltine
