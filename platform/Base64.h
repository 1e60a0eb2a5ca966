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

/// Strict: the standard alphabet only, complete padding, unused bits zero, nothing before, between or after.
std::optional<std::vector<std::uint8_t>> base64Decoded(std::string_view text);

} // namespace platform
