#pragma once

#include "engine/model/Bytes.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace cobaltine {

// How the texts of control strings are read.

inline std::string_view textOf(Bytes payload) {
    return {reinterpret_cast<const char*>(payload.data()), payload.size()};
}

bool isAscii(std::string_view text);

/// None when the payload is not UTF-8.
std::optional<std::string_view> utf8TextOf(Bytes payload);

/// Takes off the next field, which may be empty. After the last field nothing is left, not even an empty
/// text.
std::string_view takeField(std::optional<std::string_view>& rest, char separator);

/// Decimal digits and nothing else.
std::optional<std::int64_t> naturalNumber(std::string_view text);
/// The same, or with a sign before it.
std::optional<std::int64_t> wholeNumber(std::string_view text);

/// Ends an answer as the request ended: with BEL, or else with the string terminator.
constexpr std::string_view endLike(std::uint8_t terminator) {
    return terminator == '\a' ? "\a" : "\033\\";
}

} // namespace cobaltine
