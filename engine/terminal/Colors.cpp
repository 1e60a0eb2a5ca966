/*
 * Holds the setters for the terminal's colours and derives the 256-colour palette from the 16
 * installed ones. Under strategies other than xterm the palette also depends on foreground and
 * background, so changing either rebuilds it. Each setter stores the value before telling the
 * delegate, and a flag stops the call from going round in circles when the delegate writes back.
 */
#include "engine/terminal/Terminal.h"

namespace cobaltine {

void Terminal::installPalette(std::span<const Color> base) {
    // A base of any other size is ignored and the old palette stays.
    if (base.size() != 16) return;
    colors.installed.assign(base.begin(), base.end());
    rebuildAnsiPalette(false);
}

void Terminal::rebuildAnsiPalette(bool notifyDelegate) {
    const Ansi256PaletteStrategy strategy = options_.ansi256PaletteStrategy;
    colors.defaults =
        strategy == Ansi256PaletteStrategy::xterm
            ? Color::xtermAnsi256Palette(colors.installed)
            : Color::labAnsi256Palette(
                  colors.installed, {.background = colors.background,
                                     .foreground = colors.foreground,
                                     .harmonious = strategy == Ansi256PaletteStrategy::base16LabHarmonious});
    // Outside the program's turn its own changes are dropped; within it they are carried over from
    // the former palette below.
    if (!colors.isProgramsTurn) colors.changed.reset();
    std::vector<Color> former = std::exchange(colors.palette, colors.defaults);
    for (std::size_t index = 0; index < former.size(); ++index)
        if (colors.changed[index]) colors.palette[index] = former[index];
    if (notifyDelegate && delegate_) delegate_->colorChanged(*this, {});
}

void Terminal::setAnsi256PaletteStrategy(Ansi256PaletteStrategy strategy) {
    // The exchange yields the old strategy, so setting the same one again costs no rebuild.
    if (std::exchange(options_.ansi256PaletteStrategy, strategy) != strategy) rebuildAnsiPalette(true);
}

void Terminal::setForegroundColor(const Color& color) {
    changeDefaultColor(colors.foreground, color, &TerminalDelegate::setForegroundColor, isTellingForeground_);
}

void Terminal::setBackgroundColor(const Color& color) {
    changeDefaultColor(colors.background, color, &TerminalDelegate::setBackgroundColor, isTellingBackground_);
}

// If the delegate calls the setter again from within tell, the inner call stores its colour and
// returns. The outer call then rebuilds the palette once, from the colour stored last.
void Terminal::changeDefaultColor(Color& stored, const Color& color, TellColor tell, bool& isTelling) {
    stored = color;
    if (isTelling) return; // the delegate wrote back what it heard
    isTelling = true;
    if (delegate_) (delegate_->*tell)(*this, stored);
    isTelling = false;
    if (options_.ansi256PaletteStrategy != Ansi256PaletteStrategy::xterm) rebuildAnsiPalette(true);
}

void Terminal::setCursorColor(const std::optional<Color>& color) {
    colors.cursor = color;
    if (isTellingCursor_) return;
    isTellingCursor_ = true;
    if (delegate_) delegate_->setCursorColor(*this, colors.cursor);
    isTellingCursor_ = false;
}

} // namespace cobaltine
