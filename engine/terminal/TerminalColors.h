#pragma once

#include "engine/model/Color.h"

#include <bitset>
#include <optional>
#include <vector>

namespace cobaltine {

enum class TerminalColorScheme { dark, light };

/// The colours of a terminal. They change through the terminal, which tells its host.
struct TerminalColors {
    std::vector<Color> installed; ///< the 16 base colours
    std::vector<Color> defaults;  ///< the 256 made of them
    std::vector<Color> palette;   ///< the same, with what programs changed
    std::bitset<256> changed;     ///< which those are
    /// A program is changing the text's colour or the ground. What it chose for the palette stays.
    bool isProgramsTurn = false;

    Color foreground = Color::defaultForeground;
    Color background = Color::defaultBackground;
    std::optional<Color> cursor;     ///< none: the host's
    std::optional<Color> hostCursor; ///< none: the text's

    TerminalColorScheme scheme = TerminalColorScheme::dark;

    /// A default colour that a program replaced, with the host's own to go back to.
    struct Override {
        Color host;
        Color program;
    };
    std::optional<Override> foregroundOverride;
    std::optional<Override> backgroundOverride;
};

} // namespace cobaltine
