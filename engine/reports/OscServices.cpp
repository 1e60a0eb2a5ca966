#include "engine/reports/OscServices.h"

#include "engine/terminal/ControlFunctions.h"

namespace cobaltine {

// The services behind these calls are not there yet: nothing happens, and every question is answered "none".

void oscSemanticPrompt(Terminal&, Bytes) {}
void oscProgramStatus(Terminal&, Bytes, std::uint8_t) {}
void clearProgramStatus(Terminal&, std::string_view) {}
void resetSemanticPromptState(Terminal&, bool) {}
void semanticNoteAlternateScreenSwitch(Terminal&) {}


} // namespace cobaltine
