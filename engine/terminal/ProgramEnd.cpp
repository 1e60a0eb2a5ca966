#include "engine/graphics/KittyClipboardProtocol.h"
#include "engine/graphics/TerminalGraphics.h"
#include "engine/reports/OscServices.h"
#include "engine/terminal/BidiControls.h"
#include "engine/terminal/Margins.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

/// The cursor goes back to where the program left the normal screen.
void Terminal::leaveAlternateScreen() {
    if (!isCurrentBufferAlternate()) return;
    resizeNormalBufferToCurrentGridIfNeeded();
    const Position place{.col = normalBuffer_->x(), .row = normalBuffer_->y()};
    activateNormalBuffer(true);
    buffer_->setX(place.col);
    buffer_->setY(place.row);
    if (delegate_) delegate_->bufferActivated(*this);
}

void Terminal::programEnded() {
    graphics->programEnded();
    clipboard->reset();
    endSynchronizedOutput();
    parser_ = EscapeSequenceParser(options_.maximumOscBytes); // in the middle of a sequence, perhaps
    resetModes(true);
    returnToHostColumns();
    leaveAlternateScreen();

    resetBidi(*this);
    resetMousePointerShapes(*this);
    resetSemanticPromptState(*this, false);
    normalKeyboard = altKeyboard = {};
    charsets = {};
    setCurrentAttribute({});
    hyperlinks.active.reset();
    titles = {}; // the host goes on showing the last one until the next program sets another
    for (Buffer* screen : {normalBuffer_.get(), altBuffer_.get()}) {
        resetMargins(*screen);
        screen->savedCursor = {};
        screen->tabStops = TabStops(screen->cols());
    }

    mouse.protocol = MouseProtocolEncoding::x10;
    mouse.shiftCapture = false;
    setMouseMode(MouseMode::off);

    resetAllColors(*this);
    resetDynamicColor(*this, true);
    resetDynamicColor(*this, false);
    setCursorColor({});
    setCursorStyle(defaultCursorStyle());
    if (delegate_) delegate_->showCursor(*this);
    updateFullScreen();
}

} // namespace cobaltine
