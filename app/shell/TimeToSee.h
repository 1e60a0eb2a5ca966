#pragma once

#include "platform/Time.h"

#include <optional>

namespace tidewell {

/// Whether people have had time to see what asks them. A key or a click that comes sooner was meant for
/// something else.
class TimeToSee {
  public:
    /// Another question takes its place.
    void restart() { since_.reset(); }
    /// For the widget to call whenever it is painted.
    void painted(platform::Instant now = platform::Clock::now()) {
        if (!since_) since_ = now;
    }
    bool isOver(platform::Instant now = platform::Clock::now()) const {
        return since_ && now - *since_ >= platform::Duration(std::chrono::milliseconds(500));
    }

  private:
    std::optional<platform::Instant> since_;
};

} // namespace tidewell
