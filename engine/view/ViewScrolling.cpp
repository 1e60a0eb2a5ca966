#include "engine/process/EscapeSequences.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/PixelGrid.h"

#include <algorithm>

// How a view moves through what its terminal keeps.

namespace cobaltine {

namespace {

std::int64_t lastTopRow(const Buffer& buffer) {
    return std::max<std::int64_t>(0, buffer.lines().count() - buffer.rows());
}

} // namespace

double TerminalView::scrollPosition() const {
    return parts_->locked([](const Terminal& terminal) {
        const Buffer& buffer = terminal.buffer();
        if (terminal.isCurrentBufferAlternate() || buffer.yDisp() <= 0) return 0.0;
        const std::int64_t last = lastTopRow(buffer);
        return buffer.yDisp() < last ? static_cast<double>(buffer.yDisp()) / static_cast<double>(last) : 1.0;
    });
}

double TerminalView::scrollThumbsize() const {
    return parts_->locked([](const Terminal& terminal) {
        constexpr double smallest = 0.01;
        if (terminal.isCurrentBufferAlternate()) return 0.0;
        const Buffer& buffer = terminal.buffer();
        return std::max(static_cast<double>(buffer.rows()) / static_cast<double>(buffer.lines().count()),
                        smallest);
    });
}

bool TerminalView::canScroll() const {
    return parts_->locked([](const Terminal& terminal) {
        return !terminal.isCurrentBufferAlternate() && terminal.buffer().hasScrollback() &&
               lastTopRow(terminal.buffer()) > 0;
    });
}

/// The position that a row gives leads back to that row.
void TerminalView::scrollToPosition(double position) {
    const double part = position > 0 ? std::min(position, 1.0) : 0;
    scrollTo(parts_->locked([&](const Terminal& terminal) {
        return static_cast<std::int64_t>(
            platform::steadied(part * static_cast<double>(lastTopRow(terminal.buffer()))));
    }));
}

void TerminalView::scrollTo(std::int64_t row, Notify accessibility) {
    const bool hasMoved = parts_->locked([&](Terminal& terminal) {
        Buffer& buffer = terminal.buffer();
        const std::int64_t last = lastTopRow(buffer);
        row = std::clamp<std::int64_t>(row, 0, last);
        // The alternate screen has nowhere to scroll, and says nothing of where the other one stands.
        if (!terminal.isCurrentBufferAlternate()) parts_->userScrolling = terminal.userScrolling = row < last;
        if (row == buffer.yDisp()) return false;
        buffer.setYDisp(row);
        terminal.markRowDirty(0);
        terminal.markRowDirty(terminal.rows()); // one past the end: the whole screen
        return true;
    });
    if (!hasMoved) return;
    parts_->renderOwner->mailbox.state.withLock(
        [&](auto& state) { state.suppressAccessibility = accessibility == Notify::no; });
    parts_->frames.request();
    if (parts_->owner) parts_->owner->scrolled(*this, scrollPosition());
    parts_->frames.requestScroller();
    parts_->scroller.viewMoved();
}

/// Any number may come from a host.
static std::int64_t checkedLines(const Buffer& buffer, std::int64_t lines) {
    return std::clamp(lines, -buffer.lines().count(), buffer.lines().count());
}

void TerminalView::scrollUp(std::int64_t lines) {
    scrollTo(parts_->locked([&](const Terminal& terminal) {
        const Buffer& buffer = terminal.buffer();
        return buffer.yDisp() - checkedLines(buffer, lines);
    }));
}

void TerminalView::scrollDown(std::int64_t lines) {
    scrollTo(parts_->locked([&](const Terminal& terminal) {
        const Buffer& buffer = terminal.buffer();
        return buffer.yDisp() + checkedLines(buffer, lines);
    }));
}

/// None on the alternate screen, which has nothing to scroll.
static std::optional<std::int64_t> pageHeight(const TerminalView::Parts& parts) {
    return parts.locked([](const Terminal& terminal) {
        return terminal.isCurrentBufferAlternate() ? std::nullopt : std::optional(terminal.rows());
    });
}

void TerminalView::pageUp() {
    const auto rows = pageHeight(*parts_);
    rows ? scrollUp(*rows) : send(EscapeSequences::cmdPageUp);
}

void TerminalView::pageDown() {
    const auto rows = pageHeight(*parts_);
    rows ? scrollDown(*rows) : send(EscapeSequences::cmdPageDown);
}

/// Where the user types, the user looks.
void TerminalView::ensureCaretIsVisible() {
    if (!parts_->userScrolling) return; // behind a flood the lock takes its time
    const auto row = parts_->locked([](const Terminal& terminal) {
        const Buffer& buffer = terminal.buffer();
        const std::int64_t caret = buffer.yBase() + buffer.y();
        const bool isVisible = caret >= buffer.yDisp() && caret < buffer.yDisp() + terminal.rows();
        return isVisible || terminal.synchronizedOutput.active ? std::nullopt : std::optional(buffer.yBase());
    });
    if (row) scrollTo(*row);
}

ScrollerStyle TerminalView::scrollerStyle() const {
    return parts_->scroller.style();
}
void TerminalView::setScrollerStyle(ScrollerStyle style) {
    parts_->scroller.setStyle(style);
}

} // namespace cobaltine
