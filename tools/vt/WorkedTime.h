#pragma once

#include <ctime>

namespace vt {

/// What this thread has worked. Other programs don't count, but for the caches they share with it.
inline double workedSeconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

} // namespace vt
