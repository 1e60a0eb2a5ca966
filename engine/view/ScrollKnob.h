#pragma once

#include "platform/Time.h"

#include <algorithm>
#include <optional>

namespace cobaltine {

/// Where a knob lies on its track, in points from the upper end.
struct ScrollTrack {
    static constexpr double shortestKnob = 24;

    double length = 0;
    double proportion = 1; ///< how much of the text is in view
    double position = 0;   ///< from 0, the oldest line, to 1, the live screen

    double knobLength() const { return std::min(std::max(length * proportion, shortestKnob), length); }
    double knobStart() const { return position * (length - knobLength()); }
    /// The position for a knob that was taken somewhere else.
    double positionAt(double knobStart) const {
        const double way = length - knobLength();
        return way > 0 ? std::clamp(knobStart / way, 0.0, 1.0) : position;
    }
};

/// How much of a knob is seen, as a function of time: it comes when the text moves and goes a little later.
class KnobVisibility {
  public:
    static constexpr platform::Duration stay = std::chrono::milliseconds(1500);
    static constexpr platform::Duration fade = std::chrono::milliseconds(250);

    void show(platform::Duration now) { shownAt_ = now; }
    void hide() { *this = {}; }
    /// While it is held its time doesn't run.
    void hold() { isHeld_ = true; }
    void release(platform::Duration now) {
        isHeld_ = false;
        if (shownAt_) show(now);
    }

    bool isHeld() const { return isHeld_; }
    double opacity(platform::Duration now) const {
        if (!shownAt_) return 0;
        if (isHeld_) return 1;
        const std::chrono::duration<double> faded = now - *shownAt_ - stay;
        return std::clamp(1 - faded / fade, 0.0, 1.0);
    }
    /// When it begins to fade.
    std::optional<platform::Duration> end() const {
        return shownAt_ && !isHeld_ ? std::optional(*shownAt_ + stay) : std::nullopt;
    }

  private:
    std::optional<platform::Duration> shownAt_; ///< none while it is hidden
    bool isHeld_ = false;
};

} // namespace cobaltine
