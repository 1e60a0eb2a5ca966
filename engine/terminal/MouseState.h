#pragma once

#include "engine/model/Position.h"

#include <cstdint>
#include <optional>

namespace cobaltine {

/// Which mouse events a program wants to hear of; each mode includes what the ones before it report.
enum class MouseMode : std::uint8_t { off, x10, vt200, buttonEventTracking, anyEvent };

constexpr bool sendButtonPress(MouseMode mode) {
    return mode != MouseMode::off;
}
constexpr bool sendButtonRelease(MouseMode mode) {
    return mode >= MouseMode::vt200;
}
constexpr bool sendButtonTracking(MouseMode mode) {
    return mode >= MouseMode::buttonEventTracking;
}
constexpr bool sendMotionEvent(MouseMode mode) {
    return mode == MouseMode::anyEvent;
}
constexpr bool sendsModifiers(MouseMode mode) {
    return mode >= MouseMode::vt200;
}

enum class MouseProtocolEncoding : std::uint8_t { x10, utf8, sgr, urxvt, sgrPixel };

/// The pointer, as far as programs hear of it.
struct MouseState {
    MouseMode mode = MouseMode::off;
    MouseProtocolEncoding protocol = MouseProtocolEncoding::x10;
    bool shiftCapture = false; ///< the program gets clicks with Shift, too

    std::int64_t pressureStage = 0;
    float pressure = 0;
    std::optional<Position> primaryPressLocation;
};

} // namespace cobaltine
