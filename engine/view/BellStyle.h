#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

namespace cobaltine {

/// How a view answers a program's bell.
enum class BellStyle : std::uint8_t { none, sound, visual, soundAndVisual };

constexpr bool playsSound(BellStyle style) {
    return style == BellStyle::sound || style == BellStyle::soundAndVisual;
}
constexpr bool flashes(BellStyle style) {
    return style == BellStyle::visual || style == BellStyle::soundAndVisual;
}

struct BellStyleNames {
    std::string_view tagName; ///< in settings
    std::string_view displayName;
};

inline constexpr std::array<BellStyleNames, 4> bellStyleNames{{
    {"none", "None"},
    {"sound", "Sound"},
    {"visual", "Visual"},
    {"soundAndVisual", "Sound and Visual"},
}};

constexpr const BellStyleNames& names(BellStyle style) {
    return bellStyleNames[static_cast<std::size_t>(style)];
}

constexpr std::optional<BellStyle> bellStyle(std::string_view tagName) {
    for (std::size_t i = 0; i < bellStyleNames.size(); ++i)
        if (bellStyleNames[i].tagName == tagName) return static_cast<BellStyle>(i);
    return std::nullopt;
}

} // namespace cobaltine
