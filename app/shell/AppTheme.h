#pragma once

#include "platform/Notifier.h"
#include "platform/Settings.h"

#include <QColor>
#include <QFont>
#include <optional>
#include <string>
#include <string_view>

namespace tidewell {

namespace setting {

/// "light" and "dark"; anything else follows the system.
inline const platform::Setting<std::string> appearance{"appearance", "system"};

} // namespace setting

/// The colours of one theme, by what they are for. Accent means water: what is open, chosen or has the focus.
struct ThemeColors {
    QColor ground, side, panel, input, line;
    QColor edge; ///< border of a tile
    QColor fieldBorder;
    QColor text1, text2, text3;
    QColor accent;
    QColor fill, fillEdge; ///< the main button
    QColor water;
    QColor seaFar, seaNear;
    QColor danger, success, waiting;
    QColor lamp, lampText;
    QColor scrim; ///< over the page while a panel is open
    QColor red, orange, green, blue, purple, grey;

    /// The colour of a server, by the tag in the vault.
    const QColor& server(std::string_view tag) const;

    static const ThemeColors light;
    static const ThemeColors dark;
};

/// In px at scale 1.
namespace size {

inline constexpr int control = 36; ///< button and field
inline constexpr int buttonPadding = 14;
inline constexpr int icon = 20;
inline constexpr int menuBar = 28;
inline constexpr int header = 64;
inline constexpr int ringRoom = 4; ///< of the header, so that the ring around the first card is whole
inline constexpr int sidebar = 232;
inline constexpr int panelRadius = 14;
inline constexpr int cardRadius = 10;
inline constexpr int radius = 8; ///< of buttons, fields and rows

} // namespace size

enum class TextSize { title = 20, body = 14, small = 12 };
enum class Weight { regular, bold };

/// The program's one look, which everything drawn by the program follows.
///
/// Widgets read `colors()` while they paint; Qt repaints them when the theme changes.
class AppTheme {
  public:
    explicit AppTheme(platform::Settings& settings);

    /// Whether the terminals' colours are to be dark, too.
    bool isEffectivelyDark() const;
    /// What the desktop says. Without an answer the palette that the program began with decides.
    void setSystemIsDark(std::optional<bool> isDark);

    /// Follows the setting and the system, and tells `changed`.
    void apply();
    platform::Notifier<> changed;

    /// Of the theme that was applied last.
    static const ThemeColors& colors();
    static bool isDark() { return &colors() == &ThemeColors::dark; }
    static QFont font(TextSize size, Weight weight = Weight::regular);

  private:
    platform::Settings& settings_;
    const bool beganDark_;
    std::optional<bool> systemIsDark_;
    platform::Subscription settingsChange_;
};

} // namespace tidewell
