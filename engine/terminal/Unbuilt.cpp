// Control functions that are still to be built do nothing. Whoever builds one takes its line away here.

#include "engine/terminal/BidiControls.h"
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Erase.h"
#include "engine/terminal/Modes.h"
#include "engine/terminal/Printing.h"
#include "engine/terminal/Scrolling.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

#define UNBUILT_ESC(name)                                                                                    \
    void name(Terminal&) {}
#define UNBUILT_CSI(name)                                                                                    \
    void name(Terminal&, const CsiParameters&, std::string_view) {}

// Printing.cpp, BasicControls.cpp, Scrolling.cpp
void printText(Terminal&, Bytes, std::size_t) {}
UNBUILT_ESC(cmdBell)
UNBUILT_ESC(cmdBackspace)
UNBUILT_ESC(cmdTab)
UNBUILT_ESC(cmdLineFeed)
UNBUILT_ESC(cmdCarriageReturn)
UNBUILT_ESC(cmdShiftOut)
UNBUILT_ESC(cmdShiftIn)
UNBUILT_ESC(cmdIndex)
UNBUILT_ESC(cmdNextLine)
UNBUILT_ESC(cmdTabSet)
UNBUILT_ESC(cmdReverseIndex)
UNBUILT_ESC(cmdBackIndex)
UNBUILT_ESC(cmdForwardIndex)
UNBUILT_ESC(cmdKeypadApplicationMode)
UNBUILT_ESC(cmdKeypadNumericMode)
UNBUILT_ESC(cmdReset)
UNBUILT_ESC(cmdStartProtectedArea)
UNBUILT_ESC(cmdEndProtectedArea)
UNBUILT_ESC(cmdShiftG1)
UNBUILT_ESC(cmdShiftG2)
UNBUILT_ESC(cmdShiftG3)
UNBUILT_ESC(cmdSelectDefaultCharset)
UNBUILT_ESC(cmdSet7BitControls)
UNBUILT_ESC(cmdSet8BitControls)
void scroll(Terminal&, BufferLine::WrapCause) {}
void reverseIndex(Terminal&) {}
void resetBufferLine(Terminal&, std::int64_t, const std::optional<BidiPresentationState>&) {}
void Terminal::clearScrollback() {}
void Terminal::changeScrollback(std::optional<std::int64_t>) {}

// Erase.cpp
UNBUILT_CSI(cmdEraseInDisplay)
UNBUILT_CSI(cmdEraseInLine)
UNBUILT_CSI(cmdEraseChars)
UNBUILT_CSI(cmdSelectCharacterProtection)
UNBUILT_ESC(cmdSetDoubleHeightTop)
UNBUILT_ESC(cmdSetDoubleHeightBottom)
UNBUILT_ESC(cmdSingleWidthSingleHeight)
UNBUILT_ESC(cmdDoubleWidthSingleHeight)
UNBUILT_ESC(cmdScreenAlignmentPattern)
void eraseInBufferLine(Terminal&, const EraseInLine&) {}

// Editing.cpp
UNBUILT_CSI(cmdTabClear)
UNBUILT_CSI(cmdInsertChars)
UNBUILT_CSI(cmdDeleteChars)
UNBUILT_CSI(cmdInsertLines)
UNBUILT_CSI(cmdDeleteLines)
UNBUILT_CSI(cmdRepeatPrecedingCharacter)
UNBUILT_CSI(cmdScrollUp)
UNBUILT_CSI(cmdScrollDown)
UNBUILT_CSI(cmdScrollLeft)
UNBUILT_CSI(cmdScrollRight)
UNBUILT_CSI(cmdDeleteColumns)
void columnScroll(Terminal&, const ColumnShift&) {}

// Rectangles.cpp
UNBUILT_CSI(csiCopyRectangularArea)
UNBUILT_CSI(csiX)
UNBUILT_CSI(cmdDECRQCRA)
UNBUILT_CSI(csiZ)
UNBUILT_CSI(csiOpenBrace)
UNBUILT_CSI(csiCloseBrace)

// Modes.cpp
UNBUILT_CSI(cmdSetMode)
UNBUILT_CSI(cmdResetMode)
UNBUILT_CSI(csiPHandler)
UNBUILT_CSI(cmdSavePrivateModes)
UNBUILT_CSI(cmdRestorePrivateModes)
void applyDECPrivateMode(Terminal&, std::int64_t, bool) {}

// Margins.cpp
UNBUILT_CSI(cmdSetScrollRegion)
UNBUILT_CSI(cmdSetMargins)
UNBUILT_CSI(cmdSetCursorStyle)

// Reports.cpp
UNBUILT_CSI(cmdSendDeviceAttributes)
UNBUILT_CSI(cmdDeviceStatus)
UNBUILT_CSI(cmdXTVERSION)

// WindowOperations.cpp
UNBUILT_CSI(cmdWindowOptions)
UNBUILT_CSI(cmdXtermTitleModeSet)
UNBUILT_CSI(cmdXtermTitleModeReset)
UNBUILT_CSI(cmdSetLinesPerScreen)

// BidiControls.cpp
UNBUILT_CSI(cmdSelectPresentationDirection)
UNBUILT_CSI(cmdSelectCharacterPath)
void applyCurrentBidiStateAtParagraphStart(Terminal&, BidiStateProperties) {}
void hardenBidiScrollBoundaries(Terminal&, std::int64_t) {}
void hardenBidiLineShiftBoundaries(Terminal&, const ShiftedLines&) {}

} // namespace cobaltine
