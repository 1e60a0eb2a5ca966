#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

/// A text built like printf's; the compiler checks the arguments against the format.
[[gnu::format(printf, 1, 2)]] std::string formatted(const char* format, ...);

/// Between the forms of Unicode text. Whatever is ill-formed becomes U+FFFD.
std::u16string utf16FromUtf8(std::string_view text);
std::string utf8FromUtf16(std::u16string_view text);

bool isValidUtf8(std::string_view text);

/// Takes the first scalar off a text that is not empty.
char32_t takeScalar(std::string_view& text);
void appendScalar(std::string& text, char32_t scalar);

/// The text without the blanks at its ends.
std::string_view trimmed(std::string_view text, std::string_view blanks = " \t");

/// What stands between the separators, empty pieces left out.
std::vector<std::string_view> pieces(std::string_view text, char separator);

} // namespace platform
