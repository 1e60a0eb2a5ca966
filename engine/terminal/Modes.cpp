/*
 * Switches, reports, saves and restores the modes that programs set by number. Two sorted tables,
 * one for private and one for ANSI modes, tie each number to a setter, a reporter and a value for
 * restoring. Setting and resetting go through change and apply to the setter; DECRQM looks in the
 * same tables and sends what the reporter answers. Saving stores the reporter's answer in the
 * terminal's modes, and restoring calls the setter with it, so a restored mode has the same side
 * effects as one set directly.
 */
#include "engine/terminal/Modes.h"

#include "engine/graphics/GraphicsServices.h"
#include "engine/graphics/KittyClipboardProtocol.h"
#include "engine/terminal/BidiControls.h"
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Dispatch.h"
#include "engine/terminal/Margins.h"
#include "engine/terminal/Scrolling.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

/// What DECRQM answers; the values are those of the reply.
enum class Report { notRecognized, set, reset, permanentlySet, permanentlyReset };

using Setter = void(Terminal& terminal, bool on);
using Reporter = Report(Terminal& terminal);
using Default = bool(const Terminal& terminal);

Report stateOf(bool on) {
    return on ? Report::set : Report::reset;
}

// For modes whose answer doesn't depend on the terminal.
template <Report answer>
Report always(Terminal&) {
    return answer;
}

// Unlike a missing setter, this makes apply succeed, so a request is accepted in silence instead
// of being logged as unhandled.
void noEffect(Terminal&, bool) {}

// A mode that is a switch and nothing more.

template <bool TerminalModes::* flag>
void set(Terminal& terminal, bool on) {
    terminal.modes.*flag = on;
}
template <bool TerminalModes::* flag>
Report report(Terminal& terminal) {
    return stateOf(terminal.modes.*flag);
}

// For modes that are kept only as numbers in reportedOnly, so that a report gives back what was
// last set.
template <std::int64_t mode>
void remember(Terminal& terminal, bool on) {
    if (on) {
        terminal.modes.reportedOnly.insert(mode);
    } else {
        terminal.modes.reportedOnly.erase(mode);
    }
}
template <std::int64_t mode>
Report reportRemembered(Terminal& terminal) {
    return stateOf(terminal.modes.reportedOnly.contains(mode));
}

// Mouse

template <MouseMode mode>
void setMouse(Terminal& terminal, bool on) {
    // Resetting any of the mouse modes turns the mouse off, whichever mode was on: after 1003 is
    // set, resetting 1000 ends it too.
    terminal.setMouseMode(on ? mode : MouseMode::off);
}
template <MouseMode mode>
Report reportMouse(Terminal& terminal) {
    // There is one mouse mode at a time, so setting 1003 after 1000 makes 1000 report as reset.
    return stateOf(terminal.mouse.mode == mode);
}
template <MouseProtocolEncoding encoding>
void setMouseEncoding(Terminal& terminal, bool on) {
    // Resetting any encoding goes back to x10, even if another one was in use.
    terminal.mouse.protocol = on ? encoding : MouseProtocolEncoding::x10;
}
template <MouseProtocolEncoding encoding>
Report reportMouseEncoding(Terminal& terminal) {
    return stateOf(terminal.mouse.protocol == encoding);
}

// Screen

/// Where another program than before asks for it, nothing is known yet of how it gets about.
void setApplicationCursor(Terminal& terminal, bool on) {
    terminal.modes.applicationCursor = on;
    terminal.placesCursor = false;
}

// Expects the new width to be in force already, since the lines are resized to terminal.cols().
// Only the rows on the screen are cleared, from yBase on; the lines scrolled away above stay, and
// so do pictures placed there.
void clearForNewColumns(Terminal& terminal) {
    Buffer& buffer = terminal.buffer();
    for (std::int64_t row = terminal.rows() - 1; row >= 0; --row) {
        buffer.lines()[buffer.yBase() + row].resize(terminal.cols(), {});
        resetBufferLine(terminal, row, terminal.bidi);
    }
    GraphicsServices::removePlacements(terminal, buffer.yBase(), buffer.yBase() + terminal.rows() - 1);
}

void setColumns(Terminal& terminal, bool wide) {
    // Without mode 40 the request does nothing, yet counts as handled.
    if (!terminal.modes.allow80To132) return;
    // The width has to change first, because resetMargins takes the right margin from the buffer's
    // columns. Both screens get new margins, not just the one shown.
    terminal.setProgramColumns(wide ? 132 : 80);
    terminal.setMarginMode(false);
    resetMargins(terminal.normalBuffer());
    resetMargins(terminal.altBuffer());
    terminal.buffer().setX(0);
    terminal.buffer().setY(0);
    // Mode 95 spares the text only at the vt500 level; at the lower ones the screen is cleared
    // regardless.
    if (!terminal.modes.noClearOnColumnChange || terminal.modes.conformance != TerminalConformance::vt500)
        clearForNewColumns(terminal);
    terminal.refresh(0, terminal.rows() - 1);
}
Report reportColumns(Terminal& terminal) {
    // Goes by the real width, not by the last request: a window of 100 columns reports reset.
    return stateOf(terminal.buffer().cols() == 132);
}

void setReverseColors(Terminal& terminal, bool on) {
    // Setting the value that is already there causes no redraw and no call to the delegate.
    if (std::exchange(terminal.modes.reverseColors, on) == on) return;
    terminal.updateFullScreen();
    if (terminal.delegate()) terminal.delegate()->colorChanged(terminal, {});
}

void setWraparound(Terminal& terminal, bool on) {
    terminal.setWraparound(on);
}

void showCursor(Terminal& terminal, bool on) {
    on ? terminal.showCursor() : terminal.hideCursor();
}
Report reportCursor(Terminal& terminal) {
    return stateOf(!terminal.modes.cursorHidden);
}

void setMarginMode(Terminal& terminal, bool on) {
    // Switching on needs level vt400 or higher, and is otherwise ignored without a log entry.
    // Switching off works at every level.
    if (!on || terminal.modes.conformance >= TerminalConformance::vt400) terminal.setMarginMode(on);
}

/// What follows a switch of the screen, also when that screen was shown already.
void screenChosen(Terminal& terminal) {
    terminal.refresh(0, terminal.rows() - 1);
    // A hidden cursor becomes visible again with a switch in either direction.
    terminal.showCursor();
    if (terminal.delegate()) terminal.delegate()->bufferActivated(terminal);
}

// Modes 47, 1047 and 1049 differ in what they pass to the two activate calls: 47 passes false both
// ways, 1047 passes true only on the way back, and 1049 passes true both ways and keeps the cursor
// as well.
void showAlternateScreen(Terminal& terminal, bool on) {
    on ? terminal.activateAltBuffer(false) : terminal.activateNormalBuffer(false);
    screenChosen(terminal);
}
void showClearedAlternateScreen(Terminal& terminal, bool on) {
    on ? terminal.activateAltBuffer(false) : terminal.activateNormalBuffer(true);
    screenChosen(terminal);
}
void keepCursor(Terminal& terminal, bool on) {
    (on ? cmdSaveCursor : cmdRestoreCursor)(terminal, {}, {});
}
void showAlternateScreenAndKeepCursor(Terminal& terminal, bool on) {
    // Saving comes before the switch and restoring after it, so that when a program goes from the
    // normal screen to the other and back, both happen while the normal screen is current.
    if (on) keepCursor(terminal, true);
    on ? terminal.activateAltBuffer(true) : terminal.activateNormalBuffer(true);
    if (!on) keepCursor(terminal, false);
    screenChosen(terminal);
}
Report reportAlternateScreen(Terminal& terminal) {
    return stateOf(terminal.isCurrentBufferAlternate());
}

// Reports that begin with an answer

void setFocusReports(Terminal& terminal, bool on) {
    terminal.modes.sendFocus = on;
    // The present state is sent at once, so a program needn't wait for the first change. Setting
    // the mode again sends it again; the two setters below work alike.
    if (on) terminal.sendFocusReport();
}
void setVisibilityReports(Terminal& terminal, bool on) {
    terminal.modes.visibilityReports = on;
    if (on) terminal.reportTerminalVisibility();
}
void setSizeReports(Terminal& terminal, bool on) {
    terminal.modes.inBandSizeReports = on;
    if (on) terminal.reportInBandSizeIfAvailable();
}

void setSynchronizedOutput(Terminal& terminal, bool on) {
    on ? terminal.beginSynchronizedOutput() : terminal.endSynchronizedOutput();
}
Report reportSynchronizedOutput(Terminal& terminal) {
    return stateOf(terminal.synchronizedOutput.active);
}

// Right-to-left text

void setArrowKeySwap(Terminal& terminal, bool on) {
    // This is kept outside terminal.bidi, so bidiStateChanged isn't called. The setters below
    // change terminal.bidi, and call it after storing the value, with the property that changed.
    terminal.bidiArrowKeySwap = on;
}
Report reportArrowKeySwap(Terminal& terminal) {
    return stateOf(terminal.bidiArrowKeySwap);
}
void setBoxMirroring(Terminal& terminal, bool on) {
    terminal.bidi.boxMirroring = on;
    bidiStateChanged(terminal, BidiStateProperty::boxMirroring);
}
Report reportBoxMirroring(Terminal& terminal) {
    return stateOf(terminal.bidi.boxMirroring);
}
void setAutodetection(Terminal& terminal, bool on) {
    terminal.bidi.autodetectDirection = on;
    bidiStateChanged(terminal, BidiStateProperty::autodetectDirection);
}
Report reportAutodetection(Terminal& terminal) {
    return stateOf(terminal.bidi.autodetectDirection);
}
void setImplicitBidi(Terminal& terminal, bool on) {
    terminal.bidi.supportMode = on ? BidiSupportMode::implicit : BidiSupportMode::explicitOrder;
    bidiStateChanged(terminal, BidiStateProperty::supportMode);
}
Report reportImplicitBidi(Terminal& terminal) {
    return stateOf(terminal.bidi.supportMode == BidiSupportMode::implicit);
}

void setPasteEvents(Terminal& terminal, bool on) {
    // Asks anew what the clipboard can do, which reportPasteEvents depends on. The mode is stored
    // even where the clipboard can't support it.
    if (on) terminal.clipboard->refreshCapabilities();
    terminal.modes.kittyPasteEvents = on;
}
/// Known only where the clipboard can be read and written.
Report reportPasteEvents(Terminal& terminal) {
    if (!terminal.clipboard->supportsPasteEvents()) return Report::notRecognized;
    return stateOf(terminal.modes.kittyPasteEvents);
}

void setInsertMode(Terminal& terminal, bool on) {
    terminal.setInsertMode(on);
}

// What restoring gives a mode that was never saved; only modes that have this can be saved.

bool off(const Terminal&) {
    return false;
}
bool on(const Terminal&) {
    return true;
}
bool optionalArrowKeySwap(const Terminal& terminal) {
    return terminal.options().initialBidiArrowKeySwap;
}
bool optionalBoxMirroring(const Terminal& terminal) {
    return terminal.options().initialBidiState.boxMirroring;
}
bool optionalAutodetection(const Terminal& terminal) {
    return terminal.options().initialBidiState.autodetectDirection;
}

// One row of a table. The number is the key of the search, and a row without unsaved is skipped by
// both saving and restoring.
struct Mode {
    std::int64_t number;
    Setter* set; ///< none for a mode that is only reported
    Reporter* report;
    Default* unsaved = nullptr;
};

using Modes = TerminalModes;
using Encoding = MouseProtocolEncoding;

// New rows must go in by ascending number. A null setter makes a request fall through to
// setPrivateMode, which logs it or treats it specially, as with 2; noEffect accepts it in silence.
// Some modes can be set although they report as not recognized, such as 1049.
constexpr Mode privateModes[] = {
    {1, setApplicationCursor, report<&Modes::applicationCursor>}, // DECCKM
    {2, nullptr, always<Report::set>},                            // DECANM
    {3, setColumns, reportColumns},                               // DECCOLM
    {4, set<&Modes::smoothScroll>, report<&Modes::smoothScroll>}, // DECSCLM
    {5, setReverseColors, report<&Modes::reverseColors>},         // DECSCNM
    {6, set<&Modes::origin>, report<&Modes::origin>},             // DECOM
    {7, setWraparound, report<&Modes::wraparound>, on},           // DECAWM
    {8, nullptr, always<Report::set>},                            // DECARM
    {9, setMouse<MouseMode::x10>, reportMouse<MouseMode::x10>},
    {10, nullptr, always<Report::permanentlyReset>},
    {12, set<&Modes::cursorBlink>, report<&Modes::cursorBlink>},
    {13, nullptr, always<Report::reset>},
    {14, nullptr, always<Report::reset>},
    {18, remember<18>, reportRemembered<18>, off}, // DECPFF
    {19, remember<19>, reportRemembered<19>, off}, // DECPEX
    {25, showCursor, reportCursor},                // DECTCEM
    {30, nullptr, always<Report::reset>},
    {35, remember<35>, reportRemembered<35>, off}, // font shifting
    {40, set<&Modes::allow80To132>, report<&Modes::allow80To132>},
    {41, set<&Modes::moreFix>, report<&Modes::moreFix>, off},
    {42, remember<42>, reportRemembered<42>, off}, // DECNRCM
    {44, nullptr, always<Report::permanentlyReset>},
    {45, set<&Modes::reverseWraparound>, report<&Modes::reverseWraparound>},
    {46, nullptr, always<Report::permanentlyReset>},
    {47, showAlternateScreen, reportAlternateScreen},
    {60, noEffect, always<Report::permanentlyReset>},
    {66, set<&Modes::applicationKeypad>, report<&Modes::applicationKeypad>}, // DECNKM
    {67, set<&Modes::backarrowKey>, report<&Modes::backarrowKey>, off},      // DECBKM
    {69, setMarginMode, report<&Modes::margin>},                             // DECLRMM
    {80, nullptr, always<Report::permanentlyReset>},
    {95, set<&Modes::noClearOnColumnChange>, report<&Modes::noClearOnColumnChange>}, // DECNCSM
    {117, noEffect, always<Report::permanentlyReset>},
    {1000, setMouse<MouseMode::vt200>, reportMouse<MouseMode::vt200>},
    {1001, nullptr, always<Report::reset>},
    {1002, setMouse<MouseMode::buttonEventTracking>, reportMouse<MouseMode::buttonEventTracking>},
    {1003, setMouse<MouseMode::anyEvent>, reportMouse<MouseMode::anyEvent>},
    {1004, setFocusReports, report<&Modes::sendFocus>},
    {1005, setMouseEncoding<Encoding::utf8>, reportMouseEncoding<Encoding::utf8>},
    {1006, setMouseEncoding<Encoding::sgr>, reportMouseEncoding<Encoding::sgr>},
    {1007, set<&Modes::alternateScroll>, report<&Modes::alternateScroll>},
    {1015, setMouseEncoding<Encoding::urxvt>, reportMouseEncoding<Encoding::urxvt>},
    {1016, setMouseEncoding<Encoding::sgrPixel>, reportMouseEncoding<Encoding::sgrPixel>},
    {1034, noEffect, always<Report::permanentlyReset>},
    {1045, set<&Modes::reverseWraparoundExtended>, report<&Modes::reverseWraparoundExtended>},
    {1047, showClearedAlternateScreen, always<Report::notRecognized>},
    {1048, keepCursor, always<Report::notRecognized>},
    {1049, showAlternateScreenAndKeepCursor, always<Report::notRecognized>},
    {1243, setArrowKeySwap, reportArrowKeySwap, optionalArrowKeySwap},
    {2004, set<&Modes::bracketedPaste>, report<&Modes::bracketedPaste>, off},
    {2026, setSynchronizedOutput, reportSynchronizedOutput, off},
    {2027, noEffect, always<Report::permanentlySet>}, // grapheme clusters
    {2031, set<&Modes::colorSchemeUpdates>, report<&Modes::colorSchemeUpdates>, off},
    {2033, setVisibilityReports, report<&Modes::visibilityReports>, off},
    {2048, setSizeReports, report<&Modes::inBandSizeReports>, off},
    {2500, setBoxMirroring, reportBoxMirroring, optionalBoxMirroring},
    {2501, setAutodetection, reportAutodetection, optionalAutodetection},
    {5522, setPasteEvents, reportPasteEvents, off},
};
// find searches by halves and would miss rows that are out of order, so a misplaced one stops the
// build.
static_assert(std::ranges::is_sorted(privateModes, {}, &Mode::number));

// No row here has a value for restoring, as saving and restoring look only at the private modes.
constexpr Mode ansiModes[] = {
    {1, nullptr, always<Report::permanentlyReset>},
    {2, set<&Modes::keyboardAction>, report<&Modes::keyboardAction>}, // KAM
    {3, nullptr, always<Report::reset>},                              // CRM
    {4, setInsertMode, report<&Modes::insert>},                       // IRM
    {5, nullptr, always<Report::permanentlyReset>},
    {7, nullptr, always<Report::permanentlyReset>},
    {8, setImplicitBidi, reportImplicitBidi}, // BDSM
    {10, nullptr, always<Report::permanentlyReset>},
    {11, nullptr, always<Report::permanentlyReset>},
    {12, set<&Modes::sendReceive>, report<&Modes::sendReceive>}, // SRM
    {13, nullptr, always<Report::permanentlyReset>},
    {14, nullptr, always<Report::permanentlyReset>},
    {15, nullptr, always<Report::permanentlyReset>},
    {16, nullptr, always<Report::permanentlyReset>},
    {17, nullptr, always<Report::permanentlyReset>},
    {18, nullptr, always<Report::permanentlyReset>},
    {19, nullptr, always<Report::permanentlyReset>},
    {20, set<&Modes::lineFeed>, report<&Modes::lineFeed>}, // LNM
};
static_assert(std::ranges::is_sorted(ansiModes, {}, &Mode::number));

const Mode* find(std::span<const Mode> modes, std::int64_t number) {
    const auto mode = std::ranges::lower_bound(modes, number, {}, &Mode::number);
    // The search stops at the first number that isn't smaller. Asked for 11 among the private
    // modes it lands on 12, so the number has to be compared before the row is used.
    return mode != modes.end() && mode->number == number ? &*mode : nullptr;
}

// True means that a setter was called, not that anything changed. False means that the number is
// unknown or can only be reported.
bool apply(Terminal& terminal, std::span<const Mode> modes, std::int64_t number, bool value) {
    const Mode* mode = find(modes, number);
    if (!mode || !mode->set) return false;
    mode->set(terminal, value);
    return true;
}

void setPrivateMode(Terminal& terminal, std::int64_t number, bool value) {
    if (applyDECPrivateMode(terminal, number, value)) return;
    // Mode 2 has no setter in the table and so arrives here. Setting it puts all four character
    // sets back to none; resetting it is logged like an unknown mode.
    if (value && number == 2) { // leaving VT52 mode, which this terminal never enters
        for (std::uint8_t set = 0; set < 4; ++set) terminal.charsets.designate(set, nullptr);
    } else if (!value || number != 63) {
        terminal.logInfo((value ? "Unhandled DEC Private Mode Set (DECSET) with "
                                : "Unhandled DEC Private Mode Reset (DECRST) with ") +
                         std::to_string(number));
    }
}

void change(Terminal& terminal, const CsiParameters& parameters, std::string_view collect, bool value) {
    for (const std::int64_t number : parameters) {
        if (collect == "?") {
            setPrivateMode(terminal, number, value);
        } else if (collect.empty() ? !apply(terminal, ansiModes, number, value) && value : value) {
            terminal.logInfo(
                (collect.empty() ? "Unhandled verbatim setMode with " : "Unhandled setMode (SM) with ") +
                std::to_string(number) + " and " + byteList(collect));
        }
    }
}

/// DECRQM
void reportMode(Terminal& terminal, const CsiParameters& parameters, bool isPrivate) {
    // Below vt300 the request gets no answer at all.
    if (terminal.modes.conformance < TerminalConformance::vt300) return;
    const std::int64_t number = parameters[0];
    const Mode* mode =
        find(isPrivate ? std::span<const Mode>(privateModes) : std::span<const Mode>(ansiModes), number);
    const Report state = mode ? mode->report(terminal) : Report::notRecognized;
    // The order of Report is what goes out. Private mode 7 switched on gives ?7;1$y, ANSI mode 4
    // switched off gives 4;2$y, and an unknown private mode 9999 gives ?9999;0$y.
    terminal.sendCsi((isPrivate ? "?" : "") + std::to_string(number) + ";" +
                     std::to_string(static_cast<int>(state)) + "$y");
}

/// DECSCL
void setConformanceLevel(Terminal& terminal, const CsiParameters& parameters) {
    const std::int64_t level = parameters[0];
    // 61 to 64 become the values 0 to 3 of TerminalConformance, so that enumeration must keep its
    // order. Any other number, 0 included, means vt500.
    terminal.modes.conformance = level >= 61 && level <= 64 ? static_cast<TerminalConformance>(level - 61)
                                                            : TerminalConformance::vt500;
    // Level 61 turns 8-bit controls off whatever follows. At other levels a second parameter of 0
    // or 2 turns them on and any other turns them off; without one they stay as they are.
    if (level == 61) {
        terminal.modes.send8bit = false;
    } else if (parameters.size() > 1) {
        terminal.modes.send8bit = parameters[1] == 0 || parameters[1] == 2;
    }
}

} // namespace

// Leaves out the special cases and the logging of setPrivateMode, so a caller has to look at the
// result.
bool applyDECPrivateMode(Terminal& terminal, std::int64_t mode, bool value) {
    return apply(terminal, privateModes, mode, value);
}

void cmdSetMode(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    change(terminal, parameters, collect, true);
}

void cmdResetMode(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    change(terminal, parameters, collect, false);
}

void cmdSavePrivateModes(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    // Modes without a value for restoring are passed over in silence, such as 1049. Any answer but
    // set is stored as false, so 5522 is saved as off where the clipboard can't support it.
    for (const std::int64_t number : parameters)
        if (const Mode* mode = find(privateModes, number); mode && mode->unsaved)
            terminal.modes.savedPrivate[number] = mode->report(terminal) == Report::set;
}

void cmdRestorePrivateModes(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    for (const std::int64_t number : parameters) {
        const Mode* mode = find(privateModes, number);
        if (!mode || !mode->unsaved) continue;
        const auto saved = terminal.modes.savedPrivate.find(number);
        // The setter runs even if the mode already has this value, so restoring 2048 to on asks
        // for a size report again. The saved value isn't removed and can be restored repeatedly.
        // With nothing saved, mode 7 comes back on and 2004 off.
        mode->set(terminal,
                  saved != terminal.modes.savedPrivate.end() ? saved->second : mode->unsaved(terminal));
    }
}

void csiPHandler(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    if (collect == "!") {
        softReset(terminal);
    } else if (collect == "\"") {
        setConformanceLevel(terminal, parameters);
    } else if (collect == "?$" || collect == "$") {
        reportMode(terminal, parameters, collect == "?$");
    } else {
        std::string bytes;
        // The bytes are logged as decimal codes without gaps, so a space followed by $ reads 3236.
        // The cast keeps bytes above 127 from coming out negative where char is signed.
        for (const char byte : collect) bytes += std::to_string(static_cast<std::uint8_t>(byte));
        terminal.logInfo("Unhandled CSI " + bytes + " with pars=" + parameterList(parameters));
    }
}

} // namespace cobaltine
