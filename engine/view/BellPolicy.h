#pragma once

#include "engine/view/BellStyle.h"
#include "platform/Time.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <utility>

namespace cobaltine {

/// Turns a flood of bells into at most ten a second.
class BellPolicy {
  public:
    BellStyle style() const { return style_; }
    /// The next bell after a change comes through at once.
    void setStyle(BellStyle style) {
        if (style != std::exchange(style_, style)) last_.reset();
    }

    /// A clock that went back is no reason to keep silent: the difference wraps around.
    bool shouldDeliver(std::uint64_t nanoseconds) {
        constexpr std::uint64_t pause = 100'000'000;
        if (style_ == BellStyle::none || (last_ && nanoseconds - *last_ < pause)) return false;
        last_ = nanoseconds;
        return true;
    }

  private:
    BellStyle style_ = BellStyle::sound;
    std::optional<std::uint64_t> last_;
};

/// The light of a visual bell, as a function of time. Faster flashes than these can cause seizures: at most
/// three begin within any second.
class BellFlashes {
  public:
    /// False when it must not begin.
    bool begin(platform::Duration now) {
        std::optional<platform::Duration>& oldest = begun_[next_];
        if (oldest && now - *oldest <= std::chrono::seconds(1)) return false;
        oldest = now;
        next_ = (next_ + 1) % begun_.size();
        return true;
    }

    double opacity(platform::Duration now) const {
        double darkness = 1;
        for (const auto& start : begun_)
            if (start) darkness *= 1 - opacityAfter(now - *start);
        return 1 - darkness;
    }
    bool areOver(platform::Duration now) const {
        return std::ranges::none_of(begun_,
                                    [&](const auto& start) { return start && now - *start < length; });
    }

  private:
    static constexpr platform::Duration length = std::chrono::milliseconds(200);
    static constexpr platform::Duration rise = std::chrono::milliseconds(60);
    static constexpr double brightest = 0.35;

    static double opacityAfter(platform::Duration time) {
        const std::chrono::duration<double> passed = time;
        const double part = time < rise ? passed / rise : 1 - (passed - rise) / (length - rise);
        return brightest * std::clamp(part, 0.0, 1.0);
    }

    std::array<std::optional<platform::Duration>, 3> begun_;
    std::size_t next_ = 0;
};

} // namespace cobaltine
