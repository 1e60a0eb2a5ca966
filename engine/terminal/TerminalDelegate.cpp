#include "engine/terminal/TerminalDelegate.h"

#include "engine/terminal/Terminal.h"
#include "engine/terminal/TerminalPasteControls.h"

namespace cobaltine {

TerminalDelegate::DefaultColors TerminalDelegate::getColors(Terminal& source) {
    return {source.colors.foreground, source.colors.background};
}

std::set<std::uint8_t> TerminalDelegate::terminalControlBytesForPaste(Terminal&) {
    return TerminalPasteControls::approximateTerminalControlBytes;
}

bool TerminalDelegate::kittyClipboardSendPasteEvent(Terminal& source, Bytes data) {
    send(source, data);
    return true;
}

} // namespace cobaltine
