#include "engine/model/GraphemeBreaker.h"

#include "platform/Text.h"

namespace cobaltine {

using UnicodeUtil::ConjunctClass;
using UnicodeUtil::GraphemeProperties;

namespace {

constexpr char32_t zeroWidthJoiner = 0x200D;

bool isPictograph(char32_t scalar) {
    return UnicodeUtil::tableContains(scalar, UnicodeUtil::extendedPictographics);
}

} // namespace

bool GraphemeBreaker::breaksBefore(char32_t scalar) {
    const GraphemeProperties properties = UnicodeUtil::graphemeProperties(scalar);
    const bool breaks = !continues(scalar, properties);
    remember(scalar, properties);
    return breaks;
}

// The order is that of the rules GB3 to GB13 in Unicode Standard Annex #29.
bool GraphemeBreaker::continues(char32_t scalar, GraphemeProperties properties) const {
    if (previous_ == '\r' && scalar == '\n') return true;
    if (previousProperties_.isControl() || properties.isControl()) return false;
    if (properties.continuesSyllable(previousProperties_)) return true;
    if (properties.isExtend() || properties.isSpacingMark() || previousProperties_.isPrepend()) return true;
    if (conjunct_ == Conjunct::linked && properties.conjunct() == ConjunctClass::consonant) return true;
    if (previous_ == zeroWidthJoiner && isPictograph(joinable_) && isPictograph(scalar)) return true;
    return isHalfFlag_ && UnicodeUtil::isRegionalIndicator(scalar);
}

void GraphemeBreaker::remember(char32_t scalar, GraphemeProperties properties) {
    if (!properties.isExtend()) {
        joinable_ = scalar;
    } else if (previous_ == zeroWidthJoiner) {
        joinable_ = 0;
    }

    switch (properties.conjunct()) {
    case ConjunctClass::none: conjunct_ = Conjunct::none; break;
    case ConjunctClass::consonant: conjunct_ = Conjunct::consonant; break;
    case ConjunctClass::linker:
        if (conjunct_ == Conjunct::consonant) conjunct_ = Conjunct::linked;
        break;
    case ConjunctClass::extend: break;
    }

    isHalfFlag_ = !isHalfFlag_ && UnicodeUtil::isRegionalIndicator(scalar);
    previous_ = scalar;
    previousProperties_ = properties;
}

std::size_t firstCharacterLength(std::string_view text) {
    GraphemeBreaker breaker;
    std::string_view rest = text;
    while (!rest.empty()) {
        const std::size_t at = text.size() - rest.size();
        if (breaker.breaksBefore(platform::takeScalar(rest)) && at > 0) return at;
    }
    return text.size();
}

} // namespace cobaltine
