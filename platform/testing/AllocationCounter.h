#pragma once

#include <cstdint>

namespace platform {

/// How often this program took memory from the heap, by `new` or `malloc`, in its own code or a library's.
/// For tests, benchmarks and tools: a program counts when it links `allocation-counter`.
struct AllocationCounter {
    static std::uint64_t thisThread();
    static std::uint64_t wholeProcess();
};

} // namespace platform
