#pragma once

#include "platform/Time.h"

#include <algorithm>
#include <chrono>

namespace cobaltine {

/// How much of a blinking caret is seen, as a function of time: it fades away and comes back.
class CaretBlink {
  public:
    static constexpr platform::Duration fade = std::chrono::milliseconds(700);

    void start(platform::Instant now) { start_ = now; }
    /// After a key the caret is solid for a while.
    void restart(platform::Instant now) { start_ = now + fade; }

    platform::Instant start() const { return start_; }
    double opacity(platform::Instant now) const {
        if (now <= start_) return 1;
        const auto phase = std::chrono::duration<double>((now - start_) % (2 * fade));
        const double part = phase / std::chrono::duration<double>(fade);
        const double faded = part < 1 ? part : 2 - part;
        return 1 - faded * faded; // slowly at first
    }

  private:
    platform::Instant start_;
};

} // namespace cobaltine
