/*
 * Reads fields, numbers and text out of control strings. The views that it returns point into the
 * payload, so they are valid only as long as its bytes.
 */
#include "engine/reports/Payload.h"

#include "platform/Text.h"

#include <algorithm>
#include <charconv>

namespace cobaltine {

bool isAscii(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

std::optional<std::string_view> utf8TextOf(Bytes payload) {
    const std::string_view text = textOf(payload);
    return platform::isValidUtf8(text) ? std::optional(text) : std::nullopt;
}

std::string_view takeField(std::optional<std::string_view>& rest, char separator) {
    const std::string_view text = *rest;
    const std::size_t end = text.find(separator);
    // "a;" leaves an empty text, which is one more field; "a" leaves none, which ends the callers'
    // loops.
    rest = end == text.npos ? std::nullopt : std::optional(text.substr(end + 1));
    return text.substr(0, end);
}

std::optional<std::int64_t> naturalNumber(std::string_view text) {
    std::int64_t value = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), value);
    // An empty text already fails in from_chars, so front() is never reached for it. Numbers too
    // big for 64 bits fail, too.
    if (error != std::errc() || end != text.end() || text.front() == '-') return std::nullopt;
    return value;
}

std::optional<std::int64_t> wholeNumber(std::string_view text) {
    const bool isNegative = text.starts_with('-');
    if (isNegative || text.starts_with('+')) text.remove_prefix(1);
    // A second sign, as in "+-5", is refused here.
    const auto value = naturalNumber(text);
    return value && isNegative ? std::optional(-*value) : value;
}

} // namespace cobaltine
