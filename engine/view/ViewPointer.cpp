#include "engine/view/ViewPointer.h"

#include "engine/interaction/PointerShape.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/qt/FingerMove.h"
#include "platform/qt/KeyModifiers.h"

#include <QApplication>
#include <QScreen>
#include <QStyleHints>
#include <algorithm>
#include <cmath>

namespace cobaltine {

using platform::KeyModifier;
using platform::KeyModifiers;

namespace {

/// Any number may come from a host.
double checkedSensitivity(double wanted) {
    return wanted > 0.05 ? std::min(wanted, 1000.0) : 0.05;
}

std::optional<PointerButton> pointerButton(Qt::MouseButton button) {
    switch (button) {
    case Qt::LeftButton: return PointerButton::left;
    case Qt::MiddleButton: return PointerButton::middle;
    case Qt::RightButton: return PointerButton::right;
    default: return std::nullopt;
    }
}

PointerButton heldButton(Qt::MouseButtons held) {
    if (held.testFlag(Qt::LeftButton)) return PointerButton::left;
    if (held.testFlag(Qt::RightButton)) return PointerButton::right;
    return held.testFlag(Qt::MiddleButton) ? PointerButton::middle : PointerButton::none;
}

ScreenEdge screenEdge(QPoint onScreen) {
    if (!QGuiApplication::screenAt(onScreen - QPoint(0, 1))) return ScreenEdge::upper;
    return QGuiApplication::screenAt(onScreen + QPoint(0, 1)) ? ScreenEdge::none : ScreenEdge::lower;
}

} // namespace

ViewPointer::ViewPointer(TerminalView::Parts& parts)
    : parts_(parts), links_(parts.links.pointed), wheel_(*this, reports_, parts.desktop.uptime()) {
    qApp->installEventFilter(this);
}

bool ViewPointer::eventFilter(QObject* receiver, QEvent* event) {
    if (!at_) return false;
    if (event->type() == QEvent::Enter) {
        if (receiver->parent() == &parts_.view) left();
    } else if (event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease) {
        const KeyModifiers held = platform::keyModifiers(static_cast<QKeyEvent*>(event)->modifiers());
        if (held != modifiers_ && receiver->isWidgetType() && receiver != &parts_.view)
            modifiersChanged(held);
    }
    return false;
}

PointerSettings ViewPointer::settings() const {
    return {.allowMouseReporting = reports_.isAllowed,
            .scrollSensitivity = wheel_.sensitivity,
            .copyOnSelect = clipboard.copyOnSelect};
}

void ViewPointer::setSettings(const PointerSettings& settings) {
    reports_.isAllowed = settings.allowMouseReporting;
    wheel_.sensitivity = checkedSensitivity(settings.scrollSensitivity);
    clipboard.copyOnSelect = settings.copyOnSelect;
    refreshPointer();
}

// ---- Events

void ViewPointer::pressed(QMouseEvent& event) {
    const PointerEvent press = read(event);
    switch (event.button()) {
    case Qt::LeftButton: return press_.press(press);
    case Qt::MiddleButton:
        if (!reports_.press(press)) clipboard.pastePrimarySelection();
        return;
    case Qt::RightButton:
        programHasRightButton_ = reports_.press(press);
        if (!programHasRightButton_) event.ignore();
        return;
    default: event.ignore();
    }
}

void ViewPointer::released(QMouseEvent& event) {
    const PointerEvent release = read(event);
    if (event.button() == Qt::LeftButton) {
        press_.release(release);
        refreshPointer();
    } else if (!pointerButton(event.button()) || !reports_.release(release)) {
        event.ignore();
    }
}

/// Most motions are nobody's business, and must not wait for the terminal's lock.
void ViewPointer::moved(const QMouseEvent& event) {
    const KeyModifiers modifiers = platform::keyModifiers(event.modifiers());
    const bool isFree = event.buttons() == Qt::NoButton;
    const bool isPrograms = programHearsMotions();
    if (isFree && !isPrograms && modifiers == modifiers_ && !links_.followsMotion(modifiers)) {
        at_ = event.scenePosition();
        return;
    }
    const PointerEvent motion = read(event);
    if (event.buttons().testFlag(Qt::LeftButton)) return press_.drag(motion);
    refreshPointer();
    if (!isFree) {
        reports_.drag(motion);
    } else if (isPrograms) {
        reports_.motion(motion);
    }
}

void ViewPointer::turned(QWheelEvent& event) {
    const KeyModifiers modifiers = platform::keyModifiers(event.modifiers());
    // On X11 Qt takes Alt for the wish to scroll sideways.
    const bool isSideways =
        QGuiApplication::platformName() == "xcb" && modifiers.contains(KeyModifier::option);
    const QPointF at =
        parts_.view.window()->mapFromGlobal(event.globalPosition()); // the scene's is none here
    wheel_.turn({.pointer = {.place = place(at), .modifiers = modifiers, .button = PointerButton::none},
                 .angle = isSideways ? event.angleDelta().x() : event.angleDelta().y(),
                 .linesPerNotch = QApplication::wheelScrollLines(),
                 .points = platform::fingerMove(event).y()},
                parts_.desktop.uptime());
}

void ViewPointer::left() {
    at_.reset();
    refreshPointer();
}

void ViewPointer::modifiersChanged(KeyModifiers modifiers) {
    const KeyModifiers kinds{KeyModifier::shift, KeyModifier::control, KeyModifier::option,
                             KeyModifier::command};
    modifiers_ = KeyModifiers::fromRaw(modifiers.raw() & kinds.raw());
    refreshPointer();
}

/// The release of keys and buttons goes elsewhere, too.
void ViewPointer::windowLost() {
    press_.cancel();
    modifiersChanged({});
}

PointerEvent ViewPointer::read(const QMouseEvent& event) {
    at_ = event.scenePosition(); // the only one that is exact at fractional scales
    modifiers_ = platform::keyModifiers(event.modifiers());
    const QPoint onScreen = event.globalPosition().toPoint();
    PointerEvent result{.place = place(*at_),
                        .modifiers = modifiers_,
                        .button = pointerButton(event.button()).value_or(heldButton(event.buttons())),
                        .edge = screenEdge(onScreen)};
    if (event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick) {
        const QStyleHints& desktop = *QGuiApplication::styleHints();
        result.clickCount =
            clicks_.count({.button = result.button,
                           .time = std::chrono::milliseconds(event.timestamp()),
                           .at = {.col = onScreen.x(), .row = onScreen.y()}},
                          {.interval = std::chrono::milliseconds(desktop.mouseDoubleClickInterval()),
                           .distance = desktop.mouseDoubleClickDistance()});
    }
    return result;
}

/// The column is that of the letter which is seen there, also on lines of double width and in text that reads
/// from right to left.
PointerPlace ViewPointer::place(QPointF inWindow) const {
    const QPointF corner = parts_.view.mapTo(parts_.view.window(), QPointF(0, 0));
    PointerPlace result = grid().place({inWindow.x(), inWindow.y()}, {corner.x(), corner.y()});
    parts_.renderOwner->withSnapshot([&](const TerminalSnapshot& snapshot) {
        std::int64_t& column = result.cell.col;
        const auto* row = snapshot.row(snapshot.firstRow + result.cell.row);
        if (!row || column < 0 || column >= snapshot.cols) return;
        if (row->line.renderMode() != RenderLineMode::single) column /= 2;
        if (!row->bidiLayout || parts_.frames.look.bidiHostPolicy != BidiHostPolicy::respectTerminal) return;
        const std::vector<std::int64_t>& columns = row->bidiLayout->visualToLogicalCol;
        if (column < std::ssize(columns)) column = columns[static_cast<std::size_t>(column)];
    });
    return result;
}

// ---- The pointer's shape

bool ViewPointer::programHearsMotions() const {
    return sendMotionEvent(parts_.delegate.mouseMode.withLock([](MouseMode mode) { return mode; }));
}

void ViewPointer::refreshPointer() {
    MousePointerShape shape = parts_.view.pointerShape(modifiers_);
    parts_.links.setKeyHeld(modifiers_.contains(KeyModifier::control));
    const bool isOverText = at_ && !press_.selecting() && parts_.view.underMouse();
    if (!isOverText) {
        links_.left();
    } else if (links_.pointsAt(place(*at_), modifiers_)) {
        shape = MousePointerShape::pointer;
    }
    if (shape != std::exchange(shown_, shape)) parts_.view.setCursor(cursorOf(shape));
}

MousePointerShape ViewPointer::shape(KeyModifiers modifiers) const {
    ViewTerminalDelegate& mirrors = parts_.delegate;
    const auto value = [](const auto& current) { return current; };
    return pointerShape(
        {.selecting = press_.selecting(),
         .isPrograms = reports_.isAllowed && mirrors.mouseMode.withLock(value) != MouseMode::off,
         .programClaimsShift = mirrors.mouseShiftCapture.withLock(value),
         .programsShape = mirrors.pointerShape.withLock(value),
         .modifiers = modifiers});
}

// ---- What the rules want

Terminal& ViewPointer::terminal() {
    return *parts_.terminal;
}
SelectionService& ViewPointer::selection() {
    return *parts_.selection;
}
PointerGrid ViewPointer::grid() const {
    const ViewGeometry& geometry = parts_.size.geometry();
    return {.cell = geometry.cellPixels, .scale = geometry.scale};
}

void ViewPointer::type(std::string_view keys) {
    parts_.input.send({reinterpret_cast<const std::uint8_t*>(keys.data()), keys.size()});
}

void ViewPointer::paste(std::string_view text) {
    parts_.kittyClipboard.pasteText(text);
}
bool ViewPointer::sendPasteEvent(KittyClipboardLocation location) {
    return parts_.kittyClipboard.sendPasteEvent(location);
}

/// On the road of the terminal's own answers, but at once: what the user does next must not overtake it.
void ViewPointer::report(std::string_view bytes) {
    if (bytes.empty()) return;
    parts_.input.deliverWaiting();
    parts_.locked([&](Terminal& terminal) { terminal.sendResponse(bytes); });
    parts_.delegate.deliverReplies(parts_.view);
}

void ViewPointer::scrollBy(std::int64_t rows) {
    rows < 0 ? parts_.view.scrollUp(-rows) : parts_.view.scrollDown(rows);
    if (!parts_.view.canScroll()) return;
    parts_.frames.requestScroller();
    parts_.scroller.viewMoved(); // at the end of the text, too: the user may want the knob
}

void ViewPointer::selectionFinished() {
    if (parts_.owner) parts_.owner->selectionFinished(parts_.view);
    clipboard.selectionFinished();
}

} // namespace cobaltine
