#pragma once

#include "engine/model/Bytes.h"
#include "engine/model/Position.h"
#include "engine/reports/SemanticPrompt.h"

#include <string>

namespace cobaltine {

class Terminal;

// The user's side of shell integration. The caller holds the terminal's lock.

/// Notes what the user is about to send to the program. Every road of keys and pastes leads through here.
void registerUserInput(Terminal& terminal, Bytes bytes);
/// Does so, and sends it.
void sendUserInput(Terminal& terminal, Bytes bytes);

/// How the mouse was used between press and release.
struct SemanticPromptPointerSnapshot {
    bool selectionWasActive = false;
    bool didDrag = false;
    int clickCount = 0;
    bool pressWasSemanticEligible = false;
    bool selectionIsActiveAtRelease = selectionWasActive;
};

/// Whether a click may move the shell's cursor, wherever it is.
bool mightRouteSemanticPromptClick(const Terminal& terminal, SemanticPromptClickModifiers modifiers,
                                   const SemanticPromptPointerSnapshot& snapshot);

/// What has the shell move its cursor to a place in the command line that is being typed; its row is one of
/// the buffer's ring. Nothing when the click means nothing to the shell.
std::string answerToPromptClick(Terminal& terminal, Position at, SemanticPromptClickModifiers modifiers);
/// Sends it. False when there is nothing to send.
bool handleSemanticPromptClick(Terminal& terminal, Position at, SemanticPromptClickModifiers modifiers);
bool handleSemanticPromptClick(Terminal& terminal, Position at, SemanticPromptClickModifiers modifiers,
                               const SemanticPromptPointerSnapshot& snapshot);

} // namespace cobaltine
