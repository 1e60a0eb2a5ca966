#include "engine/model/CharData.h"

#include "engine/model/CellArena.h"

namespace cobaltine {

namespace {

WidthState widthState(int width) {
    if (width == 2) return WidthState::wide;
    return width == 0 ? WidthState::spacerTail : WidthState::narrow;
}

} // namespace

CharData CharData::character(char32_t code, int width, const Attribute& attribute) {
    CharData cell;
    cell.setValue(code, width);
    cell.attribute = attribute;
    return cell;
}

void CharData::setValue(char32_t newCode, int width) {
    code = newCode;
    graphemeScalarValues.clear();
    widthState = cobaltine::widthState(width);
}

void CharData::setValue(std::u32string_view scalars, int width) {
    setValue(scalars.empty() ? 0 : scalars.front(), width);
    if (scalars.size() > 1) graphemeScalarValues = scalars;
}

std::string CharData::getText() const {
    return isSimpleRune() ? cellText({&code, 1}) : cellText(graphemeScalarValues);
}

std::string CharData::debugDescription() const {
    return "CharData: " + std::to_string(static_cast<std::int32_t>(code)) + " " +
           (isUnicodeScalar(code) ? cellText({&code, 1}) : "?");
}

} // namespace cobaltine
