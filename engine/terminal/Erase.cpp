#include "engine/terminal/Erase.h"

#include "engine/graphics/GraphicsServices.h"
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/CursorMotion.h"
#include "engine/terminal/Margins.h"
#include "engine/terminal/Scrolling.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

using WrapCause = BufferLine::WrapCause;

BufferLine& screenLine(Terminal& terminal, std::int64_t row) {
    Buffer& buffer = terminal.buffer();
    return buffer.lines()[buffer.yBase() + row];
}

bool sparesProtected(const Terminal& terminal, std::string_view collect) {
    return collect == "?" || terminal.modes.characterProtectionMode == CharacterProtectionMode::iso;
}

/// From the cursor to the end, up to and with the cursor, or everything.
enum class Extent { toEnd, toCursor, all };

/// None for a parameter that names nothing.
std::optional<Extent> extent(const CsiParameters& parameters) {
    const std::int64_t value = parameters.empty() ? 0 : parameters[0];
    if (value > 2) return std::nullopt;
    return static_cast<Extent>(value);
}

/// A cursor that waits to wrap stands behind what its column shows.
EraseInLine cursorLine(const Terminal& terminal, Extent extent) {
    const Buffer& buffer = terminal.buffer();
    return {.row = buffer.y(),
            .start = extent == Extent::toEnd ? buffer.x() + (buffer.pendingWrap() ? 1 : 0) : 0,
            .end = extent == Extent::toCursor ? buffer.x() + 1 : terminal.cols()};
}

void eraseUnprotectedInDisplay(Terminal& terminal, Extent extent) {
    const std::int64_t cursorRow = terminal.buffer().y();
    for (std::int64_t row = 0; row < terminal.rows(); ++row) {
        if (row == cursorRow) {
            eraseUnprotectedInBufferLine(terminal, cursorLine(terminal, extent));
        } else if (extent == Extent::all || (row > cursorRow) == (extent == Extent::toEnd)) {
            eraseUnprotectedInBufferLine(terminal, {.row = row, .start = 0, .end = terminal.cols()});
        }
    }
}

void eraseToEnd(Terminal& terminal) {
    const std::int64_t cursorRow = terminal.buffer().y();
    EraseInLine erase = cursorLine(terminal, Extent::toEnd);
    erase.clearWrap = erase.start == 0;
    eraseInBufferLine(terminal, erase);
    terminal.markRowDirty(cursorRow);
    for (std::int64_t row = cursorRow + 1; row < terminal.rows(); ++row)
        resetBufferLine(terminal, row, terminal.bidi);
}

void eraseToCursor(Terminal& terminal) {
    const std::int64_t cursorRow = terminal.buffer().y();
    EraseInLine erase = cursorLine(terminal, Extent::toCursor);
    erase.clearWrap = true;
    eraseInBufferLine(terminal, erase);
    terminal.markRowDirty(cursorRow);
    // Nothing is left of the line that the next one could go on with.
    if (erase.end >= terminal.cols() && cursorRow + 1 < terminal.rows())
        screenLine(terminal, cursorRow + 1).setWrapCause(WrapCause::none);
    for (std::int64_t row = cursorRow - 1; row >= 0; --row) resetBufferLine(terminal, row, terminal.bidi);
}

void eraseDisplay(Terminal& terminal) {
    for (std::int64_t row = terminal.rows() - 1; row >= 0; --row)
        resetBufferLine(terminal, row, terminal.bidi);
    GraphicsServices::clearAll(terminal);
}

void eraseScrollback(Terminal& terminal) {
    Buffer& buffer = terminal.buffer();
    if (buffer.lines().count() <= terminal.rows()) return;
    terminal.allowReclamation();
    buffer.clearScrollback();
    buffer.setLinesTop(0);
    terminal.recordScrollNotification();
    terminal.refresh(0, terminal.rows() - 1); // who looks back at the very top sees other lines there
}

void setLineRenderMode(Terminal& terminal, RenderLineMode mode) {
    terminal.buffer().cursorLine().setRenderMode(mode);
    terminal.markRowDirty(terminal.buffer().y());
}

} // namespace

void eraseInBufferLine(Terminal& terminal, const EraseInLine& erase) {
    Buffer& buffer = terminal.buffer();
    const std::int64_t ringRow = buffer.yBase() + erase.row;
    BufferLine& line = buffer.lines()[ringRow];
    buffer.lines().clearImages(ringRow);
    line.clearWidePair(erase.start);
    line.clearWidePair(erase.end);

    const bool reachesEdge = erase.end >= terminal.cols();
    // A line may be longer than the screen, and would show its old text again when that gets wider.
    line.replaceCells({erase.start, reachesEdge ? line.count() : erase.end}, terminal.pen.eraseBlank);
    if (erase.clearWrap) line.setWrapCause(WrapCause::none);
    if (reachesEdge && ringRow + 1 < buffer.lines().count()) {
        BufferLine& next = buffer.lines()[ringRow + 1];
        if (next.wrapCause() == WrapCause::screenEdge) next.setWrapCause(WrapCause::soft);
    }
    if (erase.clearRenderMode) line.setRenderMode(RenderLineMode::single);
}

void eraseUnprotectedInBufferLine(Terminal& terminal, const EraseInLine& erase) {
    const BufferLine& line = screenLine(terminal, erase.row);
    const std::int64_t end = std::min(terminal.cols(), erase.end);
    for (std::int64_t at = std::max<std::int64_t>(erase.start, 0); at < end;) {
        if (line[at].isProtected()) {
            ++at;
            continue;
        }
        const std::int64_t start = at;
        while (at < end && !line[at].isProtected()) ++at;
        eraseInBufferLine(terminal, {.row = erase.row, .start = start, .end = at});
    }
    terminal.markRowDirty(erase.row);
}

void cmdEraseInLine(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    drawRowAnew(terminal);
    const std::optional<Extent> wanted = extent(parameters);
    // grep and gcc erase so behind each colour, also where their text goes on in the next row.
    if (wanted != Extent::toEnd || !terminal.buffer().wraparound) terminal.buffer().setPendingWrap(false);
    if (wanted)
        (sparesProtected(terminal, collect) ? eraseUnprotectedInBufferLine
                                            : eraseInBufferLine)(terminal, cursorLine(terminal, *wanted));
    terminal.markRowDirty(terminal.buffer().y());
}

void cmdEraseInDisplay(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    drawRowAnew(terminal);
    terminal.buffer().setPendingWrap(false);
    terminal.placesCursor = false;
    const std::optional<Extent> wanted = extent(parameters);
    if (!wanted) {
        if (parameters[0] == 3) eraseScrollback(terminal);
    } else if (sparesProtected(terminal, collect)) {
        eraseUnprotectedInDisplay(terminal, *wanted);
    } else if (*wanted == Extent::toEnd) {
        eraseToEnd(terminal);
    } else if (*wanted == Extent::toCursor) {
        eraseToCursor(terminal);
    } else {
        eraseDisplay(terminal);
    }
    terminal.endLongTurn();
}

void cmdSelectCharacterProtection(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    const std::int64_t value = parameters.empty() ? 0 : parameters[0];
    if (value > 2) return;
    terminal.modes.characterProtectionMode = CharacterProtectionMode::dec;
    terminal.setCharacterProtection(value == 1);
}

void cmdSetDoubleHeightTop(Terminal& terminal) {
    setLineRenderMode(terminal, RenderLineMode::doubledTop);
}
void cmdSetDoubleHeightBottom(Terminal& terminal) {
    setLineRenderMode(terminal, RenderLineMode::doubledDown);
}
void cmdSingleWidthSingleHeight(Terminal& terminal) {
    setLineRenderMode(terminal, RenderLineMode::single);
}
void cmdDoubleWidthSingleHeight(Terminal& terminal) {
    setLineRenderMode(terminal, RenderLineMode::doubleWidth);
}

/// Fills the screen with the letter E, to adjust a picture tube by.
void cmdScreenAlignmentPattern(Terminal& terminal) {
    Buffer& buffer = terminal.buffer();
    Attribute attribute = terminal.pen.attribute;
    attribute.style = {};
    attribute.underlineStyle = UnderlineStyle::none;
    const std::uint16_t style = buffer.cellArena()->internAttribute(attribute).value_or(0);
    const PackedCell letter = PackedCell::decorated({.attribute = style})
                                  .withText(PackedCell::Kind::scalar, 'E', WidthState::narrow);

    resetMargins(buffer);
    for (std::int64_t row = 0; row < terminal.rows(); ++row) {
        BufferLine& line = screenLine(terminal, row);
        line.fill(letter);
        line.setWrapCause(WrapCause::none);
    }
    terminal.updateFullScreen();
    setCursor(terminal, 0, 0);
    terminal.endLongTurn();
}

} // namespace cobaltine
