#pragma once

#include "platform/Time.h"

#include <string_view>

namespace tidewell {

/// Decides whether a Return in a closed tab connects again.
///
/// A connection may break while somebody types. The rest of what they type must not run in a new session, so
/// the tab must have been closed, and nothing else typed, for a second.
class ReconnectKey {
  public:
    void closed(platform::Instant now) { quietSince_ = now; }

    bool connects(std::string_view input, bool isRepeat, platform::Instant now) {
        const bool hasReturn = input.contains('\r');
        if (hasReturn && !isRepeat && now - quietSince_ >= std::chrono::seconds(1)) return true;
        if (input != "\r") quietSince_ = now;
        return false;
    }

  private:
    platform::Instant quietSince_{};
};

} // namespace tidewell
