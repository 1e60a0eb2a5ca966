#include "engine/view/TerminalOperations.h"

#include "engine/process/EscapeSequences.h"
#include "engine/reports/OscServices.h"
#include "engine/reports/TextExport.h"
#include "engine/selection/SearchService.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/Margins.h"
#include "engine/view/TerminalViewParts.h"

#include <algorithm>
#include <utility>

namespace cobaltine {

// ---- The grid and what it keeps

void TerminalOperations::resize(std::int64_t cols, std::int64_t rows) {
    constexpr std::int64_t most = 10'000; // a host may pass on anything
    cols = std::clamp(cols, Terminal::minimumCols, most);
    rows = std::clamp(rows, Terminal::minimumRows, most);
    parts_.locked([&](Terminal& terminal) {
        terminal.resize({.cols = cols, .rows = rows}, parts_.size.geometry().cellPixels);
        cobaltine::softReset(terminal);
        parts_.search->invalidate();
    });
    parts_.gridChanged({.cols = cols, .rows = rows});
}

void TerminalOperations::changeScrollback(std::optional<std::int64_t> lines) {
    parts_.locked([&](Terminal& terminal) {
        parts_.search->invalidate();
        terminal.changeScrollback(lines);
    });
    showScroller();
}

void TerminalOperations::clearScrollback() {
    parts_.locked([&](Terminal& terminal) {
        parts_.search->invalidate();
        terminal.clearScrollback();
    });
    showScroller();
}

void TerminalOperations::showScroller() {
    parts_.frames.requestScroller();
    if (parts_.owner) parts_.owner->scrolled(parts_.view, parts_.view.scrollPosition());
}

void TerminalOperations::softReset() {
    parts_.view.feed("\033[!p");
}
void TerminalOperations::resetToInitialState() {
    parts_.view.feed("\033c");
}

// ---- Input for the program

void TerminalOperations::sendKey(CursorKey key) {
    constexpr std::string_view letters = "ABCDHF";
    const auto [isApplication, maySwap] = parts_.locked([](const Terminal& terminal) {
        return std::pair(terminal.modes.applicationCursor, terminal.bidiArrowKeySwap);
    });
    const bool isSideways = key == CursorKey::left || key == CursorKey::right;
    if (isSideways && maySwap && parts_.frames.caretRowReadsRightToLeft())
        key = key == CursorKey::left ? CursorKey::right : CursorKey::left;
    parts_.view.send(std::string(isApplication ? "\033O" : "\033[") + letters[std::to_underlying(key)]);
}

void TerminalOperations::sendMouseEvent(const MouseEvent& event) {
    const bool isButton =
        (event.button >= 0 && event.button <= 2) || (event.button >= 4 && event.button <= 7);
    const MousePoint& point = event.point;
    constexpr std::int64_t farthest = 1 << 30; // encodings add to it
    const auto isPlace = [](std::int64_t number) { return number >= 0 && number <= farthest; };
    if (!isButton || !isPlace(point.cell.col) || !isPlace(point.cell.row) || !isPlace(point.pixel.col) ||
        !isPlace(point.pixel.row))
        return;
    const std::string report = parts_.locked([&](const Terminal& terminal) {
        constexpr int motion = 32;
        const int flags = encodeButton(terminal, event.button, event.release, event.modifiers);
        return mousePacketBytes(terminal, event.motion && !event.release ? flags | motion : flags, point);
    });
    if (parts_.owner)
        parts_.owner->send(parts_.view,
                           {reinterpret_cast<const std::uint8_t*>(report.data()), report.size()});
}

// ---- Settings

void TerminalOperations::installColors(std::span<const Color> colors) {
    parts_.locked([&](Terminal& terminal) { terminal.installPalette(colors); });
    parts_.frames.request();
}

Ansi256PaletteStrategy TerminalOperations::ansi256PaletteStrategy() const {
    return parts_.locked([](const Terminal& terminal) { return terminal.options().ansi256PaletteStrategy; });
}
void TerminalOperations::setAnsi256PaletteStrategy(Ansi256PaletteStrategy strategy) {
    parts_.renderOwner->setAnsi256PaletteStrategy(strategy);
    parts_.frames.request();
}

void TerminalOperations::updateColorScheme(TerminalColorScheme scheme, TerminalRenderOwner::Notify notify) {
    parts_.renderOwner->updateColorScheme(scheme, notify);
}
void TerminalOperations::notifyColorScheme() {
    parts_.renderOwner->notifyColorScheme();
}

void TerminalOperations::setCursorStyle(CursorStyle style) {
    parts_.locked([&](Terminal& terminal) { terminal.setCursorStyle(style); });
    parts_.frames.request();
}

bool TerminalOperations::enableOsc8Hyperlinks() const {
    return parts_.locked([](const Terminal& terminal) { return terminal.options().enableOsc8Hyperlinks; });
}
void TerminalOperations::setEnableOsc8Hyperlinks(bool on) {
    if (on == enableOsc8Hyperlinks()) return;
    parts_.locked([&](Terminal& terminal) { terminal.setEnableOsc8Hyperlinks(on); });
    parts_.frames.request();
    parts_.pointer.refreshPointer();
}

/// Changes one of the options that the terminal reads anew each time.
template <typename Change>
static void changeOptions(const TerminalView::Parts& parts, Change change) {
    parts.locked([&](Terminal& terminal) {
        TerminalOptions options = terminal.options();
        change(options);
        terminal.setOptions(std::move(options));
    });
}

bool TerminalOperations::enableRectangularAreaChecksum() const {
    return parts_.locked(
        [](const Terminal& terminal) { return terminal.options().enableRectangularAreaChecksum; });
}
void TerminalOperations::setEnableRectangularAreaChecksum(bool on) {
    changeOptions(parts_, [&](TerminalOptions& options) { options.enableRectangularAreaChecksum = on; });
}

std::int64_t TerminalOperations::maximumBidiParagraphRows() const {
    return parts_.locked(
        [](const Terminal& terminal) { return terminal.options().maximumBidiParagraphRows; });
}
void TerminalOperations::setMaximumBidiParagraphRows(std::int64_t rows) {
    parts_.renderOwner->setMaximumBidiParagraphRows(rows);
    parts_.frames.request();
}

SemanticPromptClickBehavior TerminalOperations::semanticPromptClickBehavior() const {
    return parts_.locked([](const Terminal& terminal) { return terminal.semanticPromptClickBehavior; });
}
void TerminalOperations::setSemanticPromptClickBehavior(const SemanticPromptClickBehavior& behavior) {
    parts_.locked([&](Terminal& terminal) { terminal.semanticPromptClickBehavior = behavior; });
}

void TerminalOperations::resetMousePointerShapes() {
    parts_.locked([](Terminal& terminal) { cobaltine::resetMousePointerShapes(terminal); });
}

// ---- Questions

KittyKeyboardFlags TerminalOperations::keyboardEnhancementFlags() const {
    return parts_.locked([](const Terminal& terminal) { return terminal.keyboardEnhancementFlags(); });
}
TerminalInputStateSnapshot TerminalOperations::terminalInputStateSnapshot() const {
    return inputStateSnapshot(*parts_.terminal);
}
TerminalContentSnapshot TerminalOperations::terminalContentSnapshot(const TerminalContentRegion& region,
                                                                    BufferKind buffer) const {
    return contentSnapshot(*parts_.terminal, region, buffer);
}
std::string TerminalOperations::getBufferAsData(BufferKind kind, std::string_view encoding) const {
    return parts_.locked(
        [&](Terminal& terminal) { return cobaltine::getBufferAsData(terminal, kind, encoding); });
}
std::unique_ptr<TerminalOscObservation>
TerminalOperations::observeOscEvents(std::optional<std::set<std::int64_t>> codes,
                                     TerminalOscEventDispatcher::Handler handler) {
    return parts_.terminal->oscEvents.observe(std::move(codes), std::move(handler));
}

// ---- What programs said of themselves

std::vector<TerminalProgramStatus> TerminalOperations::programStatusRecords() const {
    return parts_.delegate.programStatus.withLock([](const auto& records) { return records; });
}
void TerminalOperations::clearProgramStatus(std::string_view id) {
    parts_.locked([&](Terminal& terminal) { cobaltine::clearProgramStatus(terminal, id); });
}
void TerminalOperations::programStatusProcessExited() {
    parts_.locked([](Terminal& terminal) { cobaltine::programStatusProcessExited(terminal); });
}

// ---- Prompts

std::optional<std::int64_t> TerminalOperations::previousSemanticPromptRow() const {
    return parts_.renderOwner->semanticPromptRow(TerminalRenderOwner::PromptDirection::previous);
}
std::optional<std::int64_t> TerminalOperations::nextSemanticPromptRow() const {
    return parts_.renderOwner->semanticPromptRow(TerminalRenderOwner::PromptDirection::next);
}

static std::optional<RowRange> outputRows(Terminal& terminal, std::optional<std::int64_t> promptRow) {
    if (terminal.isCurrentBufferAlternate()) return std::nullopt;
    return terminal.buffer().semantics.commandOutputRows(promptRow);
}

std::optional<RowRange>
TerminalOperations::semanticCommandOutputRows(std::optional<std::int64_t> promptRow) const {
    return parts_.locked([&](Terminal& terminal) { return outputRows(terminal, promptRow); });
}
bool TerminalOperations::selectSemanticCommandOutput(std::optional<std::int64_t> promptRow) {
    return parts_.locked([&](Terminal& terminal) {
        const std::optional<RowRange> rows = outputRows(terminal, promptRow);
        if (rows) parts_.selection->selectRows(rows->first, rows->last);
        return rows.has_value();
    });
}

// ---- The selection

bool TerminalOperations::selectionActive() const {
    return parts_.locked([&](Terminal&) { return parts_.selection->isActive(); });
}
void TerminalOperations::selectNone() {
    parts_.locked([&](Terminal&) {
        if (parts_.selection->isActive()) parts_.selection->selectNone();
    });
}
void TerminalOperations::setSelectionRange(Position start, Position end) {
    parts_.locked([&](Terminal&) { parts_.selection->setSelection(start, end); });
}

} // namespace cobaltine
