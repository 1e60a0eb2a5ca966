#include "app/sessions/TerminalColors.h"

#include "app/shell/AppTheme.h"
#include "engine/view/AppearanceSettings.h"
#include "engine/view/TerminalView.h"

namespace tidewell {

namespace {

/// Programs choose their colours for a ground that they can't see.
constexpr double leastContrast = 4.5;

platform::Color engineColor(const QColor& color) {
    return {.red = color.redF(), .green = color.greenF(), .blue = color.blueF()};
}

} // namespace

const TerminalColors& TerminalColors::present() {
    static const TerminalColors dark{
        .background = QColor::fromRgbF(0.11F, 0.12F, 0.14F),
        .foreground = QColor::fromRgbF(0.9F, 0.9F, 0.9F),
        .caret = QColor(0x40, 0xC8, 0xE0), // teal
    };
    static const TerminalColors light{
        .background = QColor::fromRgbF(0.98F, 0.98F, 0.97F),
        .foreground = QColor::fromRgbF(0.13F, 0.13F, 0.13F),
        .caret = QColor(0x00, 0x7A, 0xFF), // blue
    };
    return AppTheme::isDark() ? dark : light;
}

void TerminalColors::applyTo(cobaltine::TerminalView& view) const {
    view.setNativeForegroundColor(engineColor(foreground));
    view.setNativeBackgroundColor(engineColor(background));
    view.setCaretColor(engineColor(caret));
    view.setProgressBarColor(engineColor(AppTheme::colors().accent));
    cobaltine::AppearanceSettings appearance = view.appearanceSettings();
    appearance.minimumContrastRatio = leastContrast;
    view.setAppearanceSettings(appearance);
}

} // namespace tidewell
