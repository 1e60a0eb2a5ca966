#pragma once

#include <algorithm>
#include <ctime>
#include <vector>

namespace vt {

/// What this thread has worked. Other programs don't count, but for the caches they share with it.
inline double workedSeconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

/// The middle one of at least one time.
inline double middle(std::vector<double>& times) {
    const auto found = times.begin() + static_cast<std::ptrdiff_t>(times.size() / 2);
    std::ranges::nth_element(times, found);
    return *found;
}

} // namespace vt
