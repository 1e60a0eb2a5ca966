#pragma once

#include <chrono>

namespace platform {

/// The monotonic clock: it never jumps, and stands still while the machine sleeps.
using Clock = std::chrono::steady_clock;
using Instant = Clock::time_point;
using Duration = Clock::duration;

using namespace std::chrono_literals;

} // namespace platform
