#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <string_view>

namespace cobaltine {

enum class CursorStyle { blinkBlock, steadyBlock, blinkUnderline, steadyUnderline, blinkBar, steadyBar };

struct CursorStyleNames {
    std::string_view tagName; ///< in settings
    std::string_view displayName;
};

inline constexpr std::array<CursorStyleNames, 6> cursorStyleNames{{
    {"blinkBlock", "Blinking Block"},
    {"steadyBlock", "Steady Block"},
    {"blinkUnderline", "Blinking Underline"},
    {"steadyUnderline", "Steady Underline"},
    {"blinkBar", "Blinking Bar"},
    {"steadyBar", "Steady Bar"},
}};

constexpr const CursorStyleNames& names(CursorStyle style) {
    return cursorStyleNames[static_cast<std::size_t>(style)];
}

constexpr std::optional<CursorStyle> cursorStyle(std::string_view tagName) {
    for (std::size_t i = 0; i < cursorStyleNames.size(); ++i)
        if (cursorStyleNames[i].tagName == tagName) return static_cast<CursorStyle>(i);
    return std::nullopt;
}

} // namespace cobaltine
