/*
 * Keeps the terminal's bidi state and the states of its lines in step. A change is written to
 * terminal.bidi first, and bidiStateChanged then hands it to both buffers, to the paragraph at the
 * cursor and to the display. A paragraph here is a line that is not wrapped, together with the
 * wrapped lines after it. The two harden functions serve scrolling and line shifts: they cut that
 * wrap link where rows have become neighbours by accident.
 */
#include "engine/terminal/BidiControls.h"

#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

namespace {

using WrapCause = BufferLine::WrapCause;

constexpr BidiStateProperties allProperties{
    BidiStateProperty::supportMode, BidiStateProperty::autodetectDirection,
    BidiStateProperty::fallbackDirection, BidiStateProperty::boxMirroring};

void setFallbackDirection(Terminal& terminal, BidiDirection direction) {
    terminal.bidi.fallbackDirection = direction;
    bidiStateChanged(terminal, BidiStateProperty::fallbackDirection);
}

void applyAtParagraphStart(Terminal& terminal, BidiStateProperties properties) {
    Buffer& buffer = terminal.buffer();
    CircularBufferLineList& lines = buffer.lines();
    const std::int64_t start = buffer.yBase() + buffer.y();
    // Past the first column or inside a paragraph, existing lines keep their state. Row 0 counts
    // as a start even when it is marked as wrapped, because no row is left above it.
    if (buffer.x() != 0 || start >= lines.count() || (start > 0 && lines[start].isWrapped())) return;

    // Starting from the line's own state keeps the properties that did not change.
    BidiPresentationState state = lines[start].bidiState();
    if (properties.contains(BidiStateProperty::supportMode)) state.supportMode = terminal.bidi.supportMode;
    if (properties.contains(BidiStateProperty::autodetectDirection))
        state.autodetectDirection = terminal.bidi.autodetectDirection;
    if (properties.contains(BidiStateProperty::fallbackDirection))
        state.fallbackDirection = terminal.bidi.fallbackDirection;
    if (properties.contains(BidiStateProperty::boxMirroring)) state.boxMirroring = terminal.bidi.boxMirroring;

    lines[start].setBidiState(state);
    // The whole paragraph must share one state, so the wrapped rows take over the first line's,
    // even below the visible screen.
    for (std::int64_t row = start + 1; row < lines.count() && lines[row].isWrapped(); ++row)
        lines[row].setBidiState(state);
}

/// The paragraph above ends before this row, if there is such a row.
void endParagraphBefore(Terminal& terminal, std::int64_t ringRow) {
    CircularBufferLineList& lines = terminal.buffer().lines();
    if (ringRow >= 0 && ringRow < lines.count()) lines[ringRow].setWrapCause(WrapCause::none);
}

} // namespace

void cmdSelectPresentationDirection(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    // A missing parameter counts as 0, and values not listed here change nothing.
    const std::int64_t value = parameters.empty() ? 0 : parameters[0];
    if (value == 0) setFallbackDirection(terminal, BidiDirection::leftToRight);
    if (value == 3) setFallbackDirection(terminal, BidiDirection::rightToLeft);
}

void cmdSelectCharacterPath(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    const std::int64_t value = parameters.empty() ? 0 : parameters[0];
    // 0 returns to the direction that the host configured, which need not be left to right.
    if (value == 0) setFallbackDirection(terminal, terminal.options().initialBidiState.fallbackDirection);
    if (value == 1) setFallbackDirection(terminal, BidiDirection::leftToRight);
    if (value == 2) setFallbackDirection(terminal, BidiDirection::rightToLeft);
}

void bidiStateChanged(Terminal& terminal, BidiStateProperties properties) {
    // Both buffers get the new default, so that switching between them does not bring back an old
    // state.
    terminal.normalBuffer().defaultBidiState = terminal.altBuffer().defaultBidiState = terminal.bidi;
    applyAtParagraphStart(terminal, properties);
    terminal.updateFullScreen();
}

void resetBidi(Terminal& terminal) {
    terminal.bidi = terminal.options().initialBidiState;
    bidiStateChanged(terminal, allProperties);
    // The arrow key swap is held apart from terminal.bidi and needs its own reset.
    terminal.bidiArrowKeySwap = terminal.options().initialBidiArrowKeySwap;
}

// Cuts at the top of the region, below the inserted lines and below the region. With yBase 100,
// region rows 2 to 10 and 3 lines inserted, these are rows 102, 105 and 111.
void hardenBidiScrollBoundaries(Terminal& terminal, std::int64_t insertedAtTop) {
    const Buffer& buffer = terminal.buffer();
    const std::int64_t top = buffer.yBase() + buffer.scrollTop();
    const std::int64_t bottom = buffer.yBase() + buffer.scrollBottom();
    endParagraphBefore(terminal, top);
    // If the new lines fill the region, no old line is left below them inside it, and the cut
    // after the bottom is enough.
    if (insertedAtTop > 0 && top + insertedAtTop <= bottom) endParagraphBefore(terminal, top + insertedAtTop);
    endParagraphBefore(terminal, bottom + 1);
}

void hardenBidiLineShiftBoundaries(Terminal& terminal, const ShiftedLines& lines) {
    endParagraphBefore(terminal, lines.firstChanged);
    // Without a moved line there is no inner seam, just the two outer edges.
    if (lines.firstMoved) endParagraphBefore(terminal, *lines.firstMoved);
    endParagraphBefore(terminal, lines.lastChanged + 1);
}

} // namespace cobaltine
