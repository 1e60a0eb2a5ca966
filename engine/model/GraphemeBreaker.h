#pragma once

#include "engine/model/UnicodeUtil.h"

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace cobaltine {

/// Finds where characters begin: the extended grapheme clusters of Unicode, one scalar at a time.
class GraphemeBreaker {
  public:
    /// Takes the next scalar of the text and tells whether a character begins with it.
    bool breaksBefore(char32_t scalar);

  private:
    enum class Conjunct : std::uint8_t { none, consonant, linked };

    bool continues(char32_t scalar, UnicodeUtil::GraphemeProperties properties) const;
    void remember(char32_t scalar, UnicodeUtil::GraphemeProperties properties);

    char32_t previous_ = 0;
    UnicodeUtil::GraphemeProperties previousProperties_ = UnicodeUtil::graphemeProperties(0);
    char32_t joinable_ = 0; ///< what a U+200D would join to the next pictograph, if it is one itself
    Conjunct conjunct_ = Conjunct::none;
    bool isHalfFlag_ = false;
};

/// The length in bytes of the first character of a UTF-8 text; 0 for an empty text.
std::size_t firstCharacterLength(std::string_view text);

} // namespace cobaltine
