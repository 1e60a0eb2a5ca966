#pragma once

#include <cstdint>
#include <span>

namespace cobaltine {

/// Somebody else's bytes, for the length of a call.
using Bytes = std::span<const std::uint8_t>;

} // namespace cobaltine
