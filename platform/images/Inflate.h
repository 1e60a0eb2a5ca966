#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace platform {

/// Unpacks a zlib stream in one pass. Nothing when it is damaged or empty, when it holds more than `limit`
/// bytes, or when anything follows it.
std::optional<std::vector<std::uint8_t>> inflated(std::span<const std::uint8_t> stream, std::size_t limit);

} // namespace platform
