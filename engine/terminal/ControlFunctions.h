#pragma once

#include "engine/terminal/CsiParameters.h"

#include <cstdint>
#include <string_view>

namespace cobaltine {

class Terminal;

/// What control sequences call. The table in `Dispatch.cpp` says which sequence calls which function; each
/// family stands in the file named beside it.
using EscFunction = void(Terminal& terminal);
/// `collect` holds the private marker and the intermediate characters.
using CsiFunction = void(Terminal& terminal, const CsiParameters& parameters, std::string_view collect);

// BasicControls.cpp: single control characters and plain ESC sequences
EscFunction cmdBell, cmdBackspace, cmdTab, cmdLineFeed, cmdCarriageReturn, cmdShiftOut, cmdShiftIn;
EscFunction cmdIndex, cmdNextLine, cmdTabSet, cmdReverseIndex, cmdBackIndex, cmdForwardIndex;
EscFunction cmdKeypadApplicationMode, cmdKeypadNumericMode, cmdReset;
EscFunction cmdStartProtectedArea, cmdEndProtectedArea;
EscFunction cmdShiftG1, cmdShiftG2, cmdShiftG3, cmdSelectDefaultCharset;
EscFunction cmdSet7BitControls, cmdSet8BitControls;

// CursorMotion.cpp
CsiFunction cmdCursorUp, cmdCursorDown, cmdCursorForward, cmdCursorBackward;
CsiFunction cmdCursorNextLine, cmdCursorPrecedingLine, cmdCursorCharAbsolute, cmdCursorPosition,
    cmdHVPosition;
CsiFunction cmdCharPosAbsolute, cmdHPositionRelative, cmdLinePosAbsolute, cmdVPositionRelative;
CsiFunction cmdCursorForwardTab, cmdCursorBackwardTab, cmdTabClear;
CsiFunction cmdSaveCursor, cmdRestoreCursor;

// Erase.cpp
CsiFunction cmdEraseInDisplay, cmdEraseInLine, cmdEraseChars, cmdSelectCharacterProtection;
EscFunction cmdSetDoubleHeightTop, cmdSetDoubleHeightBottom, cmdSingleWidthSingleHeight;
EscFunction cmdDoubleWidthSingleHeight, cmdScreenAlignmentPattern;

// CharacterAttributes.cpp
CsiFunction cmdCsiM;

// Editing.cpp: characters, lines and columns that move
CsiFunction cmdInsertChars, cmdDeleteChars, cmdInsertLines, cmdDeleteLines, cmdRepeatPrecedingCharacter;
CsiFunction cmdScrollUp, cmdScrollDown, cmdScrollLeft, cmdScrollRight, cmdDeleteColumns;

// Rectangles.cpp
CsiFunction csiCopyRectangularArea, csiX, cmdDECRQCRA, csiZ, csiOpenBrace, csiCloseBrace;

// Modes.cpp
CsiFunction cmdSetMode, cmdResetMode, csiPHandler, cmdSavePrivateModes, cmdRestorePrivateModes;

// Margins.cpp: margins, cursor style, soft reset
CsiFunction cmdSetScrollRegion, cmdSetMargins, cmdSetCursorStyle;

// Reports.cpp
CsiFunction cmdSendDeviceAttributes, cmdDeviceStatus, cmdXTVERSION;

// WindowOperations.cpp
CsiFunction cmdWindowOptions, cmdXtermTitleModeSet, cmdXtermTitleModeReset, cmdSetLinesPerScreen;

// BidiControls.cpp
CsiFunction cmdSelectPresentationDirection, cmdSelectCharacterPath;

// engine/reports/
CsiFunction cmdCsiU, cmdSetShiftEscape;

} // namespace cobaltine
