/*
 * Carries out single control characters and plain ESC sequences on the terminal's current buffer,
 * modes and charsets. Motions that could join the next text to an earlier cell raise
 * cursorStartsNewGrapheme, then move the cursor, or scroll where it stands on the edge of the
 * scroll region. Columns are judged against scrolledColumns, so a cursor outside the margins
 * leaves the region's content alone. Line feed and index also carry the semantic marks of a prompt
 * or input on to the line they reach.
 */
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/CursorMotion.h"
#include "engine/terminal/Printing.h"
#include "engine/terminal/Scrolling.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

namespace {

using WrapCause = BufferLine::WrapCause;

/// Where the cursor stands, a line feed or an index at the bottom of the region scrolls.
bool isBetweenMargins(const Terminal& terminal) {
    return scrolledColumns(terminal).contains(terminal.buffer().x());
}

/// The user's input goes on in this line after a real line break.
void stampSemanticContinuation(Buffer& buffer) {
    // In other input states the new line does not belong to what the user is typing, so it gets no
    // mark.
    if (buffer.semantics.input != SemanticInputState::prompt &&
        buffer.semantics.input != SemanticInputState::armed)
        return;
    BufferLine& line = buffer.cursorLine();
    const std::uint64_t group = buffer.semantics.activeGroup();
    if (line.semanticHardContinuationGroup() == group) return;
    // A mark from another group means that the line still carries prompt and input semantics of an
    // earlier use, which must go before the new group is stamped.
    if (line.semanticHardContinuationGroup()) line.clearPromptAndInputSemantics();
    line.setSemanticHardContinuationGroup(group);
}

// Both the start and the end of a protected area select the iso mode; they differ in the flag for
// characters written from now on.
void protectCharacters(Terminal& terminal, bool on) {
    terminal.modes.characterProtectionMode = CharacterProtectionMode::iso;
    terminal.setCharacterProtection(on);
}

} // namespace

void cmdBell(Terminal& terminal) {
    if (terminal.delegate()) terminal.delegate()->bell(terminal);
}

void cmdBackspace(Terminal& terminal) {
    // Reverse wrap may lead to the row above, so it takes over the whole step and the margin stop
    // below does not apply.
    if (wrapsBackward(terminal)) return reverseWrapBackward(terminal, 1);
    terminal.cursorStartsNewGrapheme = true;
    restrictCursor(terminal);
    Buffer& buffer = terminal.buffer();
    const std::int64_t left = scrolledColumns(terminal).start;
    // The left edge stops the cursor when it stands exactly on it, while a cursor further left can
    // go on to column 0. With the edge at 5, column 5 stays and column 3 becomes 2.
    if (buffer.x() != left && buffer.x() > 0) buffer.setX(buffer.x() - 1);
}

void cmdTab(Terminal& terminal) {
    terminal.cursorStartsNewGrapheme = true;
    Buffer& buffer = terminal.buffer();
    if (buffer.pendingWrap()) {
        // With a wrap pending, the tab does nothing unless moreFix and wraparound are both on;
        // then the wrap is carried out first and the tab counts from the new line.
        if (!terminal.modes.moreFix || !buffer.wraparound) return;
        // In 80 columns a wrap at column 79 is caused by the screen edge; at a smaller column it
        // is a soft one.
        wrapLine(terminal, buffer.x() == buffer.cols() - 1 ? WrapCause::screenEdge : WrapCause::soft);
    }
    buffer.setX(buffer.nextTabStop(terminal.modes.margin));
}

void cmdLineFeed(Terminal& terminal) {
    terminal.cursorStartsNewGrapheme = true;
    Buffer& buffer = terminal.buffer();
    // When this succeeds the move is complete, and none of the steps below may move the cursor a
    // second time.
    if (buffer.pendingDrawingAnew() && buffer.moveDownToDrawAnew()) return;
    bool moves = true;
    if (buffer.y() == buffer.scrollBottom()) {
        // Outside the margins the cursor stays on the bottom row without scrolling, and the line
        // must not be stamped as a new one.
        moves = isBetweenMargins(terminal);
        if (moves) scroll(terminal);
    } else if (buffer.y() + 1 < terminal.rows()) {
        buffer.setY(buffer.y() + 1);
        BufferLine& line = buffer.cursorLine();
        // The line was the wrapped continuation of the row above. A line feed makes a real break
        // there, so the link is cut and both rows are redrawn; y has already moved, hence y - 1.
        if (line.isWrapped()) {
            line.setWrapCause(WrapCause::none);
            terminal.refresh(buffer.y() - 1, buffer.y());
        }
        line.setBidiState(terminal.bidi);
    } else {
        // The cursor is on the last screen row below the scroll region, where there is neither
        // room to move nor anything to scroll.
        moves = false;
    }
    buffer.setPendingWrap(false);
    if (moves) stampSemanticContinuation(buffer);
    if (terminal.modes.lineFeed)
        buffer.setX(terminal.modes.origin && terminal.modes.margin ? buffer.marginLeft() : 0);
}

void cmdCarriageReturn(Terminal& terminal) {
    terminal.cursorStartsNewGrapheme = true;
    Buffer& buffer = terminal.buffer();
    const std::int64_t left = scrolledColumns(terminal).start;
    // With the left edge at 5, column 8 returns to 5, but column 3, already left of the edge,
    // returns to 0.
    buffer.setX(buffer.x() >= left ? left : 0);
    buffer.noteReturn();
}

void cmdIndex(Terminal& terminal) {
    terminal.cursorStartsNewGrapheme = true;
    restrictCursor(terminal);
    Buffer& buffer = terminal.buffer();
    if (buffer.y() == buffer.scrollBottom()) {
        if (isBetweenMargins(terminal)) scroll(terminal);
    } else if (buffer.y() + 1 < terminal.rows()) {
        buffer.setY(buffer.y() + 1);
    }
    stampSemanticContinuation(buffer);
}

void cmdNextLine(Terminal& terminal) {
    // The index must come first, because it decides by the old column whether to scroll. A return
    // beforehand could bring a cursor from beyond the right margin into the region and scroll it.
    cmdIndex(terminal);
    cmdCarriageReturn(terminal);
}

void cmdReverseIndex(Terminal& terminal) {
    reverseIndex(terminal);
}

void cmdBackIndex(Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    // On the left margin the content shifts right by one column instead of the cursor moving left.
    if (buffer.x() == buffer.marginLeft()) {
        terminal.cursorStartsNewGrapheme = true;
        columnScroll(terminal, {.at = buffer.x(), .count = 1, .toLeft = false});
    } else {
        cursorBackward(terminal, 1);
    }
}

void cmdForwardIndex(Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    if (buffer.x() == buffer.marginRight()) {
        terminal.cursorStartsNewGrapheme = true;
        // The column goes out at the left margin, not at the cursor, so that the content between
        // the margins moves left under a cursor that stays put.
        columnScroll(terminal, {.at = buffer.marginLeft(), .count = 1, .toLeft = true});
    } else {
        cursorForward(terminal, 1);
    }
}

void cmdTabSet(Terminal& terminal) {
    terminal.buffer().tabStops.set(terminal.buffer().x());
}

void cmdKeypadApplicationMode(Terminal& terminal) {
    terminal.modes.applicationKeypad = true;
}
void cmdKeypadNumericMode(Terminal& terminal) {
    terminal.modes.applicationKeypad = false;
}

void cmdStartProtectedArea(Terminal& terminal) {
    protectCharacters(terminal, true);
}
void cmdEndProtectedArea(Terminal& terminal) {
    protectCharacters(terminal, false);
}

void cmdShiftIn(Terminal& terminal) {
    terminal.charsets.shift(0);
}
void cmdShiftOut(Terminal& terminal) {
    terminal.charsets.shift(1);
}
void cmdShiftG1(Terminal& terminal) {
    terminal.charsets.shift(1);
}
void cmdShiftG2(Terminal& terminal) {
    terminal.charsets.shift(2);
}
void cmdShiftG3(Terminal& terminal) {
    terminal.charsets.shift(3);
}
void cmdSelectDefaultCharset(Terminal& terminal) {
    terminal.charsets.shift(0);
    // G0 is in use after the shift, so clearing it also clears the active set, and printing is
    // back to plain ASCII. G1 to G3 keep their sets.
    terminal.charsets.designate(0, nullptr);
}

void cmdSet7BitControls(Terminal& terminal) {
    terminal.modes.send8bit = false;
}
void cmdSet8BitControls(Terminal& terminal) {
    terminal.modes.send8bit = true;
}

void cmdReset(Terminal& terminal) {
    terminal.resetToInitialState();
    terminal.endLongTurn();
}

} // namespace cobaltine
