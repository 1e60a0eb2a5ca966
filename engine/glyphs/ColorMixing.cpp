/*
 * Mixes two colours channel by channel, by opacity or half and half.
 */
#include "engine/glyphs/ColorMixing.h"

namespace cobaltine {

platform::Color composited(const platform::Color& top, const platform::Color& bottom) {
    // The lower colour counts only as far as the upper lets it through: 0.5 over an opaque one
    // leaves 0.5, and alpha is 1.
    const double shown = (1 - top.alpha) * bottom.alpha;
    const double alpha = top.alpha + shown;
    // Two fully clear colours would divide by zero below.
    if (top.alpha >= 1 || alpha <= 0) return top;
    const auto mixed = [&](double above, double below) {
        return (above * top.alpha + below * shown) / alpha;
    };
    return {.red = mixed(top.red, bottom.red),
            .green = mixed(top.green, bottom.green),
            .blue = mixed(top.blue, bottom.blue),
            .alpha = alpha};
}

platform::Color averaged(const platform::Color& color, const platform::Color& other) {
    return {.red = (color.red + other.red) / 2,
            .green = (color.green + other.green) / 2,
            .blue = (color.blue + other.blue) / 2,
            .alpha = color.alpha};
}

} // namespace cobaltine
