#include "platform/Text.h"

#include "platform/Check.h"

#include <algorithm>
#include <cstdarg>
#include <cstdint>
#include <cstdio>
#include <unicode/ustring.h>
#include <unicode/utf8.h>

namespace platform {

namespace {

constexpr UChar32 replacement = 0xFFFD;

} // namespace

std::string formatted(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    std::va_list again;
    va_copy(again, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, arguments);
    va_end(arguments);
    CHECK(length >= 0);
    std::string text(static_cast<std::size_t>(length), '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    return text;
}

std::u16string utf16FromUtf8(std::string_view text) {
    std::u16string result;
    result.resize(text.size()); // UTF-16 never needs more units than UTF-8 needs bytes
    std::int32_t length = 0;
    UErrorCode status = U_ZERO_ERROR;
    u_strFromUTF8WithSub(result.data(), static_cast<std::int32_t>(result.size()), &length, text.data(),
                         static_cast<std::int32_t>(text.size()), replacement, nullptr, &status);
    CHECK(U_SUCCESS(status));
    result.resize(static_cast<std::size_t>(length));
    return result;
}

std::string utf8FromUtf16(std::u16string_view text) {
    std::string result;
    result.resize(text.size() * 3);
    std::int32_t length = 0;
    UErrorCode status = U_ZERO_ERROR;
    u_strToUTF8WithSub(result.data(), static_cast<std::int32_t>(result.size()), &length, text.data(),
                       static_cast<std::int32_t>(text.size()), replacement, nullptr, &status);
    CHECK(U_SUCCESS(status));
    result.resize(static_cast<std::size_t>(length));
    return result;
}

bool isValidUtf8(std::string_view text) {
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
    for (std::size_t at = 0; at < text.size();) {
        UChar32 scalar = 0;
        U8_NEXT(bytes, at, text.size(), scalar);
        if (scalar < 0) return false;
    }
    return true;
}

char32_t takeScalar(std::string_view& text) {
    CHECK(!text.empty());
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
    std::size_t at = 0;
    UChar32 scalar = 0;
    U8_NEXT_OR_FFFD(bytes, at, text.size(), scalar);
    text.remove_prefix(at);
    return static_cast<char32_t>(scalar);
}

void appendScalar(std::string& text, char32_t scalar) {
    std::uint8_t bytes[U8_MAX_LENGTH];
    std::size_t length = 0;
    UBool isInvalid = false;
    U8_APPEND(bytes, length, sizeof bytes, static_cast<UChar32>(scalar), isInvalid);
    if (isInvalid) return appendScalar(text, replacement);
    text.append(bytes, bytes + length);
}

std::string_view trimmed(std::string_view text, std::string_view blanks) {
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

std::vector<std::string_view> pieces(std::string_view text, char separator) {
    std::vector<std::string_view> result;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find(separator), text.size());
        if (end > 0) result.push_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return result;
}

} // namespace platform
