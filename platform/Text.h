#pragma once

#include <string>
#include <string_view>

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

} // namespace platform
