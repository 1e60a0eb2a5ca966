#pragma once

#include "engine/interaction/PointerEvent.h"

#include <chrono>
#include <cstdint>
#include <cstdlib>

namespace cobaltine {

/// Tells double clicks from single ones, and counts on.
class ClickCounter {
  public:
    struct Limits {
        std::chrono::milliseconds interval;
        std::int64_t distance = 0;
    };
    struct Press {
        PointerButton button = PointerButton::none;
        std::chrono::milliseconds time{};
        Position at; ///< in the unit of the distance
    };

    int count(const Press& press, const Limits& limits) {
        const bool goesOn = press.button == last_.button && press.time - last_.time <= limits.interval &&
                            std::abs(press.at.col - last_.at.col) <= limits.distance &&
                            std::abs(press.at.row - last_.at.row) <= limits.distance;
        last_ = press;
        return count_ = goesOn ? count_ + 1 : 1;
    }

  private:
    Press last_;
    int count_ = 0;
};

} // namespace cobaltine
