#pragma once

#include "app/sessions/SessionScreen.h"
#include "platform/Time.h"

#include <optional>
#include <string_view>

namespace tidewell {

/// Notices when the command that the user sent has ended: the prompt is back.
class CommandTimer {
  public:
    void begin(platform::Instant now) {
        startedAt_ = now;
        sawFullscreen_ = false;
    }
    bool isRunning() const { return startedAt_.has_value(); }
    /// Whoever leaves a pager, or stops what would run for ever, has waited for nothing until then.
    void typed(std::string_view key, platform::Instant now);

    /// To be asked once output has been quiet for a moment. Tells how long the command took, when it is over
    /// and the user had to wait for it: not for an editor or a pager.
    std::optional<platform::Duration> finished(const SessionScreen& screen, platform::Instant now);

  private:
    std::optional<platform::Instant> startedAt_;
    bool sawFullscreen_ = false;
};

} // namespace tidewell
