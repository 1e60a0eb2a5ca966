#pragma once

#include "platform/Color.h"

#include <optional>

namespace cobaltine {

/// The colours of a view while it paints one frame. The default is white text on black.
struct FrameAppearance {
    platform::Color effectiveForegroundColor{.red = 1, .green = 1, .blue = 1};
    platform::Color effectiveBackgroundColor{};
    platform::Color selectedTextBackgroundColor{
        .red = 0, .green = 0.6509803921568628, .blue = 0.6980392156862745};
    platform::Color selectedTextForegroundColor{};
    platform::Color caretColor{.red = 1, .green = 1, .blue = 1};
    platform::Color caretTextColor{};
    std::optional<platform::Color> linkColor;
    std::optional<platform::Color> linkUnderlineColor;
    std::optional<platform::Color> searchMatchBackgroundColor =
        platform::Color{.red = 1, .green = 0.84, .blue = 0.2};
    std::optional<platform::Color> searchMatchForegroundColor = platform::Color{};

    bool operator==(const FrameAppearance&) const = default;
};

} // namespace cobaltine
