#include "platform/Characters.h"

#include "platform/Check.h"
#include "platform/Text.h"

#include <cstdint>
#include <memory>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/ustring.h>

namespace platform {

namespace {

/// Walks over the ends of a text's characters, counted in bytes.
class CharacterEnds {
  public:
    explicit CharacterEnds(std::string_view text) {
        UErrorCode status = U_ZERO_ERROR;
        utext_openUTF8(&text_, text.data(), static_cast<std::int64_t>(text.size()), &status);
        iterator_.reset(ubrk_open(UBRK_CHARACTER, "", nullptr, 0, &status));
        ubrk_setUText(iterator_.get(), &text_, &status);
        CHECK(U_SUCCESS(status));
    }
    ~CharacterEnds() { utext_close(&text_); }
    CharacterEnds(const CharacterEnds&) = delete;
    CharacterEnds& operator=(const CharacterEnds&) = delete;

    bool next() { return ubrk_next(iterator_.get()) != UBRK_DONE; }
    std::size_t end() const { return static_cast<std::size_t>(ubrk_current(iterator_.get())); }

  private:
    struct Close {
        void operator()(UBreakIterator* iterator) const { ubrk_close(iterator); }
    };
    UText text_ = UTEXT_INITIALIZER;
    std::unique_ptr<UBreakIterator, Close> iterator_;
};

} // namespace

std::size_t characterCount(std::string_view text) {
    CharacterEnds ends(text);
    std::size_t count = 0;
    while (ends.next()) ++count;
    return count;
}

std::string_view firstCharacters(std::string_view text, std::size_t count) {
    CharacterEnds ends(text);
    while (count > 0 && ends.next()) --count;
    return text.substr(0, ends.end());
}

std::string lowercased(std::string_view text) {
    const std::u16string from = utf16FromUtf8(text);
    std::u16string to(from.size() * 3, u'\0'); // no character grows beyond that
    UErrorCode status = U_ZERO_ERROR;
    const std::int32_t length = u_strToLower(to.data(), static_cast<std::int32_t>(to.size()), from.data(),
                                             static_cast<std::int32_t>(from.size()), "", &status);
    CHECK(U_SUCCESS(status));
    to.resize(static_cast<std::size_t>(length));
    return utf8FromUtf16(to);
}

std::u16string comparisonForm(std::u16string_view text, LetterCase letterCase) {
    UErrorCode status = U_ZERO_ERROR;
    std::u16string folded(text);
    if (letterCase == LetterCase::ignored) {
        folded.resize(text.size() * 3); // no character grows beyond that
        const std::int32_t length =
            u_strFoldCase(folded.data(), static_cast<std::int32_t>(folded.size()), text.data(),
                          static_cast<std::int32_t>(text.size()), U_FOLD_CASE_DEFAULT, &status);
        folded.resize(static_cast<std::size_t>(length));
    }
    std::u16string composed(folded.size() * 3, u'\0');
    const std::int32_t length = unorm2_normalize(unorm2_getNFCInstance(&status), folded.data(),
                                                 static_cast<std::int32_t>(folded.size()), composed.data(),
                                                 static_cast<std::int32_t>(composed.size()), &status);
    CHECK(U_SUCCESS(status));
    composed.resize(static_cast<std::size_t>(length));
    return composed;
}

bool isMarkOrFormat(char32_t character) {
    const auto scalar = static_cast<UChar32>(character);
    return (U_GET_GC_MASK(scalar) & (U_GC_MN_MASK | U_GC_ME_MASK | U_GC_CF_MASK)) != 0;
}

bool isLetter(char32_t character) {
    return (U_GET_GC_MASK(static_cast<UChar32>(character)) & U_GC_L_MASK) != 0;
}

bool isNumber(char32_t character) {
    return (U_GET_GC_MASK(static_cast<UChar32>(character)) & U_GC_N_MASK) != 0;
}

} // namespace platform
