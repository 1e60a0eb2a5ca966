#include "engine/reports/OscServices.h"
#include "engine/reports/Payload.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

namespace {

/// Where the program says it works, as it came. Only a trusted program may say so.
std::optional<std::string_view> trustedText(Terminal& terminal, Bytes payload) {
    if (!terminal.delegate() || !terminal.delegate()->isProcessTrusted(terminal)) return std::nullopt;
    return utf8TextOf(payload);
}

} // namespace

void oscSetCurrentDocument(Terminal& terminal, Bytes payload) {
    const auto text = trustedText(terminal, payload);
    if (!text) return;
    terminal.hostCurrentDocument = *text;
    terminal.delegate()->hostCurrentDocumentUpdated(terminal);
}

void oscSetCurrentDirectory(Terminal& terminal, Bytes payload) {
    const auto text = trustedText(terminal, payload);
    if (!text) return;
    terminal.hostCurrentDirectory = *text;
    terminal.delegate()->hostCurrentDirectoryUpdated(terminal);
}

} // namespace cobaltine
