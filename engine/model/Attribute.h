#pragma once

#include "platform/OptionSet.h"

#include <cstdint>
#include <optional>
#include <string>

namespace cobaltine {

enum class CharacterStyle : std::uint8_t {
    bold = 1,
    underline = 2,
    blink = 4,
    inverse = 8,
    invisible = 16,
    dim = 32,
    italic = 64,
    crossedOut = 128,
};
using CharacterStyles = platform::OptionSet<CharacterStyle>;

enum class UnderlineStyle : std::uint8_t { none, single, doubled, curly, dotted, dashed };

/// Colours and style of a cell. A new one is what a terminal starts with.
struct Attribute {
    /// An entry of the palette, a direct colour, or what the terminal uses when nothing was chosen.
    class Color {
      public:
        enum class Kind : std::uint8_t { defaultColor, defaultInvertedColor, ansi256, trueColor };

        constexpr Color() = default;
        static constexpr Color ansi256(std::uint8_t index) { return Color(Kind::ansi256, index); }
        static constexpr Color trueColor(std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
            return Color(Kind::trueColor, std::uint32_t{red} << 16 | std::uint32_t{green} << 8 | blue);
        }
        static const Color defaultColor;
        static const Color defaultInvertedColor;

        constexpr Kind kind() const { return static_cast<Kind>(code_ >> 24); }
        constexpr std::uint8_t index() const { return static_cast<std::uint8_t>(code_); }
        constexpr std::uint8_t red() const { return static_cast<std::uint8_t>(code_ >> 16); }
        constexpr std::uint8_t green() const { return static_cast<std::uint8_t>(code_ >> 8); }
        constexpr std::uint8_t blue() const { return static_cast<std::uint8_t>(code_); }

        /// 26 bits that no other colour has; 0 for the default colour.
        constexpr std::uint32_t code() const { return code_; }

        constexpr bool operator==(const Color&) const = default;

      private:
        constexpr Color(Kind kind, std::uint32_t value)
            : code_(static_cast<std::uint32_t>(kind) << 24 | value) {}

        std::uint32_t code_ = 0;
    };

    Color fg = {};
    Color bg = {};
    CharacterStyles style = {};
    UnderlineStyle underlineStyle = UnderlineStyle::none;
    std::optional<Color> underlineColor = {};

    constexpr bool operator==(const Attribute&) const = default;

    /// Like a new one, but with the inverted default background.
    static const Attribute empty;

    /// The parameters of the SGR sequence that sets this attribute from any other, and the whole sequence.
    std::string sgrParameters() const;
    std::string sgrSequence() const { return "\x1b[" + sgrParameters() + "m"; }
};

inline constexpr Attribute::Color Attribute::Color::defaultColor{};
inline constexpr Attribute::Color Attribute::Color::defaultInvertedColor{Kind::defaultInvertedColor, 0};
inline constexpr Attribute Attribute::empty{.bg = Color::defaultInvertedColor};

} // namespace cobaltine
