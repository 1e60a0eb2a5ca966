#pragma once

#include "engine/model/Position.h"

#include <cstdint>
#include <string>

namespace cobaltine {

class Terminal;

// What programs hear of the mouse. The caller holds the terminal's lock.

/// Where the pointer is, from 0: the cell on the screen, and the pixel for the encoding that wants it.
struct MousePoint {
    Position cell;
    Position pixel;
};

/// The keys held while the mouse did something.
struct MouseModifiers {
    bool shift = false;
    bool meta = false;
    bool control = false;
};

/// A button as programs count them (1 the middle one, 2 the right one, 4 to 7 the wheel, others the left one)
/// together with the modifiers that the mouse mode lets through, as flags:
///
///     bits 0-1  left, middle, right; 3 for a release     bit 5     motion
///     bits 2-4  shift, meta, control                          6     wheel
///                                                        bits 8-9  the button that was released
int encodeButton(const Terminal& terminal, int button, bool release, MouseModifiers modifiers);

/// A report in the encoding that the program chose.
std::string mousePacketBytes(const Terminal& terminal, int buttonFlags, const MousePoint& point);

/// Sends a report to the program.
void sendMouseEvent(Terminal& terminal, int buttonFlags, const MousePoint& point);
void sendMouseMotion(Terminal& terminal, int buttonFlags, const MousePoint& point);

enum class TerminalMouseAction : std::uint32_t { press, release, move, wheel };
enum class TerminalMouseButton : std::uint32_t {
    left,
    middle,
    right,
    none,
    wheelUp,
    wheelDown,
    wheelLeft,
    wheelRight,
};

/// What a host without a view of ours saw the mouse do.
struct HostMouseEvent {
    TerminalMouseAction action = TerminalMouseAction::press;
    TerminalMouseButton button = TerminalMouseButton::left;
    std::uint32_t modifiers = 0; ///< 1 shift, 2 meta, 4 control; 8 is allowed and means nothing
    MousePoint point;
};

/// Tells the program, if it asked for such events; false when it didn't, or when the event makes no sense.
bool sendHostMouse(Terminal& terminal, const HostMouseEvent& event);

/// What a host must know to handle the pointer, in one word that any language can pass on:
///
///     bits 0-2  mouse mode        bit 6  the program gets clicks with Shift, too
///          3-5  encoding              7  the wheel scrolls the alternate screen with cursor keys
///                                     8  the alternate screen is shown
std::uint32_t hostPointerModes(const Terminal& terminal);

} // namespace cobaltine
