#pragma once

#include <cstdint>

namespace cobaltine {

/// The columns of a regional indicator that stands alone. Two of them, a flag, always take two.
enum class RegionalIndicatorWidth : std::uint8_t { wide, narrow };

} // namespace cobaltine
