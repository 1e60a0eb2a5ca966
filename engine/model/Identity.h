#pragma once

#include <atomic>
#include <cstdint>

namespace cobaltine {

/// A number that this process never gives out again, and never 0.
inline std::uint64_t nextIdentity() {
    static std::atomic<std::uint64_t> last = 0;
    return last.fetch_add(1, std::memory_order_relaxed) + 1;
}

} // namespace cobaltine
