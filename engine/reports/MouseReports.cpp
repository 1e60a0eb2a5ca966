#include "engine/reports/MouseReports.h"

#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <limits>

namespace cobaltine {

namespace {

using Action = TerminalMouseAction;
using Button = TerminalMouseButton;

constexpr int releaseCode = 3;
constexpr int motionFlag = 32;
constexpr int wheelFlag = 64;

int modifierFlags(const Terminal& terminal, MouseModifiers modifiers) {
    if (!sendsModifiers(terminal.mouse.mode)) return 0;
    return (modifiers.shift ? 4 : 0) | (modifiers.meta ? 8 : 0) | (modifiers.control ? 16 : 0);
}

bool isRelease(int flags) {
    return (flags & (wheelFlag | motionFlag | releaseCode)) == releaseCode;
}

char byteOf(std::int64_t value) {
    return static_cast<char>(static_cast<std::uint8_t>(value));
}

/// One byte or two, which can hold numbers up to 2047; that one itself stands for "out of reach" as a 0.
std::string utf8Number(std::int64_t value) {
    if (value == 2047) return std::string(1, '\0');
    if (value < 128) return std::string(1, byteOf(value));
    value = std::min<std::int64_t>(value, 2047);
    return {byteOf(0xC0 | value >> 6), byteOf(0x80 | (value & 0x3F))};
}

/// Places that are too far away count as the last one that a byte can tell.
char x10Place(std::int64_t at) {
    return byteOf(std::clamp<std::int64_t>(at, 0, 222) + 33);
}

std::string x10Report(int code, Position cell) {
    return {'M', byteOf(std::min(code + 32, 255)), x10Place(cell.col), x10Place(cell.row)};
}

/// A release names its button.
std::string sgrReport(int flags, int code, Position at) {
    if (isRelease(flags)) code = (code & ~releaseCode) | (flags >> 8 & 3);
    return "<" + std::to_string(code) + ";" + std::to_string(at.col + 1) + ";" + std::to_string(at.row + 1) +
           (isRelease(flags) ? "m" : "M");
}

std::string report(MouseProtocolEncoding protocol, int flags, const MousePoint& point) {
    const int code = flags & 0xFF;
    const Position cell = point.cell;
    switch (protocol) {
    case MouseProtocolEncoding::x10: break;
    case MouseProtocolEncoding::utf8:
        return "M" + utf8Number(code + 32) + utf8Number(cell.col + 33) + utf8Number(cell.row + 33);
    case MouseProtocolEncoding::sgr: return sgrReport(flags, code, cell);
    case MouseProtocolEncoding::sgrPixel: return sgrReport(flags, code, point.pixel);
    case MouseProtocolEncoding::urxvt:
        return std::to_string(code + 32) + ";" + std::to_string(cell.col + 1) + ";" +
               std::to_string(cell.row + 1) + "M";
    }
    return x10Report(code, cell);
}

bool isButton(Button button) {
    return button <= Button::right;
}

bool wantsToHear(const Terminal& terminal, Action action, Button button) {
    const MouseMode mode = terminal.mouse.mode;
    switch (action) {
    case Action::press: return isButton(button) && sendButtonPress(mode);
    case Action::release: return isButton(button) && sendButtonRelease(mode);
    case Action::move:
        return button == Button::none ? sendMotionEvent(mode) : isButton(button) && sendButtonTracking(mode);
    case Action::wheel: return button >= Button::wheelUp && sendButtonPress(mode);
    }
    return false;
}

int hostFlags(Action action, Button button) {
    const int number = static_cast<int>(button);
    switch (action) {
    case Action::press: return number;
    case Action::release: return releaseCode | number << 8;
    case Action::move: return number | motionFlag;
    case Action::wheel: return (number - static_cast<int>(Button::wheelUp)) | wheelFlag;
    }
    return 0;
}

} // namespace

int encodeButton(const Terminal& terminal, int button, bool release, MouseModifiers modifiers) {
    int flags = 0;
    if (release) {
        flags = releaseCode | (button == 1 || button == 2 ? button << 8 : 0);
    } else if (button == 1 || button == 2) {
        flags = button;
    } else if (button >= 4 && button <= 7) {
        flags = wheelFlag | (button - 4);
    }
    return flags | modifierFlags(terminal, modifiers);
}

std::string mousePacketBytes(const Terminal& terminal, int buttonFlags, const MousePoint& point) {
    return (terminal.modes.send8bit ? "\x9B" : "\x1B[") + report(terminal.mouse.protocol, buttonFlags, point);
}

void sendMouseEvent(Terminal& terminal, int buttonFlags, const MousePoint& point) {
    terminal.sendResponse(mousePacketBytes(terminal, buttonFlags, point));
}

void sendMouseMotion(Terminal& terminal, int buttonFlags, const MousePoint& point) {
    sendMouseEvent(terminal, buttonFlags + motionFlag, point);
}

bool sendHostMouse(Terminal& terminal, const HostMouseEvent& event) {
    constexpr std::int64_t farthest = std::numeric_limits<std::int64_t>::max();
    const auto [cell, pixel] = event.point;
    if (cell.col < 0 || cell.col >= terminal.cols() || cell.row < 0 || cell.row >= terminal.rows())
        return false;
    if (pixel.col == farthest || pixel.row == farthest || event.modifiers > 15) return false;
    if (!wantsToHear(terminal, event.action, event.button)) return false;
    const MouseModifiers modifiers{.shift = (event.modifiers & 1) != 0,
                                   .meta = (event.modifiers & 2) != 0,
                                   .control = (event.modifiers & 4) != 0};
    sendMouseEvent(terminal, hostFlags(event.action, event.button) | modifierFlags(terminal, modifiers),
                   event.point);
    return true;
}

std::uint32_t hostPointerModes(const Terminal& terminal) {
    return static_cast<std::uint32_t>(terminal.mouse.mode) |
           static_cast<std::uint32_t>(terminal.mouse.protocol) << 3 |
           std::uint32_t{terminal.mouse.shiftCapture} << 6 |
           std::uint32_t{terminal.modes.alternateScroll} << 7 |
           std::uint32_t{terminal.isCurrentBufferAlternate()} << 8;
}

void cmdSetShiftEscape(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    const std::int64_t value = parameters.empty() ? 0 : parameters[0];
    if (value <= 1) terminal.setMouseShiftCapture(value == 1);
}

} // namespace cobaltine
