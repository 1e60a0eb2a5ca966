#pragma once

#include "engine/interaction/PointerReports.h"
#include "platform/Time.h"

#include <cstdint>
#include <optional>

namespace cobaltine {

/// Whom the wheel moves.
enum class WheelRoute : std::uint8_t { mouse, cursorKeys, localScrollback, none };

/// Makes whole lines of the small steps of precise wheels.
class WheelDistance {
  public:
    /// The distance has the unit of the line's height. A rest is kept for the next call, unless that goes
    /// another way or has another unit.
    std::int64_t add(double distance, double lineHeight, WheelRoute route);
    void reset() { *this = {}; }
    double remainder() const { return remainder_; }

  private:
    double remainder_ = 0;
    double lineHeight_ = 0;
    std::optional<WheelRoute> route_;
};

/// Keeps a wheel from flooding a program.
class WheelBudget {
  public:
    explicit WheelBudget(platform::Duration now) : stamp_(now) {}
    /// How many of the wanted reports may go out now.
    std::int64_t take(std::int64_t wanted, platform::Duration now);

  private:
    double allowance_ = 6;
    platform::Duration stamp_; ///< when it was last filled up
};

/// A turn of the wheel, or two fingers on a touchpad.
struct WheelEvent {
    static constexpr int notch = 120;

    PointerEvent pointer;
    int angle = 0; ///< upwards when positive; whole notches, or precise
    int linesPerNotch = 3;
    /// How far the fingers went, where the desktop tells it: the text goes with them.
    int points = 0;

    bool isPrecise() const { return points != 0 || angle % notch != 0; }
};

/// Brings turns of the wheel to the program or to the scrollback.
class PointerWheel {
  public:
    PointerWheel(PointerHost& host, PointerReports& reports, platform::Duration now)
        : host_(host), reports_(reports), budget_(now) {}

    double sensitivity = 1;

    void turn(const WheelEvent& event, platform::Duration now);

  private:
    WheelRoute route(const Terminal& terminal, platform::KeyModifiers modifiers) const;
    std::int64_t countLines(const WheelEvent& event, WheelRoute route);
    void sendKeys(std::int64_t count, PointerReports::Wheel direction);
    void sendReports(const PointerEvent& event, std::int64_t count, PointerReports::Wheel direction);

    PointerHost& host_;
    PointerReports& reports_;
    WheelDistance distance_;
    WheelBudget budget_;
};

} // namespace cobaltine
