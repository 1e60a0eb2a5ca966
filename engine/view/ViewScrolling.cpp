#include "engine/process/EscapeSequences.h"
#include "engine/view/TerminalViewParts.h"

#include <algorithm>

// How a view moves through what its terminal keeps.

namespace cobaltine {

namespace {

std::int64_t lastTopRow(const Buffer& buffer) {
    return std::max<std::int64_t>(0, buffer.lines().count() - buffer.rows());
}

} // namespace

double TerminalView::scrollPosition() const {
    return parts_->locked("scrollPosition", [](const Terminal& terminal) {
        const Buffer& buffer = terminal.buffer();
        if (terminal.isCurrentBufferAlternate() || buffer.yDisp() <= 0) return 0.0;
        const std::int64_t last = lastTopRow(buffer);
        return buffer.yDisp() < last ? static_cast<double>(buffer.yDisp()) / static_cast<double>(last) : 1.0;
    });
}

void TerminalView::scrollTo(std::int64_t row, Notify accessibility) {
    const bool hasMoved = parts_->locked("scrollTo(row:notifyAccessibility:)", [&](Terminal& terminal) {
        Buffer& buffer = terminal.buffer();
        const std::int64_t last = lastTopRow(buffer);
        row = std::clamp<std::int64_t>(row, 0, last);
        parts_->userScrolling = terminal.userScrolling = row < last;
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
}

void TerminalView::scrollUp(std::int64_t lines) {
    scrollTo(parts_->locked("scrollUp(lines:)", [&](const Terminal& terminal) {
        return std::max<std::int64_t>(0, terminal.buffer().yDisp() - lines);
    }));
}

void TerminalView::scrollDown(std::int64_t lines) {
    scrollTo(parts_->locked("scrollDown(lines:)", [&](const Terminal& terminal) {
        const Buffer& buffer = terminal.buffer();
        return buffer.yDisp() + std::min(lines, lastTopRow(buffer) - buffer.yDisp());
    }));
}

/// None on the alternate screen, which has nothing to scroll.
static std::optional<std::int64_t> pageHeight(const TerminalView::Parts& parts, std::string_view callSite) {
    return parts.locked(callSite, [](const Terminal& terminal) {
        return terminal.isCurrentBufferAlternate() ? std::nullopt : std::optional(terminal.rows());
    });
}

void TerminalView::pageUp() {
    const auto rows = pageHeight(*parts_, "pageUp()");
    rows ? scrollUp(*rows) : send(EscapeSequences::cmdPageUp);
}

void TerminalView::pageDown() {
    const auto rows = pageHeight(*parts_, "pageDown()");
    rows ? scrollDown(*rows) : send(EscapeSequences::cmdPageDown);
}

/// Where the user types, the user looks.
void TerminalView::ensureCaretIsVisible() {
    if (!parts_->userScrolling) return; // behind a flood the lock takes its time
    const auto row = parts_->locked("ensureCaretIsVisible()", [](const Terminal& terminal) {
        const Buffer& buffer = terminal.buffer();
        const std::int64_t caret = buffer.yBase() + buffer.y();
        const bool isVisible = caret >= buffer.yDisp() && caret < buffer.yDisp() + terminal.rows();
        return isVisible || terminal.synchronizedOutput.active ? std::nullopt : std::optional(buffer.yBase());
    });
    if (row) scrollTo(*row);
}

} // namespace cobaltine
