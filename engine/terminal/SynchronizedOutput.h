#pragma once

#include "platform/Queue.h"

#include <cstdint>
#include <memory>

namespace cobaltine {

/// An update of the screen that no frame may show half done, and the watch over programs that never end it.
struct SynchronizedOutput {
    bool active = false;
    std::uint64_t generation = 0; ///< advances with every begin
    double timeoutSeconds = 1;

    bool watchdogDirty = false; ///< the watchdog has not heard of the last begin or end
    std::unique_ptr<platform::Timer> timer;
    struct WatchdogCounters {
        std::int64_t armed = 0;
        std::int64_t rearmed = 0;
        std::int64_t cancelled = 0;
        std::int64_t fired = 0;
        bool operator==(const WatchdogCounters&) const = default;
    } counters;
};

} // namespace cobaltine
