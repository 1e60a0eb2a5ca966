#include "engine/model/CommonColors.h"

namespace cobaltine {

namespace {

Attribute::Color rounded(Attribute::Color color) {
    if (color.kind() != Attribute::Color::Kind::trueColor) return color;
    const auto step = [](int channel) { return static_cast<std::uint8_t>((channel + 42) / 85 * 85); };
    return Attribute::Color::trueColor(step(color.red()), step(color.green()), step(color.blue()));
}

} // namespace

Attribute inCommonColors(Attribute attribute) {
    attribute.fg = rounded(attribute.fg);
    attribute.bg = rounded(attribute.bg);
    if (attribute.underlineColor) attribute.underlineColor = rounded(*attribute.underlineColor);
    return attribute;
}

} // namespace cobaltine
