#pragma once

#include "platform/Time.h"

#include <algorithm>
#include <array>
#include <chrono>

namespace cobaltine {

/// How much of a blinking caret is seen, as a function of time: it fades away and comes back.
///
/// It does so in eighths, since each of them is painted, often in a window where nothing else happens.
class CaretBlink {
  public:
    void start(platform::Instant now) { start_ = now; }
    /// After a key the caret is solid for a while.
    void restart(platform::Instant now) { start_ = now + cycle / 2; }

    double opacity(platform::Instant now) const {
        const std::size_t passed = changesBefore(now);
        return 1 - static_cast<double>(std::min(passed, changes.size() - passed)) / 8;
    }
    platform::Instant nextChange(platform::Instant now) const {
        const std::size_t passed = changesBefore(now);
        return now - phase(now) + (passed < changes.size() ? changes[passed] : cycle + changes[0]);
    }

  private:
    using ms = std::chrono::milliseconds;
    static constexpr platform::Duration cycle = ms(1400);
    /// By an eighth each, slowly at first; then back the same way.
    static constexpr std::array<platform::Duration, 16> changes{
        ms(175), ms(303), ms(391), ms(463), ms(525), ms(580),  ms(631),  ms(678), //
        ms(722), ms(769), ms(820), ms(875), ms(937), ms(1009), ms(1097), ms(1225)};

    /// Negative as long as the caret is solid.
    platform::Duration phase(platform::Instant now) const { return (now - start_) % cycle; }
    std::size_t changesBefore(platform::Instant now) const {
        return static_cast<std::size_t>(std::ranges::upper_bound(changes, phase(now)) - changes.begin());
    }

    platform::Instant start_;
};

} // namespace cobaltine
