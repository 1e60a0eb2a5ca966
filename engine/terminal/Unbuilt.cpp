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
void printCell(Terminal&, PackedCell) {}
void wrapLine(Terminal&, BufferLine::WrapCause) {}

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

} // namespace cobaltine
