#include "engine/interaction/PointerPress.h"

#include "engine/reports/PromptClicks.h"
#include "engine/selection/SelectionService.h"

#include <algorithm>
#include <chrono>
#include <cmath>

namespace cobaltine {

using platform::KeyModifier;

namespace {

constexpr auto scrollPause = std::chrono::milliseconds(50);

/// Rows in one step, by how many rows the pointer is away.
std::int64_t scrollSpeed(std::int64_t distance, std::int64_t screenRows) {
    if (distance >= 10) return std::max<std::int64_t>(screenRows, 20);
    if (distance >= 6) return 10;
    return distance >= 2 ? 3 : 1;
}

SemanticPromptClickModifiers promptModifiers(platform::KeyModifiers held) {
    SemanticPromptClickModifiers result;
    result.set(SemanticPromptClickModifier::shift, held.contains(KeyModifier::shift));
    result.set(SemanticPromptClickModifier::control, held.contains(KeyModifier::control));
    result.set(SemanticPromptClickModifier::option, held.contains(KeyModifier::option));
    result.set(SemanticPromptClickModifier::command, held.contains(KeyModifier::command));
    return result;
}

} // namespace

PointerPress::PointerPress(PointerHost& host, PointerReports& reports, LinkUnderPointer& links)
    : host_(host), reports_(reports), links_(links) {
    scrollTimer_.setInterval(scrollPause);
    scrollTimer_.callOnTimeout([this] { scrollOn(); });
}

std::optional<PointerPress::Selecting> PointerPress::selecting() const {
    if (!press_ || !(press_->isDrag || press_->isKeptLocal)) return std::nullopt;
    return press_->selectsBlock ? Selecting::block : Selecting::text;
}

// ---- Press

void PointerPress::press(const PointerEvent& event) {
    const bool wasSelecting = selecting().has_value();
    stopScrolling();
    press_ = Press{.event = event,
                   .isOnLink = links_.pressed(event),
                   .selectsBlock = event.clickCount == 1 && event.modifiers.contains(KeyModifier::option)};
    host_.report(host_.locked([&](Terminal& terminal) { return begin(terminal); }));
    if (wasSelecting) host_.refreshPointer();
}

std::string PointerPress::begin(Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    const Position cell = ringCell(terminal, press_->event.place);
    press_->lastingCell = {.col = cell.col, .row = cell.row + buffer.linesTop()};
    press_->viewCell = {.col = cell.col, .row = cell.row - buffer.yDisp()};
    press_->selectionWasActive = host_.selection().isActive();
    terminal.mouse.primaryPressLocation = cell;
    gesture_.begin();
    press_->isLocal = !isPrograms(terminal);
    if (press_->isLocal) {
        selectByClicks(cell);
        return {};
    }
    press_->isHeldBack = press_->selectsBlock || press_->isOnLink;
    return press_->isHeldBack ? std::string() : reports_.pressBytes(terminal, press_->event);
}

void PointerPress::selectByClicks(Position cell) {
    SelectionService& selection = host_.selection();
    if (press_->event.clickCount == 2) return selection.selectWordOrExpression(cell);
    if (press_->event.clickCount != 1) return selection.select(cell.row);
    if (!selection.isActive()) return;
    press_->event.modifiers.contains(KeyModifier::shift) ? selection.shiftExtend(cell)
                                                         : selection.selectNone();
}

/// All of a gesture belongs to whoever got the press, also when the user lets go of Shift in between: a
/// program would take the button for held, or hear only the end of what selects text.
bool PointerPress::isPrograms(const Terminal& terminal) const {
    return sendButtonPress(terminal.mouse.mode) && !press_->isLocal && !press_->isKeptLocal &&
           reports_.mayReport(terminal, press_->event.modifiers);
}

// ---- Drag

void PointerPress::drag(const PointerEvent& event) {
    if (!press_) return;
    const bool wasSelecting = selecting().has_value();
    lastPlace_ = event.place;
    scrollStep_ = 0;
    host_.report(host_.locked([&](Terminal& terminal) {
        std::string report = settleHeldBack(terminal, event.place);
        if (press_->isHeldBack) return report;
        if (isPrograms(terminal)) {
            if (sendButtonTracking(terminal.mouse.mode)) report += reports_.motionBytes(terminal, event);
        } else if (press_->isDrag || isDragTo(terminal, event.place)) {
            extend(terminal, event.place);
            scrollStep_ = scrollStep(terminal, event);
        }
        return report;
    }));
    if (scrollStep_ == 0) {
        scrollTimer_.stop();
    } else if (!scrollTimer_.isActive()) {
        scrollTimer_.start();
    }
    if (!wasSelecting && selecting()) host_.refreshPointer();
}

bool PointerPress::isDragTo(const Terminal& terminal, const PointerPlace& place) const {
    const Position cell = ringCell(terminal, place);
    if (Position{.col = cell.col, .row = cell.row - terminal.buffer().yDisp()} != press_->viewCell)
        return true;
    const Position from = press_->event.place.pixel;
    return std::hypot(place.pixel.col - from.col, place.pixel.row - from.row) >= host_.grid().dragDistance();
}

/// What was held back as a click of the user's is now a drag: a block selection, or the program's after all.
std::string PointerPress::settleHeldBack(const Terminal& terminal, const PointerPlace& place) {
    if (!press_->isHeldBack || !isDragTo(terminal, place)) return {};
    press_->isHeldBack = false;
    press_->isKeptLocal = press_->selectsBlock;
    return isPrograms(terminal) ? reports_.pressBytes(terminal, press_->event) : std::string();
}

void PointerPress::extend(const Terminal& terminal, const PointerPlace& place) {
    SelectionService& selection = host_.selection();
    // A press that was the program's has left an older selection alone.
    const bool goesOn = press_->isDrag || press_->isLocal;
    if (!selection.isActive() || !goesOn) {
        const Position start{.col = press_->lastingCell.col,
                             .row = std::clamp<std::int64_t>(
                                 press_->lastingCell.row - terminal.buffer().linesTop(), 0,
                                 std::max<std::int64_t>(terminal.buffer().lines().count() - 1, 0))};
        press_->selectsBlock ? selection.startBlockSelection(start) : selection.startSelection(start);
    }
    selection.dragExtend(ringCell(terminal, place));
    press_->isDrag = true;
}

// ---- Scrolling while the pointer is beyond the view

std::int64_t PointerPress::scrollStep(const Terminal& terminal, const PointerEvent& event) const {
    const Buffer& buffer = terminal.buffer();
    const std::int64_t row = ringCell(terminal, event.place).row - buffer.yDisp();
    if (event.place.pixel.row < 0 || event.edge == ScreenEdge::upper)
        return -scrollSpeed(-row, terminal.rows());
    const bool isBelow = row >= terminal.rows() || event.edge == ScreenEdge::lower;
    return isBelow && buffer.yDisp() < buffer.yBase() ? scrollSpeed(row - terminal.rows(), terminal.rows())
                                                      : 0;
}

void PointerPress::scrollOn() {
    if (!press_ || scrollStep_ == 0) return;
    host_.scrollBy(scrollStep_);
    host_.locked([&](Terminal& terminal) {
        if (host_.selection().isActive()) host_.selection().dragExtend(ringCell(terminal, lastPlace_));
    });
}

void PointerPress::stopScrolling() {
    scrollTimer_.stop();
    scrollStep_ = 0;
}

// ---- Release

void PointerPress::release(const PointerEvent& event) {
    if (!press_) return;
    stopScrolling();
    host_.report(host_.locked([&](Terminal& terminal) {
        std::string report = settleHeldBack(terminal, event.place);
        const bool isUsers = !press_->isHeldBack && !isPrograms(terminal);
        if (isUsers && !press_->isDrag && !press_->wasDeep && isDragTo(terminal, event.place))
            extend(terminal, event.place);
        return report;
    }));
    const bool hasModifiers = !promptModifiers(event.modifiers).isEmpty();
    if (!(hasModifiers && moveShellCursor(event)) && !endsOnLink(event) && !reportRelease(event) &&
        !hasModifiers)
        moveShellCursor(event);
    end();
}

/// The program hears nothing of a click that opens a link, nor of the second one of a double click there. All
/// other clicks that it asked for are its own.
bool PointerPress::endsOnLink(const PointerEvent& event) {
    const bool isUsers = press_->isLocal || (press_->isHeldBack && press_->isOnLink);
    if (!isUsers || press_->isDrag || press_->wasDeep) return false;
    if (press_->event.clickCount > 1) return press_->isHeldBack;
    return links_.clicked(event);
}

bool PointerPress::reportRelease(const PointerEvent& event) {
    bool isReported = false;
    host_.report(host_.locked([&](Terminal& terminal) {
        std::string report;
        if (press_->isHeldBack && isPrograms(terminal)) report = reports_.pressBytes(terminal, press_->event);
        isReported = isPrograms(terminal) && sendButtonRelease(terminal.mouse.mode);
        if (isReported) report += reports_.releaseBytes(terminal, event);
        return report;
    }));
    return isReported;
}

bool PointerPress::moveShellCursor(const PointerEvent& event) {
    if (press_->wasDeep) return false;
    const SemanticPromptClickModifiers modifiers = promptModifiers(event.modifiers);
    const std::string keys = host_.locked([&](Terminal& terminal) {
        const SemanticPromptPointerSnapshot click{.selectionWasActive = press_->selectionWasActive,
                                                  .didDrag = press_->isDrag,
                                                  .clickCount = press_->event.clickCount,
                                                  .pressWasSemanticEligible = press_->isLocal,
                                                  .selectionIsActiveAtRelease = host_.selection().isActive()};
        return mightRouteSemanticPromptClick(terminal, modifiers, click)
                   ? answerToPromptClick(terminal, ringCell(terminal, event.place), modifiers)
                   : std::string();
    });
    if (!keys.empty()) host_.type(keys);
    return !keys.empty();
}

void PointerPress::end() {
    const bool wasSelecting = selecting().has_value();
    const bool wasUsers = press_->isUsers();
    press_.reset();
    host_.locked([](Terminal& terminal) { terminal.mouse.primaryPressLocation.reset(); });
    if (wasSelecting) host_.refreshPointer();
    if (wasUsers) gesture_.end();
}

void PointerPress::cancel() {
    if (!press_ || !(press_->isUsers() || press_->isHeldBack)) return; // a program waits for the release
    const bool wasSelecting = selecting().has_value();
    stopScrolling();
    press_.reset();
    if (wasSelecting) host_.refreshPointer();
}

void PointerPress::changePressure(std::int64_t stage, float pressure) {
    const bool isDeep = host_.locked([&](Terminal& terminal) {
        const std::optional<Position> cell = terminal.updatePressure(stage, pressure);
        if (cell) host_.selection().selectWordOrExpression(*cell);
        return cell.has_value();
    });
    if (!isDeep || !press_) return;
    const bool wasSelecting = std::exchange(press_->isDrag, false);
    press_->wasDeep = true;
    stopScrolling();
    if (wasSelecting) host_.refreshPointer();
}

} // namespace cobaltine
