#include "engine/frames/TerminalRenderSession.h"

#include "engine/model/Profiling.h"
#include "engine/selection/SearchService.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

/// From 0, the oldest line, to 1, the live screen.
double scrollPosition(const Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    if (terminal.isCurrentBufferAlternate() || buffer.yDisp() <= 0) return 0;
    const std::int64_t above = buffer.lines().count() - buffer.rows();
    return buffer.yDisp() < above ? static_cast<double>(buffer.yDisp()) / static_cast<double>(above) : 1;
}

ScrollerState scroller(const Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    const std::int64_t lines = buffer.lines().count();
    if (terminal.isCurrentBufferAlternate()) return {};
    constexpr double smallestKnob = 0.01;
    const double shown = lines > 0 ? static_cast<double>(buffer.rows()) / static_cast<double>(lines) : 1;
    return {.isEnabled = buffer.hasScrollback() && buffer.rows() < lines,
            .doubleValue = scrollPosition(terminal),
            .knobProportion = std::max(shown, smallestKnob)};
}

/// The rows in points of the view, and a hair of the row below, where letters may reach.
platform::Rect rectOf(RowRange rows, std::int64_t rowCount, const FrameViewState& viewState) {
    const double height = viewState.cellDimension.height;
    const double top = viewState.viewFrameHeight - static_cast<double>(rows.first) * height;
    const double bottom = viewState.viewFrameHeight - static_cast<double>(rows.last + 2) * height;
    const double y = rows.last >= rowCount - 1 ? 0 : std::max(0.0, bottom);
    return {.x = 0, .y = y, .width = viewState.viewBounds.width, .height = top - y};
}

} // namespace

std::optional<PreparedFrame> TerminalRenderSession::prepare(const FramePreparationRequest& request,
                                                            TerminalRenderMailbox& mailbox) {
    std::optional<Report> report = terminal->terminalLock.withLock([&] { return copy(request, mailbox); });
    if (!report) {
        // The scroller is still out of date.
        if (request.updateScroller) mailbox.state.withLock([](auto& state) { state.updateScroller = true; });
        return std::nullopt;
    }
    return finish(std::move(*report), request, mailbox);
}

PreparedFrame TerminalRenderSession::finish(Report report, const FramePreparationRequest& request,
                                            TerminalRenderMailbox& mailbox) {
    update_.finish(request.viewState);
    MainFrameEffects& effects = report.effects;
    const std::optional<platform::Rect> region = repaintRegion(report, request.viewState);
    const std::optional<SnapshotCursor>& cursor = snapshot().cursor;
    const bool showsCursorRow =
        cursor && cursor->screenRow >= 0 && cursor->screenRow < std::ssize(snapshot().rows);
    if (request.viewState.notifyUpdateChanges) {
        if (report.dirtyRows)
            effects.rangeChanged = {report.dirtyRows->first,
                                    std::min(report.dirtyRows->last, snapshot().rowCount - 1)};
        else if (!region && showsCursorRow)
            effects.rangeChanged = {cursor->screenRow, cursor->screenRow};
    }
    effects.notifyAccessibility = report.dirtyRows && request.notifyAccessibility;
    // A little later than the pause, so that it is over for certain.
    effects.searchRetryDelay = update_.takeSearchRetryDelay().transform(
        [](platform::Duration delay) { return std::chrono::duration<double>(delay).count() + 0.02; });
    effects.blinkRows = blinkRows();
    mailbox.state.withLock([&](auto& state) { state.blinkRows = effects.blinkRows; });
    return PreparedFrame{.mainEffects = std::move(effects),
                         .region = region,
                         .cursor = cursor,
                         .cursorRowCount = snapshot().rowCount};
}

void TerminalRenderSession::updateSnapshot(const FrameViewState& viewState) {
    const bool isUpdated = terminal->terminalLock.withLock(
        [&] { return update_.copy(*terminal, viewState, SnapshotSelectionState(*selection), *search); });
    // A screen that its program holds back is still shown at the view's new size.
    if (isUpdated || snapshot().renderContext) update_.finish(viewState);
}

auto TerminalRenderSession::copy(const FramePreparationRequest& request, TerminalRenderMailbox& mailbox)
    -> std::optional<Report> {
    Report report;
    report.effects.resizedTo = resize(request, mailbox);
    report.effects.selection = SnapshotSelectionState(*selection);
    if (!update_.copy(*terminal, request.viewState, report.effects.selection, *search)) return std::nullopt;
    report.effects.scrollPosition = scrollPosition(*terminal);
    if (request.updateScroller) report.effects.scroller = scroller(*terminal);
    report.dirtyRows = terminal->getUpdateRange();
    if (report.dirtyRows) terminal->clearUpdateRange();
    return report;
}

/// The size that a window waits for, unless the terminal has got another one since.
std::optional<FrameTerminalSize> TerminalRenderSession::resize(const FramePreparationRequest& request,
                                                               TerminalRenderMailbox& mailbox) {
    const Terminal::CellSize cell{.width = request.viewState.cellPixelWidth,
                                  .height = request.viewState.cellPixelHeight};
    const std::optional<FrameTerminalSize>& size = request.pendingSize;
    if (!size || request.sizeGeneration != mailbox.sizeGeneration() ||
        terminal->hasSize({.cols = size->cols, .rows = size->rows})) {
        terminal->updatePixelGeometry(cell);
        return std::nullopt;
    }
    const ProfilingInterval interval = ProfilingInterval::begin(ProfilingEvent::frameResize);
    selection->setActive(false);
    const bool hasCellSize = cell.width >= 1 && cell.height >= 1;
    terminal->resize({.cols = size->cols, .rows = size->rows},
                     hasCellSize ? std::optional(cell) : std::nullopt);
    search->invalidate();
    interval.end();
    return FrameTerminalSize{terminal->cols(), terminal->rows()};
}

/// What has to be painted anew since the last frame.
std::optional<platform::Rect> TerminalRenderSession::repaintRegion(const Report& report,
                                                                   const FrameViewState& viewState) {
    const std::int64_t rowCount = snapshot().rowCount;
    const std::optional<RowRange> rows = repaintRows_.take(snapshot());
    const bool isWholeScreenDirty = report.dirtyRows && report.dirtyRows->last >= rowCount;
    if (isWholeScreenDirty || rows == RowRange{0, rowCount - 1}) return viewState.viewBounds;
    return rows.transform([&](RowRange changed) { return rectOf(changed, rowCount, viewState); });
}

std::vector<std::int64_t> TerminalRenderSession::blinkRows() const {
    std::vector<std::int64_t> rows;
    for (std::size_t i = 0; i < snapshot().rows.size(); ++i)
        if (snapshot().rows[i]->hasBlinkingText)
            rows.push_back(snapshot().firstRow + static_cast<std::int64_t>(i));
    return rows;
}

} // namespace cobaltine
