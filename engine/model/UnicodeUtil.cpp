#include "engine/model/UnicodeUtil.h"

#include "platform/Text.h"

#include <algorithm>

namespace cobaltine::UnicodeUtil {

namespace {

constexpr char32_t textSelector = 0xFE0E;
constexpr char32_t emojiSelector = 0xFE0F;

/// The width of a character whose scalars are added in order.
class CharacterWidth {
  public:
    explicit CharacterWidth(RegionalIndicatorWidth flagHalf) : flagHalf_(flagHalf) {}

    void add(char32_t scalar) {
        const WidthClass width = widthClass(scalar);
        if (width == WidthClass::notPrintable) return;
        if (columns_ == 0) {
            const bool isNarrowFlagHalf =
                flagHalf_ == RegionalIndicatorWidth::narrow && isRegionalIndicator(scalar);
            columns_ = isNarrowFlagHalf ? 1 : UnicodeUtil::columns(width);
            if (columns_ == 0) return;
        } else if (scalar == textSelector || scalar == emojiSelector) {
            if (!tableContains(previous_, emojiVariationBases)) return;
            columns_ = scalar == emojiSelector ? 2 : 1;
        } else if (isWideningPair(previous_, scalar)) {
            columns_ = 2;
        }
        previous_ = scalar;
    }

    int columns() const { return columns_; }

  private:
    RegionalIndicatorWidth flagHalf_;
    int columns_ = 0;
    char32_t previous_ = 0;
};

std::optional<std::size_t> byteOffset(std::int64_t utf16Offset, std::string_view text) {
    std::string_view rest = text;
    while (utf16Offset > 0 && !rest.empty()) utf16Offset -= platform::takeScalar(rest) > 0xFFFF ? 2 : 1;
    if (utf16Offset != 0) return std::nullopt;
    return text.size() - rest.size();
}

} // namespace

bool tableContains(char32_t scalar, std::span<const LH> table) {
    CHECK(!table.empty());
    if (scalar < table.front().lo || scalar > table.back().hi) return false;
    return std::ranges::lower_bound(table, scalar, {}, &LH::hi)->lo <= scalar;
}

bool isWideningPair(char32_t previous, char32_t next) {
    if (next == textSelector) return false;
    if (next == emojiSelector) return tableContains(previous, emojiVariationBases);
    if (columns(widthClass(next)) > 0) return true;
    return tableContains(next, spacingMarks) &&
           graphemeProperties(next).conjunct() != ConjunctClass::linker && !tableContains(next, viramas);
}

int columnWidth(std::string_view character, RegionalIndicatorWidth flagHalf) {
    CharacterWidth width(flagHalf);
    while (!character.empty()) width.add(platform::takeScalar(character));
    return width.columns();
}

int columnWidth(std::span<const char32_t> character, RegionalIndicatorWidth flagHalf) {
    CharacterWidth width(flagHalf);
    for (const char32_t scalar : character) width.add(scalar);
    return width.columns();
}

bool isTextDefaultEmoji(std::string_view text) {
    if (text.empty()) return false;
    const char32_t scalar = platform::takeScalar(text);
    return text.empty() && scalar >= 0x100 && tableContains(scalar, emoji) &&
           !tableContains(scalar, emojiPresentations);
}

std::string withTextPresentation(std::string_view text) {
    std::string result(text);
    if (isTextDefaultEmoji(text)) platform::appendScalar(result, textSelector);
    return result;
}

std::string withEmojiPresentation(std::string_view text) {
    std::string result(text);
    if (isTextDefaultEmoji(text)) platform::appendScalar(result, emojiSelector);
    return result;
}

std::optional<ByteRange> stringRange(Utf16Range range, std::string_view text) {
    const auto begin = byteOffset(range.location, text);
    if (!begin) return std::nullopt;
    const auto length = byteOffset(range.length, text.substr(*begin));
    if (!length) return std::nullopt;
    return ByteRange{.begin = *begin, .end = *begin + *length};
}

} // namespace cobaltine::UnicodeUtil
