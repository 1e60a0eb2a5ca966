#pragma once

#include "engine/interaction/PointerHost.h"

#include <optional>
#include <set>
#include <string>

namespace cobaltine {

/// Tells a program of the pointer, if it wants to know and the user lets it.
class PointerReports {
  public:
    explicit PointerReports(PointerHost& host) : host_(host) {}

    /// Off, buttons and the wheel are the user's alone.
    bool isAllowed = true;

    // The middle and the right button. False when the program doesn't hear of it.

    bool press(const PointerEvent& event);
    bool release(const PointerEvent& event);
    bool drag(const PointerEvent& event);
    /// No button is held.
    void motion(const PointerEvent& event);

    // The caller holds the terminal's lock, and hands the bytes to `PointerHost::report` after that.

    /// Whether the program may have what it asked for. With Shift the pointer is the user's, unless the
    /// program claims that, too.
    bool mayReport(const Terminal& terminal, platform::KeyModifiers modifiers) const;
    std::string pressBytes(const Terminal& terminal, const PointerEvent& event);
    std::string releaseBytes(const Terminal& terminal, const PointerEvent& event);
    /// Nothing when the program knows already that the pointer is there.
    std::string motionBytes(const Terminal& terminal, const PointerEvent& event);
    enum class Wheel : std::uint8_t { up, down };
    std::string wheelBytes(const Terminal& terminal, const PointerEvent& event, Wheel direction);

  private:
    using Encoding = std::string (PointerReports::*)(const Terminal&, const PointerEvent&);
    bool reportIf(bool (*isWanted)(MouseMode), const PointerEvent& event, Encoding encode);
    std::string bytes(const Terminal& terminal, int flags, const PointerEvent& event);

    PointerHost& host_;
    std::set<PointerButton> programs_; ///< buttons that are held, and whose press the program got
    std::optional<MousePoint> last_;   ///< where the program knows the pointer to be
};

} // namespace cobaltine
