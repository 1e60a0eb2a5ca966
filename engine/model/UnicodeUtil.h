#pragma once

#include "engine/model/RegionalIndicatorWidth.h"
#include "engine/model/UnicodeTables.h"
#include "platform/Check.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace cobaltine {

/// The engine's own Unicode data, so that a character's width never depends on the machine it runs on.
///
/// A character is one extended grapheme cluster, as GraphemeBreaker finds it, in UTF-8 or as scalars.
namespace UnicodeUtil {

enum class WidthClass : std::uint8_t { notPrintable, zeroColumns, oneColumn, twoColumns };

constexpr int columns(WidthClass width) {
    return width == WidthClass::notPrintable ? 0 : static_cast<int>(width) - 1;
}

enum class ConjunctClass : std::uint8_t { none, consonant, linker, extend };

/// What decides whether a scalar continues the character before it.
struct GraphemeProperties {
    std::uint8_t bits = 0; ///< 0 for most scalars, also for regional indicators and pictographs

    constexpr bool isControl() const { return hangulOrControl() == 6; }
    constexpr bool isPrepend() const { return (bits & 0x08) != 0; }
    constexpr bool isExtend() const { return (bits & 0x10) != 0; } ///< true for U+200D as well
    constexpr bool isSpacingMark() const { return (bits & 0x20) != 0; }
    constexpr ConjunctClass conjunct() const { return static_cast<ConjunctClass>(bits >> 6); }

    constexpr bool isHangul() const { return hangulOrControl() != 0 && !isControl(); }
    constexpr bool continuesSyllable(GraphemeProperties previous) const {
        constexpr int l = 1 << 1, v = 1 << 2, t = 1 << 3, lv = 1 << 4, lvt = 1 << 5;
        constexpr int followers[] = {0, l | v | lv | lvt, v | t, t, v | t, t, 0, 0};
        return (followers[previous.hangulOrControl()] >> hangulOrControl() & 1) != 0;
    }

    bool operator==(const GraphemeProperties&) const = default;

  private:
    constexpr int hangulOrControl() const { return bits & 0x07; }
};

/// Both look-ups run for every printed scalar beyond ASCII. The scalar is at most U+10FFFF.
inline WidthClass widthClass(char32_t scalar) {
    CHECK(scalar <= 0x10FFFF);
    const std::size_t page = detail::widthIndex[scalar >> 8];
    const int fourClasses = detail::widthPages[page * 64 + (scalar & 0xFF) / 4];
    return static_cast<WidthClass>(fourClasses >> 2 * (scalar & 3) & 3);
}

inline GraphemeProperties graphemeProperties(char32_t scalar) {
    CHECK(scalar <= 0x10FFFF);
    const std::size_t page = detail::propertyIndex[scalar >> 8];
    return {detail::propertyPages[page * 256 + (scalar & 0xFF)]};
}

constexpr bool isRegionalIndicator(char32_t scalar) {
    return scalar >= 0x1F1E6 && scalar <= 0x1F1FF;
}

bool tableContains(char32_t scalar, std::span<const LH> table);

/// Does `next`, following `previous` inside one character, make it two columns wide?
bool isWideningPair(char32_t previous, char32_t next);

/// 0, 1 or 2 columns.
int columnWidth(std::string_view character, RegionalIndicatorWidth flagHalf = RegionalIndicatorWidth::wide);
int columnWidth(std::span<const char32_t> character,
                RegionalIndicatorWidth flagHalf = RegionalIndicatorWidth::wide);

/// A single scalar from U+0100 on that shows as text unless U+FE0F follows.
bool isTextDefaultEmoji(std::string_view text);

/// Both leave everything but such an emoji as it is.
std::string withTextPresentation(std::string_view text);
std::string withEmojiPresentation(std::string_view text);

/// A range of text as text systems count it, in UTF-16 units.
struct Utf16Range {
    std::int64_t location = 0;
    std::int64_t length = 0;
};

struct ByteRange {
    std::size_t begin = 0;
    std::size_t end = 0;

    bool operator==(const ByteRange&) const = default;
};

/// The same range in bytes of the UTF-8 text; none when it leaves the text or cuts a scalar in two.
std::optional<ByteRange> stringRange(Utf16Range range, std::string_view text);

} // namespace UnicodeUtil

} // namespace cobaltine
