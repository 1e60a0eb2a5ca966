#include "engine/frames/TerminalExternalFrame.h"

namespace cobaltine {

std::vector<Color> TerminalExternalFrame::makePalette(std::span<const Color> ansiColors,
                                                      Ansi256PaletteStrategy strategy,
                                                      const std::optional<Color>& foreground,
                                                      const std::optional<Color>& background) {
    const auto base = ansiColors.size() == 16 ? ansiColors : std::span<const Color>(Color::terminalAppColors);
    if (strategy == Ansi256PaletteStrategy::xterm) return Color::xtermAnsi256Palette(base);
    return Color::labAnsi256Palette(base,
                                    {.background = background,
                                     .foreground = foreground,
                                     .harmonious = strategy == Ansi256PaletteStrategy::base16LabHarmonious});
}

} // namespace cobaltine
