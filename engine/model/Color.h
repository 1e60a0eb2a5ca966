#pragma once

#include "platform/Color.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

struct LabPalette;

/// A palette colour with 16 bits for each component.
struct Color {
    std::uint16_t red = 0;
    std::uint16_t green = 0;
    std::uint16_t blue = 0;

    bool operator==(const Color&) const = default;

    /// Components of 8 bits; larger ones count as 255.
    static constexpr Color fromRgb8(unsigned red8, unsigned green8, unsigned blue8) {
        const auto widened = [](unsigned v) { return static_cast<std::uint16_t>((v < 255 ? v : 255) * 257); };
        return {widened(red8), widened(green8), widened(blue8)};
    }
    static Color fromPlatform(const platform::Color& color);
    platform::Color platformColor() const;

    /// "rgb:" and four hexadecimal digits a component.
    std::string formatted() const;

    /// For hosts: "#" or "rgb:" with well-formed components, nothing else.
    static std::optional<Color> parse(std::string_view text);
    /// For requests of programs, which get the benefit of the doubt in every component.
    static std::optional<Color> parseLenient(std::string_view text);

    static const Color defaultForeground;
    static const Color defaultBackground;

    using Base16 = std::array<Color, 16>;
    static const Base16 defaultInstalledColors;
    static const Base16 xtermColors;
    static const Base16 vgaColors;
    static const Base16 terminalAppColors; ///< what a terminal starts with
    static const Base16 paleColors;

    /// The base colours, then the 6 x 6 x 6 cube and 24 greys of fixed values.
    static std::vector<Color> xtermAnsi256Palette(std::span<const Color> base);

    /// The same order, with cube and greys mixed from the base colours in CIELAB.
    static std::vector<Color> labAnsi256Palette(std::span<const Color> base, const LabPalette& palette);
};

struct LabPalette {
    std::optional<Color> background; ///< in place of the first base colour
    std::optional<Color> foreground; ///< in place of the eighth
    /// Runs the cube from the background to the foreground, also where that is from light to dark.
    bool harmonious = false;
};

inline constexpr Color Color::defaultForeground{0x8A3D, 0x8A3D, 0x8A3D};
inline constexpr Color Color::defaultBackground{0, 0, 0};

/// How the 240 colours above the base colours are made.
enum class Ansi256PaletteStrategy { xterm, base16Lab, base16LabHarmonious };

/// The foreground, moved towards black or white as far as needed for its contrast with the background to
/// reach the ratio.
platform::Color withMinimumContrast(const platform::Color& foreground, double ratio,
                                    const platform::Color& background);

} // namespace cobaltine
