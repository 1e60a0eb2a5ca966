#include "engine/interaction/PointerReports.h"

namespace cobaltine {

using platform::KeyModifier;

namespace {

constexpr int motionFlag = 32;
constexpr int noButton = 0;

int programsNumber(PointerButton button) {
    switch (button) {
    case PointerButton::middle: return 1;
    case PointerButton::right: return 2;
    case PointerButton::left:
    case PointerButton::none: break;
    }
    return noButton;
}

MouseModifiers mouseModifiers(platform::KeyModifiers held) {
    return {.shift = held.contains(KeyModifier::shift),
            .meta = held.contains(KeyModifier::option),
            .control = held.contains(KeyModifier::control)};
}

} // namespace

/// What follows a press goes where that went, whatever the user does with Shift meanwhile.
bool PointerReports::press(const PointerEvent& event) {
    programs_.erase(event.button);
    const bool isReported = reportIf(sendButtonPress, event, &PointerReports::pressBytes);
    if (isReported) programs_.insert(event.button);
    return isReported;
}
bool PointerReports::release(const PointerEvent& event) {
    const bool isReported =
        programs_.contains(event.button) && reportIf(sendButtonRelease, event, &PointerReports::releaseBytes);
    programs_.erase(event.button);
    return isReported;
}
bool PointerReports::drag(const PointerEvent& event) {
    return programs_.contains(event.button) &&
           reportIf(sendButtonTracking, event, &PointerReports::motionBytes);
}

bool PointerReports::reportIf(bool (*isWanted)(MouseMode), const PointerEvent& event, Encoding encode) {
    const auto report = host_.locked([&](Terminal& terminal) -> std::optional<std::string> {
        const bool isPrograms = programs_.contains(event.button) || mayReport(terminal, event.modifiers);
        if (!isPrograms || !isWanted(terminal.mouse.mode)) return std::nullopt;
        return (this->*encode)(terminal, event);
    });
    if (report) host_.report(*report);
    return report.has_value();
}

/// Whoever asks for every motion gets it, also while the buttons are the user's.
void PointerReports::motion(const PointerEvent& event) {
    host_.report(host_.locked([&](Terminal& terminal) {
        return sendMotionEvent(terminal.mouse.mode) ? motionBytes(terminal, event) : std::string();
    }));
}

bool PointerReports::mayReport(const Terminal& terminal, platform::KeyModifiers modifiers) const {
    return isAllowed && (terminal.mouse.shiftCapture || !modifiers.contains(KeyModifier::shift));
}

std::string PointerReports::pressBytes(const Terminal& terminal, const PointerEvent& event) {
    const int button = programsNumber(event.button);
    return bytes(terminal, encodeButton(terminal, button, false, mouseModifiers(event.modifiers)), event);
}

std::string PointerReports::releaseBytes(const Terminal& terminal, const PointerEvent& event) {
    const int button = programsNumber(event.button);
    return bytes(terminal, encodeButton(terminal, button, true, mouseModifiers(event.modifiers)), event);
}

std::string PointerReports::motionBytes(const Terminal& terminal, const PointerEvent& event) {
    const MousePoint point = host_.grid().screenPoint(terminal, event.place);
    const bool countsPixels = terminal.mouse.protocol == MouseProtocolEncoding::sgrPixel;
    if (last_ && (countsPixels ? last_->pixel == point.pixel : last_->cell == point.cell)) return {};
    const bool isFree = event.button == PointerButton::none;
    const int flags =
        encodeButton(terminal, programsNumber(event.button), isFree, mouseModifiers(event.modifiers));
    return bytes(terminal, flags + motionFlag, event);
}

std::string PointerReports::wheelBytes(const Terminal& terminal, const PointerEvent& event, Wheel direction) {
    const int button = direction == Wheel::up ? 4 : 5;
    return bytes(terminal, encodeButton(terminal, button, false, mouseModifiers(event.modifiers)), event);
}

std::string PointerReports::bytes(const Terminal& terminal, int flags, const PointerEvent& event) {
    last_ = host_.grid().screenPoint(terminal, event.place);
    return mousePacketBytes(terminal, flags, *last_);
}

} // namespace cobaltine
