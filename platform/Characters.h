#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace platform {

/// Characters as a person counts them: a letter with its accents, or an emoji, is one.
std::size_t characterCount(std::string_view text);

/// The beginning of the text, at most so many characters long.
std::string_view firstCharacters(std::string_view text, std::size_t count);

/// In lower case, by the rules that hold in no particular language.
std::string lowercased(std::string_view text);

/// The form in which to compare texts: the same for an accented letter of one scalar or of two, and, if
/// wanted, for both cases of a letter.
enum class LetterCase { kept, ignored };
std::u16string comparisonForm(std::u16string_view text, LetterCase letterCase);

/// Whether a character is only a mark on another one or steers the layout (categories Mn, Me and Cf).
bool isMarkOrFormat(char32_t character);

/// Letters and numbers of any script (categories L and N).
bool isLetter(char32_t character);
bool isNumber(char32_t character);

/// Whether text with this character may be read in another order than it is stored.
constexpr bool mayReadRightToLeft(char32_t character) {
    if (character < 0x590) return false;
    const auto isIn = [&](char32_t first, char32_t last) { return first <= character && character <= last; };
    return character < 0x900 || isIn(0xFB1D, 0xFDFF) || isIn(0xFE70, 0xFEFC) || isIn(0x10800, 0x10FFF) ||
           isIn(0x1E800, 0x1EFFF) || character == 0x200F || character == 0x202B || character == 0x202E ||
           character == 0x2067;
}

} // namespace platform
