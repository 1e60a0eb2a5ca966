#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>

namespace platform {

/// A number that never leaves its range: a value beyond it becomes the nearer end.
template <std::int64_t Low, std::int64_t High = std::numeric_limits<std::int64_t>::max()>
class Clamped {
  public:
    constexpr Clamped(std::int64_t value = Low) : value_(std::clamp(value, Low, High)) {}
    constexpr operator std::int64_t() const { return value_; }

  private:
    std::int64_t value_;
};

} // namespace platform
