#include "engine/model/Color.h"

#include "platform/Text.h"

#include <algorithm>
#include <cmath>

namespace cobaltine {

namespace {

consteval Color::Base16 palette(std::array<std::uint32_t, 16> values) {
    Color::Base16 colors;
    for (std::size_t i = 0; i < colors.size(); ++i)
        colors[i] = Color::fromRgb8(values[i] >> 16, values[i] >> 8 & 0xFF, values[i] & 0xFF);
    return colors;
}

/// Exact for components of 8 bits. It is asked for with each colour that is painted.
double linear(double c) {
    static const auto table = [] {
        std::array<double, 257> values{}; // white has a neighbour, too
        for (std::size_t i = 0; i < values.size(); ++i) {
            const double v = static_cast<double>(i) / 255;
            values[i] = v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4);
        }
        return values;
    }();
    const double place = std::clamp(c, 0.0, 1.0) * 255;
    const auto below = static_cast<std::size_t>(place);
    return table[below] + (table[below + 1] - table[below]) * (place - static_cast<double>(below));
}
double fromLinear(double c) {
    return c <= 0.0031308 ? 12.92 * c : 1.055 * std::pow(c, 1 / 2.4) - 0.055;
}

/// CIELAB with the white of D65.
struct LabColor {
    double l = 0;
    double a = 0;
    double b = 0;

    explicit LabColor(const Color& color) {
        const auto component = [](std::uint16_t v) { return linear(std::round(v / 65535.0 * 255) / 255); };
        const double r = component(color.red);
        const double g = component(color.green);
        const double bl = component(color.blue);
        const auto f = [](double t) { return t > 0.008856 ? std::cbrt(t) : 7.787 * t + 16.0 / 116; };
        const double fx = f((0.4124564 * r + 0.3575761 * g + 0.1804375 * bl) / whiteX);
        const double fy = f(0.2126729 * r + 0.7151522 * g + 0.072175 * bl);
        const double fz = f((0.0193339 * r + 0.119192 * g + 0.9503041 * bl) / whiteZ);
        l = 116 * fy - 16;
        a = 500 * (fx - fy);
        b = 200 * (fy - fz);
    }
    LabColor(double lightness, double redness, double yellowness) : l(lightness), a(redness), b(yellowness) {}

    Color color() const {
        const auto inverse = [](double f) {
            const double cube = f * f * f;
            return cube > 0.008856 ? cube : (f - 16.0 / 116) / 7.787;
        };
        const double fy = (l + 16) / 116;
        const double x = inverse(fy + a / 500) * whiteX;
        const double y = inverse(fy);
        const double z = inverse(fy - b / 200) * whiteZ;
        const auto component = [](double value) {
            const double c = fromLinear(value);
            return c >= 1 ? 255u : static_cast<unsigned>(std::max(c, 0.0) * 255 + 0.5);
        };
        return Color::fromRgb8(component(3.2404542 * x - 1.5371385 * y - 0.4985314 * z),
                               component(-0.969266 * x + 1.8760108 * y + 0.041556 * z),
                               component(0.0556434 * x - 0.2040259 * y + 1.0572252 * z));
    }

    static constexpr double whiteX = 0.95047;
    static constexpr double whiteZ = 1.08883;
};

LabColor lerp(const LabColor& from, const LabColor& to, double t) {
    return {from.l + (to.l - from.l) * t, from.a + (to.a - from.a) * t, from.b + (to.b - from.b) * t};
}

std::optional<unsigned> hexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return std::nullopt;
}

bool isHex(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return hexDigit(c).has_value(); });
}

std::uint16_t scaled(unsigned value, std::size_t digits) {
    switch (digits) {
    case 1: return static_cast<std::uint16_t>(value * 0x1010);
    case 2: return static_cast<std::uint16_t>(std::min(value, 255u) * 257);
    case 3: return static_cast<std::uint16_t>(value << 4 | value >> 4);
    default: return static_cast<std::uint16_t>(value);
    }
}

/// The hexadecimal digits at the start of the text.
unsigned leadingHex(std::string_view text) {
    unsigned value = 0;
    for (const char c : text) {
        const std::optional<unsigned> digit = hexDigit(c);
        if (!digit) break;
        value = value << 4 | *digit;
    }
    return value;
}

std::optional<Color> parseHash(std::string_view digits) {
    if (digits.empty() || digits.size() % 3 != 0 || digits.size() > 12) return std::nullopt;
    const std::size_t each = digits.size() / 3;
    const auto component = [&](std::size_t i) {
        return scaled(leadingHex(digits.substr(i * each, each)), each);
    };
    return Color{component(0), component(1), component(2)};
}

struct Component {
    unsigned value = 0;
    std::size_t digits = 0;
};

/// Takes up to four digits and what separates them from the next component.
Component takeComponent(std::string_view& text) {
    constexpr std::size_t maxDigits = 4;
    Component component;
    while (!text.empty() && component.digits < maxDigits) {
        const std::optional<unsigned> digit = hexDigit(text.front());
        text.remove_prefix(1);
        if (!digit) break;
        component.value = component.value << 4 | *digit;
        ++component.digits;
    }
    if (text.starts_with('/')) text.remove_prefix(1);
    return component;
}

double luminance(const platform::Color& color) {
    return 0.2126 * linear(color.red) + 0.7152 * linear(color.green) + 0.0722 * linear(color.blue);
}

/// Of two luminances.
double contrast(double one, double other) {
    return (std::max(one, other) + 0.05) / (std::min(one, other) + 0.05);
}

platform::Color mix(const platform::Color& from, double grey, double t) {
    const auto mixed = [&](double c) { return c + (grey - c) * t; };
    return {mixed(from.red), mixed(from.green), mixed(from.blue), from.alpha};
}

/// The colour on the way to the grey that has the luminance.
platform::Color withLuminance(double wanted, const platform::Color& from, double grey) {
    double t = 0;
    double step = 1;
    for (int i = 0; i < 7; ++i) {
        step /= 2;
        const bool isBefore = (luminance(mix(from, grey, t + step)) < wanted) == (grey == 1);
        t += isBefore ? step : 0;
    }
    // Over so short a step it changes evenly.
    const double start = luminance(mix(from, grey, t));
    const double end = luminance(mix(from, grey, t + step));
    return mix(from, grey, t + step * (wanted - start) / (end - start));
}

} // namespace

constexpr Color::Base16 Color::defaultInstalledColors =
    palette({0x000000, 0x990001, 0x00a603, 0x999900, 0x0300b2, 0xb200b2, 0x00a5b2, 0xbfbfbf, //
             0x8a898a, 0xe50001, 0x00d800, 0xe5e500, 0x0700fe, 0xe500e5, 0x00e5e5, 0xe5e5e5});
constexpr Color::Base16 Color::xtermColors =
    palette({0x000000, 0xcd0000, 0x00cd00, 0xcdcd00, 0x0000ee, 0xcd00cd, 0x00cdcd, 0xe5e5e5, //
             0x7f7f7f, 0xff0000, 0x00ff00, 0xffff00, 0x5c5cff, 0xff00ff, 0x00ffff, 0xffffff});
constexpr Color::Base16 Color::vgaColors =
    palette({0x000000, 0xaa0000, 0x00aa00, 0xaa5500, 0x0000aa, 0xaa00aa, 0x00aaaa, 0xaaaaaa, //
             0x555555, 0xff5555, 0x55ff55, 0xffff55, 0x5555ff, 0xff55ff, 0x55ffff, 0xffffff});
constexpr Color::Base16 Color::terminalAppColors =
    palette({0x000000, 0xc23621, 0x25bc24, 0xadad27, 0x492ee1, 0xd338d3, 0x33bbc8, 0xcbcccd, //
             0x818383, 0xfc391f, 0x31e722, 0xeaec23, 0x5833ff, 0xf935f8, 0x14f0f0, 0xe9ebeb});
constexpr Color::Base16 Color::paleColors =
    palette({0x2e3436, 0xcc0000, 0x4e9a06, 0xc4a000, 0x3465a4, 0x75507b, 0x06989a, 0xd3d7cf, //
             0x555753, 0xef2929, 0x8ae234, 0xfce94f, 0x729fcf, 0xad7fa8, 0x34e2e2, 0xeeeeec});

Color Color::fromPlatform(const platform::Color& color) {
    const auto component = [](double c) {
        return static_cast<std::uint16_t>(std::clamp(c, 0.0, 1.0) * 65535);
    };
    return {component(color.red), component(color.green), component(color.blue)};
}

platform::Color Color::platformColor() const {
    return {red / 65535.0, green / 65535.0, blue / 65535.0, 1};
}

std::string Color::formatted() const {
    return platform::formatted("rgb:%04x/%04x/%04x", red, green, blue);
}

std::optional<Color> Color::parse(std::string_view text) {
    if (text.starts_with('#')) return isHex(text.substr(1)) ? parseLenient(text) : std::nullopt;
    if (!text.starts_with("rgb:")) return std::nullopt;
    std::string_view rest = text.substr(4);
    for (int i = 0; i < 3; ++i) {
        const std::size_t length = std::min(rest.find('/'), rest.size());
        if (length < 1 || length > 4 || !isHex(rest.substr(0, length))) return std::nullopt;
        if ((length == rest.size()) != (i == 2))
            return std::nullopt; // three components, no fewer and no more
        rest.remove_prefix(std::min(length + 1, rest.size()));
    }
    return parseLenient(text);
}

std::optional<Color> Color::parseLenient(std::string_view text) {
    if (text.starts_with('#')) return parseHash(text.substr(1));
    if (!text.starts_with("rgb:")) return std::nullopt;
    text.remove_prefix(4);
    const Component r = takeComponent(text);
    const Component g = takeComponent(text);
    const Component b = takeComponent(text);
    const std::size_t digits = std::max({r.digits, g.digits, b.digits});
    if (digits == 0) return std::nullopt;
    return Color{scaled(r.value, digits), scaled(g.value, digits), scaled(b.value, digits)};
}

std::vector<Color> Color::xtermAnsi256Palette(std::span<const Color> base) {
    constexpr std::array<unsigned, 6> levels{0, 95, 135, 175, 215, 255};
    std::vector<Color> colors(base.begin(), base.end());
    for (std::size_t i = 0; i < 216; ++i)
        colors.push_back(fromRgb8(levels[i / 36], levels[i / 6 % 6], levels[i % 6]));
    for (unsigned grey = 8; grey <= 238; grey += 10) colors.push_back(fromRgb8(grey, grey, grey));
    return colors;
}

std::vector<Color> Color::labAnsi256Palette(std::span<const Color> base, const LabPalette& palette) {
    if (base.size() < 8) return xtermAnsi256Palette(base);
    std::vector<LabColor> corners;
    for (const Color& color : base.first(8)) corners.emplace_back(color);
    corners[0] = LabColor(palette.background.value_or(base[0]));
    corners[7] = LabColor(palette.foreground.value_or(base[7]));
    if (corners[7].l < corners[0].l && !palette.harmonious) std::swap(corners[0], corners[7]);

    std::vector<Color> colors(base.begin(), base.end());
    for (int i = 0; i < 216; ++i) {
        const double r = i / 36 / 5.0;
        const double g = i / 6 % 6 / 5.0;
        const double b = i % 6 / 5.0;
        const LabColor near = lerp(lerp(corners[0], corners[1], r), lerp(corners[2], corners[3], r), g);
        const LabColor far = lerp(lerp(corners[4], corners[5], r), lerp(corners[6], corners[7], r), g);
        colors.push_back(lerp(near, far, b).color());
    }
    for (int grey = 1; grey <= 24; ++grey)
        colors.push_back(lerp(corners[0], corners[7], grey / 25.0).color());
    return colors;
}

platform::Color withMinimumContrast(const platform::Color& foreground, double ratio,
                                    const platform::Color& background) {
    if (ratio <= 1) return foreground;
    const double own = luminance(foreground);
    const double behind = luminance(background);
    if (contrast(own, behind) >= ratio) return foreground;
    double grey = own <= behind ? 0 : 1;
    if (contrast(grey, behind) < ratio && contrast(1 - grey, behind) > contrast(grey, behind))
        grey = 1 - grey;
    if (contrast(grey, behind) < ratio) return mix(foreground, grey, 1);
    const double wanted = (behind + 0.05) * (grey == 0 ? 1 / ratio : ratio) - 0.05;
    return withLuminance(wanted, foreground, grey);
}

} // namespace cobaltine
