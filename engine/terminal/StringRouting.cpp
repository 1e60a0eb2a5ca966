#include "engine/terminal/StringRouting.h"

#include "engine/graphics/GraphicsServices.h"
#include "engine/reports/OscServices.h"
#include "engine/terminal/Terminal.h"
#include "platform/Text.h"

namespace cobaltine {

namespace {

/// The text of a title; empty when it is not UTF-8.
std::string_view titleText(Bytes payload) {
    const std::string_view text(reinterpret_cast<const char*>(payload.data()), payload.size());
    return platform::isValidUtf8(text) ? text : std::string_view();
}

void routeProgressOrNotification(Terminal& terminal, Bytes payload) {
    const std::optional<ProgressReport> progress = parseProgressReport(payload);
    if (!progress) {
        oscNotificationITerm2(terminal, payload);
    } else if (terminal.delegate()) {
        terminal.delegate()->progressReport(terminal, *progress);
    }
}

void handleOsc(Terminal& terminal, const OscCommand& command) {
    const Bytes payload = command.payload;
    switch (command.code) {
    case 0:
    case 2: return terminal.setTitle(titleText(payload));
    case 1: return terminal.setIconTitle(titleText(payload));
    case 4: return oscChangeOrQueryColorIndex(terminal, payload);
    case 6: return oscSetCurrentDocument(terminal, payload);
    case 7: return oscSetCurrentDirectory(terminal, payload);
    case 8: return oscHyperlink(terminal, payload);
    case 9: return routeProgressOrNotification(terminal, payload);
    case 10:
    case 11:
    case 12: return oscSetColors(terminal, payload, static_cast<int>(command.code) - 10);
    case 22: return oscMousePointerShape(terminal, payload, command.terminator);
    case 52: return oscClipboard(terminal, payload);
    case 104: return oscResetColor(terminal, payload);
    case 110: return resetDynamicColor(terminal, true);
    case 111: return resetDynamicColor(terminal, false);
    case 112: return terminal.setCursorColor({});
    case 133: return oscSemanticPrompt(terminal, payload);
    case 777: return oscNotification(terminal, payload);
    case 1337: return osciTerm2(terminal, payload);
    case 5522: return GraphicsServices::handleClipboard(terminal, payload);
    case 7501: return oscProgramStatus(terminal, payload, command.terminator);
    case 7577: return; // for observers
    default: terminal.logInfo("Cobaltine: Unknown OSC code: " + std::to_string(command.code));
    }
}

} // namespace

void routeOscString(Terminal& terminal, const OscCommand& command) {
    terminal.oscEvents.publish(command.code, command.payload, terminal.getCursorLocation());
    const auto registered = terminal.oscHandlers.find(command.code);
    if (registered != terminal.oscHandlers.end()) {
        const auto handler = registered->second; // which may take itself out of the table
        handler(command.payload);
    } else {
        handleOsc(terminal, command);
    }
    terminal.endLongTurn();
}

void routeApcString(Terminal& terminal, Bytes command) {
    if (command[0] == 'G') {
        GraphicsServices::handleCommand(terminal, command.subspan(1));
    } else {
        terminal.logInfo(std::string("Cobaltine: Unknown APC code: ") + static_cast<char>(command[0]));
    }
}

std::unique_ptr<DcsHandler> makeDcsHandler(Terminal& terminal, std::string_view collect,
                                           const CsiParameters& parameters, char final) {
    if (terminal.dcsHandlerFactory)
        if (auto handler = terminal.dcsHandlerFactory(collect, parameters, final)) return handler;
    if (final != 'q') return nullptr;
    if (collect == "$") return makeDECRQSS(terminal);
    if (collect == "+") return makeXTGETTCAP(terminal);
    if (collect.empty()) return GraphicsServices::sixelHandler(terminal);
    return nullptr;
}

} // namespace cobaltine
