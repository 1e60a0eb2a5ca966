#pragma once

#include "engine/graphics/KittyClipboard.h"
#include "engine/model/Bytes.h"
#include "engine/model/TinyAtom.h"
#include "engine/reports/ProgressReport.h"
#include "engine/terminal/DcsHandler.h"
#include "engine/terminal/TerminalColors.h"

#include <any>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

namespace cobaltine {

class Terminal;

/// An OSC request without its code and the semicolon.
using OscFunction = void(Terminal& terminal, Bytes payload);

OscFunction oscChangeOrQueryColorIndex, oscResetColor;
OscFunction oscSetCurrentDocument, oscSetCurrentDirectory, oscHyperlink, oscClipboard;
OscFunction oscNotification, oscNotificationITerm2, osciTerm2;
OscFunction oscSemanticPrompt;

/// `startAt` counts from the foreground: 0, 1 for the background, 2 for the cursor.
void oscSetColors(Terminal& terminal, Bytes payload, int startAt);
void resetDynamicColor(Terminal& terminal, bool foreground);

/// These answer with the terminator of the request.
void oscMousePointerShape(Terminal& terminal, Bytes payload, std::uint8_t terminator);
void oscProgramStatus(Terminal& terminal, Bytes payload, std::uint8_t terminator);

/// None when the payload is no progress report, but the text of a notification.
std::optional<ProgressReport> parseProgressReport(Bytes payload);

std::unique_ptr<DcsHandler> makeDECRQSS(Terminal& terminal);
std::unique_ptr<DcsHandler> makeXTGETTCAP(Terminal& terminal);

// What other operations of the terminal, and its hosts, ask of these services.

/// The code of the link that new text belongs to; 0 for none.
std::uint16_t resolveActiveHyperlinkPayloadCode(Terminal& terminal);
/// A code for cells that carry something else than a link. None when all codes are taken.
std::optional<TinyAtom> makePayload(Terminal& terminal, std::any value);
void releaseHyperlinks(Terminal& terminal);

/// What the letters of a selection mean. Editors copy to "p" whatever is selected.
constexpr KittyClipboardLocation clipboardLocation(std::string_view selection) {
    return selection == "p" ? KittyClipboardLocation::primary : KittyClipboardLocation::standard;
}
/// Answers a program's question for the clipboard, when the host took the question to answer it later.
void completeClipboardRead(Terminal& terminal, std::string_view selection, Bytes content);

void resetColor(Terminal& terminal, std::int64_t index);
void resetAllColors(Terminal& terminal);
void reportColorScheme(Terminal& terminal);
/// Reports it if the program wants to hear of changes.
void notifyColorScheme(Terminal& terminal);
void updateColorScheme(Terminal& terminal, TerminalColorScheme scheme, bool notify);

/// Takes back what was told under the id and below it on its path; without an id, everything.
void clearProgramStatus(Terminal& terminal, std::string_view id = {});
/// Nobody works any more, and nobody waits for an answer.
void programStatusProcessExited(Terminal& terminal);

void resetMousePointerShapes(Terminal& terminal);
void resetSemanticPromptState(Terminal& terminal, bool clearingScreenMarks);
void semanticNoteAlternateScreenSwitch(Terminal& terminal);

} // namespace cobaltine
