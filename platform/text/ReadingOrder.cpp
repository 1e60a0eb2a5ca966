/*
 * Turns a paragraph of cells into text with exactly one UTF-16 unit for each cell, so that ICU's
 * positions are cell positions. `setParagraph` builds that text and has ICU resolve its levels;
 * `line` then reorders a stretch of it and may be called repeatedly for the same paragraph. The
 * text, the ICU objects and the lists are members and are reused.
 */
#include "platform/text/ReadingOrder.h"

#include "platform/Characters.h"
#include "platform/Check.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <array>

namespace platform {

namespace {

constexpr char16_t neutral = 0xB7;
// Hamza: it has the direction of Arabic letters but does not join.
constexpr char16_t arabicLetter = 0x621;
constexpr char16_t rightToLeftMark = 0x200F;

/// Letters that are written joined all behave alike.
bool isJoinedArabic(char32_t character) {
    constexpr std::pair<char32_t, char32_t> ranges[] = {{0x620, 0x64A}, {0x66E, 0x66F}, {0x671, 0x6D5},
                                                        {0x6EE, 0x6EF}, {0x6FA, 0x6FF}, {0x750, 0x77F},
                                                        {0x870, 0x88F}, {0x8A0, 0x8D2}, {0x200D, 0x200D}};
    for (const auto& [first, last] : ranges)
        if (first <= character && character <= last) return true;
    return false;
}

bool isRightToLeftLetterRange(char32_t character) {
    return (character >= 0x10800 && character <= 0x10FFF) || (character >= 0x1E800 && character <= 0x1EFFF);
}

/// One unit that stands for the character, so that places in the text are places in the line of cells.
char16_t makeUnit(char32_t character) {
    const auto code = static_cast<UChar32>(character);
    const int type = u_charType(code);
    // Comes before the Arabic ranges, because some marks lie within them.
    if (u_getCombiningClass(code) != 0 || type == U_NON_SPACING_MARK || type == U_ENCLOSING_MARK)
        return neutral;
    if (isJoinedArabic(character)) return arabicLetter;
    const UCharDirection direction = u_charDirection(code);
    if (direction == U_BLOCK_SEPARATOR) return u' '; // would end the paragraph
    if (character < 0x10000) return static_cast<char16_t>(character);
    if (isRightToLeftLetterRange(character)) return rightToLeftMark;
    if (direction == U_LEFT_TO_RIGHT) return u'a';
    return direction == U_EUROPEAN_NUMBER ? u'1' : neutral;
}

// Looked up once for the 65536 characters that fit in a unit, which spares `setParagraph` the ICU
// queries for them.
struct Units {
    std::array<char16_t, 0x10000> unit{};
    std::array<bool, 0x10000> isBracket{};
    std::array<bool, 0x10000> isOpening{};

    Units() {
        for (char32_t character = 0; character < unit.size(); ++character) {
            unit[character] = makeUnit(character);
            const int bracket =
                u_getIntPropertyValue(static_cast<UChar32>(character), UCHAR_BIDI_PAIRED_BRACKET_TYPE);
            isBracket[character] = bracket != U_BPT_NONE;
            isOpening[character] = bracket == U_BPT_OPEN;
        }
    }
};

} // namespace

ReadingOrder::ReadingOrder() : paragraph_(ubidi_open()), line_(ubidi_open()) {}

ReadingOrder::~ReadingOrder() = default;

void ReadingOrder::Close::operator()(UBiDi* bidi) const {
    ubidi_close(bidi);
}

void ReadingOrder::setParagraph(std::u32string_view cells, ReadingDirection base) {
    static const Units units;
    // The algorithm compares each neutral character with every bracket that is open, so there is an end to
    // pairs.
    constexpr int maximumOpeningBrackets = 100;
    int openingBrackets = 0;
    text_.clear();
    for (const char32_t character : cells) {
        if (character >= 0x10000) {
            text_ += makeUnit(character);
        } else if (units.isBracket[character]) {
            // Openings are counted over the whole paragraph and closings don't lower the count.
            // The 100th opening bracket sees 99 and is kept; the 101st sees 100 and becomes
            // neutral, as do closing brackets from then on.
            const bool isPaired = openingBrackets < maximumOpeningBrackets;
            if (units.isOpening[character]) ++openingBrackets;
            text_ += isPaired ? units.unit[character] : neutral;
        } else {
            text_ += units.unit[character];
        }
    }
    UErrorCode error = U_ZERO_ERROR;
    // ICU keeps a pointer to `text_`, which must therefore stay unchanged while lines are asked
    // for. Level 1 means a base direction from right to left, 0 from left to right.
    ubidi_setPara(paragraph_.get(), text_.data(), static_cast<std::int32_t>(text_.size()),
                  base == ReadingDirection::rightToLeft ? 1 : 0, nullptr, &error);
    CHECK(U_SUCCESS(error));
}

auto ReadingOrder::line(std::size_t start, std::size_t count) -> const std::vector<Cell>& {
    cells_.clear();
    // ICU reports an error for an empty range, and the check below would fail.
    if (count == 0) return cells_;
    UErrorCode error = U_ZERO_ERROR;
    ubidi_setLine(paragraph_.get(), static_cast<std::int32_t>(start),
                  static_cast<std::int32_t>(start + count), line_.get(), &error);
    const UBiDiLevel* levels = ubidi_getLevels(line_.get(), &error);
    CHECK(U_SUCCESS(error));
    map_.resize(count);
    // Gives, for each place from the left, the index of its cell: levels 0 0 1 1 1 become 0 1 4 3
    // 2.
    ubidi_reorderVisual(levels, static_cast<std::int32_t>(count), map_.data());
    for (const std::int32_t index : map_)
        cells_.push_back(
            {.index = static_cast<std::size_t>(index), .isRightToLeft = (levels[index] & 1) != 0});
    return cells_;
}

std::optional<ReadingDirection> strongDirection(char32_t character) {
    using enum ReadingDirection;
    // The two marks of direction are not alphabetic and must be handled before that test, which
    // sends digits, spaces and punctuation away.
    if (character == 0x200E) return leftToRight;
    if (character == 0x200F) return rightToLeft;
    if (!u_isUAlphabetic(static_cast<UChar32>(character))) return std::nullopt;
    return mayReadRightToLeft(character) ? rightToLeft : leftToRight;
}

} // namespace platform
