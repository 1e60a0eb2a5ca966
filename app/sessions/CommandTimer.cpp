#include "app/sessions/CommandTimer.h"

#include <utility>

namespace tidewell {

void CommandTimer::typed(std::string_view key, platform::Instant now) {
    constexpr std::string_view leaving = "qQ\x03\x04\x1a\x1c"; // Ctrl with C, D, Z and a backslash
    if (startedAt_ && key.size() == 1 && leaving.contains(key)) startedAt_ = now;
}

std::optional<platform::Duration> CommandTimer::finished(const SessionScreen& screen, platform::Instant now) {
    if (!startedAt_) return std::nullopt;
    if (screen.isAlternate) sawFullscreen_ = true;
    if (screen.isAlternate || !screen.isAtPrompt()) return std::nullopt;
    const platform::Duration duration = now - *std::exchange(startedAt_, std::nullopt);
    return sawFullscreen_ ? std::nullopt : std::optional(duration);
}

} // namespace tidewell
