#include "engine/view/ViewSize.h"

#include "engine/selection/SearchService.h"
#include "engine/selection/SelectionService.h"
#include "engine/view/TerminalViewParts.h"

namespace cobaltine {

namespace {

/// Nothing tells that a window's edge is being dragged.
constexpr platform::Duration dragPause = std::chrono::milliseconds(150);

} // namespace

platform::Size ViewSize::effective(QSize size) const {
    const int width = std::max(0, size.width() - parts_.scroller.reservedWidth());
    return {.width = static_cast<double>(width), .height = static_cast<double>(size.height())};
}

void ViewSize::setLineSpacing(double spacing) {
    lineSpacing_ = spacing;
    update();
}

void ViewSize::resized(QSize size) {
    const platform::Instant now = platform::Clock::now();
    const bool isDragged = now - std::exchange(lastResize_, now) < dragPause;
    const bool hasNewScale = geometry_.scale != parts_.view.devicePixelRatioF();
    if (hasNewScale) measure();
    if (isDragged && !hasNewScale) {
        queue(size);
    } else {
        process(size);
    }
    parts_.frames.newSize();
}

/// Takes effect with the next frame, so that a terminal isn't resized more often than it is shown.
void ViewSize::queue(QSize size) {
    if (size.isEmpty()) return;
    const FrameTerminalSize grid = geometry_.grid(effective(size));
    parts_.renderOwner->mailbox.state.withLock([&](auto& state) { state.pendingSize = grid; });
}

bool ViewSize::process(QSize size) {
    if (size.isEmpty()) return false;
    const FrameTerminalSize grid = geometry_.grid(effective(size));
    parts_.renderOwner->mailbox.invalidatePendingSize();

    enum class Change : std::uint8_t { none, pixels, grid };
    const Change change = parts_.locked([&](Terminal& terminal) {
        if (terminal.hasSize({.cols = grid.cols, .rows = grid.rows})) {
            const auto former = terminal.pixelGeometry;
            terminal.updatePixelGeometry(geometry_.cellPixels);
            return terminal.pixelGeometry == former ? Change::none : Change::pixels;
        }
        parts_.selection->setActive(false);
        terminal.resize({.cols = grid.cols, .rows = grid.rows}, geometry_.cellPixels);
        parts_.search->invalidate();
        return Change::grid;
    });
    if (change != Change::none) parts_.gridChanged(grid);
    return change == Change::grid;
}

void ViewSize::checkScale() {
    if (geometry_.scale != parts_.view.devicePixelRatioF()) update();
}

void ViewSize::measure() {
    geometry_ =
        ViewGeometry::of(parts_.frames.look.fonts.normal, lineSpacing_, parts_.view.devicePixelRatioF());
    parts_.delegate.screen.withLock([&](std::optional<ImageScreen>& screen) {
        screen = ImageScreen{.cell = geometry_.cellPixels, .scale = geometry_.scale};
    });
}

void ViewSize::update() {
    measure();
    if (parts_.view.isVisible()) process(parts_.view.size());
    parts_.locked([](Terminal& terminal) { terminal.updateFullScreen(); });
    parts_.frames.newSize();
}

} // namespace cobaltine
