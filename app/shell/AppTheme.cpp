/*
 * Holds the theme in force and passes it to Qt and to the program's own painting. The setting
 * comes first, then the desktop's answer, then the palette found at the start; apply() points
 * `current` at the table that results, sets Qt's palettes and tells `changed`. A change of the
 * setting and setSystemIsDark both lead there. The constructor sets style and font but does not
 * apply, so the choice takes effect with the first apply().
 */
#include "app/shell/AppTheme.h"

#include "app/shell/AppStyle.h"

#include <QApplication>
#include <QPalette>
#include <QToolTip>

namespace tidewell {

namespace {

// Begins with the light table, so that colors() has an answer before the first apply().
const ThemeColors* current = &ThemeColors::light;

QPalette palette(const ThemeColors& colors) {
    QPalette palette;
    palette.setColor(QPalette::Window, colors.ground);
    palette.setColor(QPalette::WindowText, colors.text1);
    palette.setColor(QPalette::Base, colors.input);
    palette.setColor(QPalette::AlternateBase, colors.panel);
    palette.setColor(QPalette::Text, colors.text1);
    palette.setColor(QPalette::PlaceholderText, colors.text3);
    palette.setColor(QPalette::Button, colors.panel);
    palette.setColor(QPalette::ButtonText, colors.text1);
    palette.setColor(QPalette::BrightText, colors.danger);
    palette.setColor(QPalette::ToolTipBase, colors.panel);
    palette.setColor(QPalette::ToolTipText, colors.text1);
    palette.setColor(QPalette::Highlight, colors.water);
    palette.setColor(QPalette::HighlightedText, colors.text1);
    palette.setColor(QPalette::Link, colors.accent);
    palette.setColor(QPalette::LinkVisited, colors.accent);
    palette.setColor(QPalette::Light, colors.panel);
    palette.setColor(QPalette::Midlight, colors.line);
    palette.setColor(QPalette::Mid, colors.edge);
    palette.setColor(QPalette::Dark, colors.fieldBorder);
    // Has to follow the calls above: without a group setColor writes to all groups and would
    // overwrite the disabled ones.
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, colors.text3);
    return palette;
}

} // namespace

// A plain number gives an opaque colour, so scrim needs the form with four values: an alpha of 87
// of 255 covers about a third.
const ThemeColors ThemeColors::light{
    .ground = 0xF4F0E8,
    .side = 0xE9E3D7,
    .panel = 0xFFFDF9,
    .input = 0xFFFFFF,
    .line = 0xDCD4C5,
    .edge = 0xCDC3B1,
    .fieldBorder = 0x8A8375,
    .text1 = 0x20282B,
    .text2 = 0x4E5658,
    .text3 = 0x5D6365,
    .accent = 0x0B656E,
    .fill = 0x0B656E,
    .fillEdge = 0x084750,
    .water = 0xD3E8E7,
    .seaFar = 0xDCEBE8,
    .seaNear = 0xB9DBD9,
    .danger = 0xA93226,
    .success = 0x2A6F41,
    .waiting = 0xBC6C14,
    .lamp = 0xFBE8C2,
    .lampText = 0x744700,
    .scrim = QColor(0x0E, 0x34, 0x3C, 87),
    .red = 0xC4473B,
    .orange = 0xC87518,
    .green = 0x4B9355,
    .blue = 0x3176BA,
    .purple = 0x8059B0,
    .grey = 0x858B87,
};

const ThemeColors ThemeColors::dark{
    .ground = 0x181D21,
    .side = 0x13181B,
    .panel = 0x232A2F,
    .input = 0x1A2024,
    .line = 0x353F45,
    .edge = 0x3D484F,
    .fieldBorder = 0x74828A,
    .text1 = 0xEFEBE3,
    .text2 = 0xB9BFBF,
    .text3 = 0xA6AFB0,
    .accent = 0x63C5C7,
    .fill = 0x1B7780,
    .fillEdge = 0x0F4F56,
    .water = 0x20444A,
    .seaFar = 0x1B2F35,
    .seaNear = 0x163F46,
    .danger = 0xF08A7C,
    .success = 0x7CC592,
    .waiting = 0xE59B4C,
    .lamp = 0x4A3A1C,
    .lampText = 0xF5CB7F,
    .scrim = QColor(0, 0, 0, 128),
    .red = 0xDD6A5D,
    .orange = 0xE59B4C,
    .green = 0x6BB175,
    .blue = 0x5B9BDC,
    .purple = 0xA585D6,
    .grey = 0x7E898E,
};

// No tag gives grey, and a tag that is not known gives the accent. The reference points into this
// theme, so ask again after a change.
const QColor& ThemeColors::server(std::string_view tag) const {
    if (tag.empty()) return grey;
    if (tag == "red") return red;
    if (tag == "orange") return orange;
    if (tag == "green") return green;
    if (tag == "blue") return blue;
    if (tag == "purple") return purple;
    return accent;
}

AppTheme::AppTheme(platform::Settings& settings)
    : settings_(settings),
      beganDark_(QApplication::palette().color(QPalette::Window).lightness() < 128),
      settingsChange_(settings.changed.subscribe([this](std::string_view key) {
          if (key == setting::appearance.key) apply();
      })) {
    QApplication::setStyle(new AppStyle);
    QApplication::setFont(font(TextSize::body));
}

bool AppTheme::isEffectivelyDark() const {
    const std::string appearance = settings_[setting::appearance];
    if (appearance == "dark") return true;
    if (appearance == "light") return false;
    return systemIsDark_.value_or(beganDark_);
}

// The same answer again does nothing. A new one applies even when the setting decides alone; the
// theme then stays, but `changed` is told.
void AppTheme::setSystemIsDark(std::optional<bool> isDark) {
    if (isDark == systemIsDark_) return;
    systemIsDark_ = isDark;
    apply();
}

// `current` moves first, because setting the palette makes widgets repaint, and they read
// colors(). Listeners come last and find everything new. Tool tips have a palette of their own.
void AppTheme::apply() {
    current = isEffectivelyDark() ? &ThemeColors::dark : &ThemeColors::light;
    QApplication::setPalette(palette(*current));
    QToolTip::setPalette(QApplication::palette());
    changed.notify();
}

const ThemeColors& AppTheme::colors() {
    return *current;
}

// Keeps the family of the application's font and changes size and weight; the value of the enum is
// the size in px.
QFont AppTheme::font(TextSize size, Weight weight) {
    QFont font = QApplication::font();
    font.setPixelSize(static_cast<int>(size));
    font.setBold(weight == Weight::bold);
    return font;
}

} // namespace tidewell
