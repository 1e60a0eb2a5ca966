/*
 * Sets the margins that scrolling and printing keep to, the cursor style, and the state after a
 * soft reset. Programs count rows and columns from 1 and include the end, while the buffer counts
 * from 0, so ends are cut to the screen and lowered by one. A range with fewer than two rows or
 * columns is not applied.
 */
#include "engine/terminal/Margins.h"

#include "engine/reports/OscServices.h"
#include "engine/terminal/BidiControls.h"
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/CursorMotion.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

/// The end of a range that programs count from 1: missing or 0 means as far as it goes.
std::int64_t endOf(const CsiParameters& parameters, std::int64_t limit) {
    return parameters.size() > 1 && parameters[1] > 0 ? std::min(parameters[1], limit) : limit;
}

} // namespace

void resetMargins(Buffer& buffer) {
    buffer.setScrollTop(0);
    buffer.setScrollBottom(buffer.rows() - 1);
    buffer.setMarginLeft(0);
    buffer.setMarginRight(buffer.cols() - 1);
}

void cmdSetMargins(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    // Without margin mode the same sequence saves the cursor.
    if (!terminal.modes.margin) return cmdSaveCursor(terminal, parameters, collect);
    const std::int64_t left = indexOf(parameters, 0);
    // An end of 40 becomes column 39; on 80 columns, 200 or no end becomes 79.
    const std::int64_t right = endOf(parameters, terminal.cols()) - 1;
    if (left >= right) return;
    terminal.buffer().setMarginLeft(left);
    terminal.buffer().setMarginRight(right);
}

void cmdSetScrollRegion(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    if (!collect.empty()) return;
    const std::int64_t top = indexOf(parameters, 0);
    const std::int64_t bottom = endOf(parameters, terminal.rows()) - 1;
    if (top < bottom) {
        terminal.buffer().setScrollTop(top);
        terminal.buffer().setScrollBottom(bottom);
    }
    // The cursor goes home even when the range was refused.
    setCursor(terminal, 0, 0);
}

void cmdSetCursorStyle(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    const std::int64_t style = parameters[0];
    if (collect != " " || style > static_cast<std::int64_t>(cursorStyleNames.size())) return;
    // 0 means the terminal's default, and 1 is the first style, so the number is lowered by one.
    terminal.setCursorStyle(style == 0 ? terminal.defaultCursorStyle() : static_cast<CursorStyle>(style - 1));
}

void softReset(Terminal& terminal) {
    resetBidi(terminal);

    TerminalModes& modes = terminal.modes;
    // With the saved values gone, restoring these modes gives the values from the options again.
    for (const int mode : {1243, 2500, 2501}) modes.savedPrivate.erase(mode);
    modes.cursorHidden = modes.keyboardAction = modes.backarrowKey = modes.origin = false;
    modes.reverseWraparound = modes.reverseWraparoundExtended = false;
    modes.applicationKeypad = modes.applicationCursor = false;
    modes.sendReceive = true;
    modes.characterProtectionMode = CharacterProtectionMode::off;
    modes.conformance = TerminalConformance::vt500;
    modes.lineFeed = terminal.options().convertEol;
    terminal.setInsertMode(false);
    terminal.setMarginMode(false);
    terminal.setCharacterProtection(false);
    terminal.setWraparound(true);

    resetMargins(terminal.buffer());
    terminal.buffer().softReset();
    terminal.setCurrentAttribute({});
    resetSemanticPromptState(terminal, true);
    terminal.charsets.shift(0);
    terminal.hyperlinks.active.reset();
    resetAllColors(terminal);
    // cursorHidden was cleared directly above, past Terminal::showCursor, so the delegate has to
    // be told here.
    if (terminal.delegate()) terminal.delegate()->showCursor(terminal);
}

} // namespace cobaltine
