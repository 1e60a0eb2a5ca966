#pragma once

#include "engine/model/Bytes.h"
#include "engine/reports/ProgressReport.h"
#include "engine/terminal/DcsHandler.h"

#include <cstdint>
#include <memory>
#include <optional>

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

// What other operations of the terminal ask of these services.

/// The code of the link that new text belongs to; 0 for none.
std::uint16_t resolveActiveHyperlinkPayloadCode(Terminal& terminal);
void releaseHyperlinks(Terminal& terminal);
void clearProgramStatus(Terminal& terminal);
void resetMousePointerShapes(Terminal& terminal);
void resetSemanticPromptState(Terminal& terminal, bool clearingScreenMarks);
void semanticNoteAlternateScreenSwitch(Terminal& terminal);
void reportColorScheme(Terminal& terminal);
void resetAllColors(Terminal& terminal);

} // namespace cobaltine
