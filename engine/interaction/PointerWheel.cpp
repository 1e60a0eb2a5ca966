#include "engine/interaction/PointerWheel.h"

#include "engine/process/EscapeSequences.h"
#include "platform/Log.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

namespace cobaltine {

using platform::KeyModifier;
using Direction = PointerReports::Wheel;

namespace {

constexpr std::int64_t mostAtOnce = 6;
constexpr double perSecond = 100;

/// For whoever wonders what a wheel sends, and where that goes.
void log(const WheelEvent& event, std::int64_t lines, double rest, WheelRoute route) {
    static const char* const wish = std::getenv("COBALTINE_MOUSE_LOG");
    static const bool isOn = wish && std::string_view(wish) == "1";
    if (!isOn) return;
    constexpr const char* routes[] = {"mouse", "cursorKeys", "localScrollback", "none"};
    char line[160];
    std::snprintf(line, sizeof line,
                  "Cobaltine mouse scroll: angle=%d precise=%s accumulated=%g lines=%ld route=%s",
                  event.angle, event.isPrecise() ? "true" : "false", rest, static_cast<long>(lines),
                  routes[static_cast<std::size_t>(route)]);
    platform::printLine(line);
}

} // namespace

std::int64_t WheelDistance::add(double distance, double lineHeight, WheelRoute route) {
    if (!(lineHeight > 0)) return 0;
    if (route_ != route || lineHeight_ != lineHeight) *this = {};
    route_ = route;
    lineHeight_ = lineHeight;
    const double total = remainder_ + distance;
    const double lines = std::trunc(total / lineHeight);
    remainder_ = total - lines * lineHeight;
    return static_cast<std::int64_t>(lines);
}

std::int64_t WheelBudget::take(std::int64_t wanted, platform::Duration now) {
    if (wanted <= 0) return 0;
    const std::chrono::duration<double> elapsed = std::max(now - stamp_, platform::Duration::zero());
    stamp_ = std::max(stamp_, now);
    allowance_ = std::min(allowance_ + elapsed.count() * perSecond, static_cast<double>(mostAtOnce));
    const std::int64_t granted = std::min(wanted, static_cast<std::int64_t>(allowance_));
    allowance_ -= static_cast<double>(granted);
    return granted;
}

void PointerWheel::turn(const WheelEvent& event, platform::Duration now) {
    if (event.angle == 0) return;
    const WheelRoute to =
        host_.locked([&](const Terminal& terminal) { return route(terminal, event.pointer.modifiers); });
    if (to == WheelRoute::none) return distance_.reset();
    const std::int64_t lines = countLines(event, to);
    log(event, lines, distance_.remainder(), to);
    if (lines == 0) return;

    const Direction direction = event.angle > 0 ? Direction::up : Direction::down;
    const std::int64_t notches = event.isPrecise() ? 1 : std::abs(event.angle / WheelEvent::notch);
    const std::int64_t linesAtOnce = std::min(lines, mostAtOnce);
    switch (to) {
    case WheelRoute::localScrollback:
        return host_.scrollBy(direction == Direction::up ? -lines * notches : lines * notches);
    case WheelRoute::cursorKeys: return sendKeys(budget_.take(linesAtOnce * notches, now), direction);
    case WheelRoute::mouse:
        return sendReports(event.pointer, budget_.take(event.isPrecise() ? linesAtOnce : notches, now),
                           direction);
    case WheelRoute::none: return;
    }
}

WheelRoute PointerWheel::route(const Terminal& terminal, platform::KeyModifiers modifiers) const {
    const bool isAlternate = terminal.isCurrentBufferAlternate();
    const bool isUsers = modifiers.contains(KeyModifier::option) ||
                         (modifiers.contains(KeyModifier::shift) && !terminal.mouse.shiftCapture);
    if (isUsers) return isAlternate ? WheelRoute::none : WheelRoute::localScrollback;
    if (reports_.isAllowed && terminal.mouse.mode != MouseMode::off) return WheelRoute::mouse;
    if (!isAlternate) return WheelRoute::localScrollback;
    return terminal.modes.alternateScroll ? WheelRoute::cursorKeys : WheelRoute::none;
}

/// Of a precise movement, or of each notch.
std::int64_t PointerWheel::countLines(const WheelEvent& event, WheelRoute route) {
    if (event.points != 0) {
        const PointerGrid grid = host_.grid();
        return std::abs(distance_.add(event.points * sensitivity * grid.scale, grid.cell.height, route));
    }
    const double perNotch = event.linesPerNotch * sensitivity;
    if (event.isPrecise()) return std::abs(distance_.add(event.angle * perNotch, WheelEvent::notch, route));
    distance_.reset();
    return std::max<std::int64_t>(std::llround(perNotch), 1);
}

void PointerWheel::sendKeys(std::int64_t count, Direction direction) {
    using namespace EscapeSequences;
    const bool isUp = direction == Direction::up;
    for (; count > 0; --count) {
        const bool isApplication =
            host_.locked([](const Terminal& terminal) { return terminal.modes.applicationCursor; });
        host_.type(isApplication ? (isUp ? moveUpApp : moveDownApp) : (isUp ? moveUpNormal : moveDownNormal));
    }
}

void PointerWheel::sendReports(const PointerEvent& event, std::int64_t count, Direction direction) {
    host_.report(host_.locked([&](const Terminal& terminal) {
        std::string reports;
        for (; count > 0; --count) reports += reports_.wheelBytes(terminal, event, direction);
        return reports;
    }));
}

} // namespace cobaltine
