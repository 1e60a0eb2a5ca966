#include "app/sessions/CommandTimer.h"

#include <utility>

namespace tidewell {

std::optional<platform::Duration> CommandTimer::finished(const SessionScreen& screen, platform::Instant now) {
    if (!startedAt_) return std::nullopt;
    if (screen.isAlternate) sawFullscreen_ = true;
    if (screen.isAlternate || !screen.isAtPrompt()) return std::nullopt;
    const platform::Duration duration = now - *std::exchange(startedAt_, std::nullopt);
    return sawFullscreen_ ? std::nullopt : std::optional(duration);
}

} // namespace tidewell
