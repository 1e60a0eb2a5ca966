#include "engine/view/ViewColors.h"

#include "engine/reports/OscServices.h"
#include "engine/view/PaletteColor.h"
#include "engine/view/TerminalViewParts.h"

#include <algorithm>
#include <utility>

namespace cobaltine {

namespace {

/// Whether dark text belongs on it.
bool isLight(const Color& color) {
    return 0.299 * color.red + 0.587 * color.green + 0.114 * color.blue > 0.5 * 0xFFFF;
}

double checkedOpacity(double opacity) {
    return opacity < 1 ? std::max(opacity, 0.0) : 1;
}

} // namespace

platform::Color ViewColors::foreground() const {
    return parts_.delegate.colors().foreground.platformColor();
}

void ViewColors::setForeground(const platform::Color& color) {
    parts_.locked([&](Terminal& terminal) {
        terminal.colors.foregroundOverride.reset();
        terminal.setForegroundColor(Color::fromPlatform(color));
    });
}

platform::Color ViewColors::background() const {
    platform::Color color = parts_.delegate.colors().background.platformColor();
    color.alpha = opacity_;
    return color;
}

/// Programs that follow light and dark hear of the change.
void ViewColors::setBackground(const platform::Color& color) {
    opacity_ = checkedOpacity(color.alpha);
    const Color ground = Color::fromPlatform(color);
    const auto scheme = isLight(ground) ? TerminalColorScheme::light : TerminalColorScheme::dark;
    parts_.locked([&](Terminal& terminal) {
        terminal.colors.backgroundOverride.reset();
        terminal.setBackgroundColor(ground);
        updateColorScheme(terminal, scheme, terminal.colors.scheme != scheme);
    });
}

void ViewColors::setOpacity(double opacity) {
    opacity_ = checkedOpacity(opacity);
    parts_.frames.request();
}

platform::Color ViewColors::caret() const {
    if (const auto programs = parts_.delegate.colors().cursor) return programs->platformColor();
    return caret_.value_or(paletteColor(parts_.view, QPalette::Highlight));
}

void ViewColors::setCaret(const platform::Color& color) {
    caret_ = color;
    parts_.locked([&](Terminal& terminal) {
        terminal.colors.hostCursor = Color::fromPlatform(color);
        terminal.setCursorColor({});
    });
}

void ViewColors::setCaretText(const std::optional<platform::Color>& color) {
    caretText_ = color;
    parts_.frames.request();
}

void ViewColors::fill(FrameAppearance& appearance) const {
    const TerminalColorsInUse inUse = parts_.delegate.colors();
    platform::Color text = inUse.foreground.platformColor();
    platform::Color ground = inUse.background.platformColor();
    if (parts_.view.window()->testAttribute(Qt::WA_TranslucentBackground)) ground.alpha = opacity_;
    if (inUse.areReversed) std::swap(text, ground);
    appearance.effectiveForegroundColor = text;
    appearance.effectiveBackgroundColor = ground;
    appearance.caretColor = inUse.cursor ? inUse.cursor->platformColor() : caret_.value_or(text);
    appearance.caretTextColor = caretText_.value_or(ground);
}

} // namespace cobaltine
