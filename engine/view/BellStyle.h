#pragma once

#include <cstdint>

namespace cobaltine {

/// How a view answers a program's bell.
enum class BellStyle : std::uint8_t { none, sound, visual, soundAndVisual };

constexpr bool playsSound(BellStyle style) {
    return style == BellStyle::sound || style == BellStyle::soundAndVisual;
}
constexpr bool flashes(BellStyle style) {
    return style == BellStyle::visual || style == BellStyle::soundAndVisual;
}

} // namespace cobaltine
