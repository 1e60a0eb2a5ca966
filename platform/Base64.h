#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

/// The standard alphabet with padding, without line breaks.
std::string base64Encoded(std::span<const std::uint8_t> bytes);
std::string base64Encoded(std::string_view bytes);

/// Whether a text may also end without the "=" that fill up its last group.
enum class Base64Padding { required, optional };

/// Strict: the standard alphabet only, complete padding, unused bits zero, nothing before, between or after.
std::optional<std::vector<std::uint8_t>> base64Decoded(std::string_view text,
                                                       Base64Padding padding = Base64Padding::required);

} // namespace platform
