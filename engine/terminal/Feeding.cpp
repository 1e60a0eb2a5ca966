/*
 * Bytes from a program enter through parse, which runs the parser and lets a small receiver pass
 * each find on to the control functions. Those may call parse again, so a depth counter holds back
 * the scroll notification and the watchdog check until the outermost call ends. The rest keeps
 * track of which rows need drawing and tells the delegate when the cursor appears or disappears.
 */
#include "engine/graphics/TerminalGraphics.h"
#include "engine/terminal/Dispatch.h"
#include "engine/terminal/Printing.h"
#include "engine/terminal/StringRouting.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

/// Hands what the parser finds to the control functions.
struct Receiver {
    Terminal& terminal;

    void print(Bytes text, std::size_t ascii) { printText(terminal, text, ascii); }
    void executeControl(std::uint8_t control) { cobaltine::executeControl(terminal, control); }
    void escDispatch(std::string_view collect, char final) {
        cobaltine::escDispatch(terminal, collect, final);
    }
    void csiDispatch(char final, const CsiParameters& parameters, std::string_view collect) {
        cobaltine::csiDispatch(terminal, parameters, collect, final);
    }
    std::unique_ptr<DcsHandler> dcsHandler(std::string_view collect, const CsiParameters& parameters,
                                           char final) {
        return makeDcsHandler(terminal, collect, parameters, final);
    }
    void oscDispatch(const OscCommand& command) { routeOscString(terminal, command); }
    void apcDispatch(Bytes command) { routeApcString(terminal, command); }
    void parseError(const ParsingState&) {
        terminal.logInfo("Cobaltine: Parsing error, state: Cobaltine.ParsingState");
    }
};

} // namespace

std::size_t Terminal::parse(Bytes bytes) {
    // Only the outermost call counts its bytes off the retry budget, which stops at 0.
    if (parseDepth_ == 0)
        styleReclamationRetryBytes_ =
            std::max<std::int64_t>(0, styleReclamationRetryBytes_ - static_cast<std::int64_t>(bytes.size()));
    ++parseDepth_;
    Receiver receiver{*this};
    // An outermost call takes nothing while finishPicture returns false: the result is then 0 and
    // the bytes remain unparsed. A nested call doesn't ask.
    const bool goesOn = parseDepth_ > 1 || graphics->finishPicture(*this);
    const std::size_t taken = goesOn ? parser_.parse(bytes, receiver) : 0;
    if (--parseDepth_ > 0) return taken;
    deliverPendingScrollNotification();
    reconcileSynchronizedOutputWatchdog();
    return taken;
}

void Terminal::recordScrollNotification() {
    hasPendingScrollNotification_ = true;
    if (parseDepth_ == 0) deliverPendingScrollNotification();
}

void Terminal::deliverPendingScrollNotification() {
    // The flag is cleared before the call, so a scroll recorded during it counts as a new one.
    if (std::exchange(hasPendingScrollNotification_, false)) scrollPositionChanged();
}

void Terminal::updateFullScreen() {
    refresh(0, rows_);
}

void Terminal::refresh(std::int64_t startRow, std::int64_t endRow) {
    // Marking both ends is enough, since the dirty rows are read back as one range.
    markRowDirty(startRow);
    markRowDirty(endRow);
}

namespace {

std::optional<RowRange> joined(std::optional<RowRange> one, std::optional<RowRange> other) {
    // Rows between the two ranges count too: 2 to 3 and 10 to 12 give 2 to 12.
    if (!one || !other) return one ? one : other;
    return RowRange{std::min(one->first, other->first), std::max(one->last, other->last)};
}

} // namespace

std::optional<RowRange> Terminal::getUpdateRange() {
    return joined(dirtyRows_.range(), lineChanges_.changedRows(*buffer_, rows_));
}

std::optional<RowRange> Terminal::getScrollInvariantUpdateRange() {
    return joined(dirtyRingRows_.range(), lineChanges_.scrollInvariantChangedRows(*buffer_, rows_));
}

void Terminal::clearUpdateRange() {
    dirtyRows_.clear();
    dirtyRingRows_.clear();
    // Later changes are measured against the lines as they are now.
    lineChanges_.capture(*buffer_, rows_);
}

void Terminal::showCursor() {
    if (!std::exchange(modes.cursorHidden, false)) return;
    if (delegate_) delegate_->showCursor(*this);
}

void Terminal::hideCursor() {
    if (std::exchange(modes.cursorHidden, true)) return;
    if (delegate_) delegate_->hideCursor(*this);
}

} // namespace cobaltine
