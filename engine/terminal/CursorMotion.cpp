#include "engine/terminal/CursorMotion.h"

#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

namespace {

struct Columns {
    std::int64_t left;
    std::int64_t right;
};

/// Between the margins when they are in force, else the whole screen.
Columns band(const Terminal& terminal, bool withMargins) {
    if (withMargins) return {terminal.buffer().marginLeft(), terminal.buffer().marginRight()};
    return {0, terminal.cols() - 1};
}

/// Where absolute columns are counted from.
Columns originBand(const Terminal& terminal) {
    return band(terminal, terminal.modes.origin && terminal.modes.margin);
}

Buffer& movedBuffer(Terminal& terminal) {
    terminal.cursorStartsNewGrapheme = true;
    return terminal.buffer();
}

/// The cursor stands on a row that goes on with the text above.
bool continuesAbove(Buffer& buffer) {
    return buffer.cursorLine().isWrapped();
}

} // namespace

void restrictCursor(Terminal& terminal) {
    Buffer& buffer = terminal.buffer();
    const bool origin = terminal.modes.origin;
    buffer.setX(std::clamp<std::int64_t>(buffer.x(), 0, terminal.cols() - 1));
    buffer.setY(std::clamp(buffer.y(), origin ? buffer.scrollTop() : 0,
                           origin ? buffer.scrollBottom() : terminal.rows() - 1));
    terminal.markRowDirty(buffer.y());
}

void setCursor(Terminal& terminal, std::int64_t col, std::int64_t row) {
    Buffer& buffer = movedBuffer(terminal);
    terminal.markRowDirty(buffer.y());
    if (terminal.modes.origin) {
        col += terminal.modes.margin ? buffer.marginLeft() : 0;
        row = std::min(buffer.scrollTop() + std::max<std::int64_t>(row, 0), buffer.scrollBottom());
    }
    buffer.setX(std::clamp<std::int64_t>(col, 0, terminal.cols() - 1));
    buffer.setY(std::clamp<std::int64_t>(row, 0, terminal.rows() - 1));
    terminal.markRowDirty(buffer.y());
}

void cursorForward(Terminal& terminal, std::int64_t count) {
    Buffer& buffer = movedBuffer(terminal);
    const std::int64_t margin = band(terminal, terminal.modes.margin).right;
    const std::int64_t right = buffer.x() > margin ? buffer.cols() - 1 : margin;
    buffer.setX(std::min(right, buffer.x() + std::max<std::int64_t>(count, 1)));
}

void cursorBackward(Terminal& terminal, std::int64_t count) {
    Buffer& buffer = movedBuffer(terminal);
    const std::int64_t margin = band(terminal, terminal.modes.margin).left;
    const std::int64_t left = buffer.x() < margin ? 0 : margin;
    buffer.setX(std::max(left, buffer.x() - std::max<std::int64_t>(count, 1)));
}

bool wrapsBackward(const Terminal& terminal) {
    const TerminalModes& modes = terminal.modes;
    return modes.wraparound && (modes.reverseWraparound || modes.reverseWraparoundExtended);
}

void reverseWrapBackward(Terminal& terminal, std::int64_t count) {
    Buffer& buffer = movedBuffer(terminal);
    std::int64_t steps = buffer.pendingWrap() ? count - 1 : count; // leaving the pending wrap is a step, too
    restrictCursor(terminal);
    const auto [left, right] = band(terminal, terminal.modes.margin);
    const std::int64_t stop = buffer.x() < left ? 0 : left;
    while (steps > 0) {
        const std::int64_t room = buffer.x() - stop;
        if (steps <= room) {
            buffer.setX(buffer.x() - steps);
            break;
        }
        const bool atRegionTop = buffer.y() == buffer.scrollTop();
        const bool isStuck = terminal.modes.reverseWraparoundExtended
                                 ? buffer.y() == 0 && !atRegionTop
                                 : buffer.y() == 0 || atRegionTop || !continuesAbove(buffer);
        if (isStuck) {
            buffer.setX(stop);
            break;
        }
        buffer.setY(atRegionTop ? buffer.scrollBottom() : buffer.y() - 1);
        buffer.setX(right);
        steps -= room + 1;
        // A full round leads back here, and a long walk is many of them.
        if (atRegionTop) steps %= (right - stop + 1) * (buffer.scrollBottom() - buffer.scrollTop() + 1);
    }
    terminal.markRowDirty(buffer.y());
}

void drawRowAnew(Terminal& terminal) {
    if (terminal.buffer().pendingDrawingAnew() && terminal.buffer().moveUpToDrawAnew(0))
        terminal.refresh(0, terminal.rows() - 1);
}

void cmdCursorUp(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = movedBuffer(terminal);
    if (buffer.moveUpToDrawAnew(countOf(parameters))) return terminal.refresh(0, terminal.rows() - 1);
    const std::int64_t top = buffer.y() >= buffer.scrollTop() ? buffer.scrollTop() : 0;
    buffer.setY(std::max(buffer.y() - countOf(parameters), top));
}

void cmdCursorDown(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = movedBuffer(terminal);
    const std::int64_t bottom =
        buffer.y() <= buffer.scrollBottom() ? buffer.scrollBottom() : buffer.rows() - 1;
    buffer.setY(std::min(buffer.y() + countOf(parameters), bottom));
}

void cmdCursorForward(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    cursorForward(terminal, countOf(parameters));
}

void cmdCursorBackward(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    (wrapsBackward(terminal) ? reverseWrapBackward : cursorBackward)(terminal, countOf(parameters));
}

void cmdCursorNextLine(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    cmdCursorDown(terminal, parameters, collect);
    terminal.buffer().setX(terminal.buffer().marginLeft());
}

void cmdCursorPrecedingLine(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    cmdCursorUp(terminal, parameters, collect);
    terminal.buffer().setX(terminal.buffer().marginLeft());
}

void cmdCursorCharAbsolute(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    const auto [left, right] = originBand(terminal);
    movedBuffer(terminal).setX(std::min(right, left + indexOf(parameters, 0)));
}

void cmdCharPosAbsolute(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    cmdCursorCharAbsolute(terminal, parameters, collect);
}

void cmdHPositionRelative(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = movedBuffer(terminal);
    buffer.setX(std::min(buffer.x() + countOf(parameters), terminal.cols() - 1));
}

void cmdLinePosAbsolute(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = movedBuffer(terminal);
    const std::int64_t row = indexOf(parameters, 0);
    buffer.setY(terminal.modes.origin ? std::min(buffer.scrollBottom(), buffer.scrollTop() + row)
                                      : std::min(terminal.rows() - 1, row));
}

void cmdVPositionRelative(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = movedBuffer(terminal);
    buffer.setY(std::min(buffer.y() + countOf(parameters), terminal.rows() - 1));
}

void cmdCursorPosition(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    const std::int64_t row = terminal.buffer().y();
    setCursor(terminal, indexOf(parameters, 1), indexOf(parameters, 0));
    terminal.placesCursor |= terminal.buffer().y() != row;
}

/// Differs from CUP: in origin mode the cursor may leave the scroll region at the bottom.
void cmdHVPosition(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = movedBuffer(terminal);
    const std::int64_t top = terminal.modes.origin ? buffer.scrollTop() : 0;
    buffer.setY(std::min(terminal.rows() - 1, top + indexOf(parameters, 0)));
    buffer.setX(std::min(terminal.cols() - 1, originBand(terminal).left + indexOf(parameters, 1)));
}

void cmdCursorForwardTab(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = movedBuffer(terminal);
    for (std::int64_t tabs = std::min(countOf(parameters), terminal.cols() - 1); tabs > 0; --tabs)
        buffer.setX(buffer.nextTabStop(terminal.modes.margin));
}

void cmdCursorBackwardTab(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    Buffer& buffer = movedBuffer(terminal);
    for (std::int64_t tabs = std::min(countOf(parameters), buffer.cols()); tabs > 0; --tabs)
        buffer.setX(buffer.previousTabStop());
}

namespace {

bool hasNoParameters(const CsiParameters& parameters) {
    return parameters.empty() || (parameters.size() == 1 && parameters[0] == 0);
}

} // namespace

void cmdSaveCursor(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    if (!hasNoParameters(parameters)) return;
    Buffer& buffer = terminal.buffer();
    buffer.savedCursor = {
        .x = buffer.x(),
        .y = buffer.y(),
        .attribute = terminal.pen.attribute,
        .charset = terminal.charsets.active,
        .originMode = terminal.modes.origin,
        .marginMode = terminal.modes.margin,
        .characterProtection = terminal.modes.characterProtection,
        .pendingWrap = buffer.pendingWrap(),
    };
}

void cmdRestoreCursor(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    if (!hasNoParameters(parameters)) return;
    Buffer& buffer = movedBuffer(terminal);
    const Buffer::SavedCursor saved = buffer.savedCursor;
    terminal.placesCursor = false; // it wrote a clock or the like elsewhere, and is back
    buffer.setX(std::clamp<std::int64_t>(saved.x, 0, terminal.cols() - 1));
    buffer.setY(std::clamp<std::int64_t>(saved.y, 0, terminal.rows() - 1));
    buffer.setPendingWrap(saved.pendingWrap);
    terminal.setCurrentAttribute(saved.attribute);
    terminal.charsets.active = saved.charset;
    terminal.modes.origin = saved.originMode;
    terminal.setMarginMode(saved.marginMode);
    terminal.setCharacterProtection(saved.characterProtection);
}

} // namespace cobaltine
