#include "engine/model/GraphemeBreaker.h"
#include "engine/process/EscapeSequences.h"
#include "engine/process/KeyText.h"
#include "engine/process/TerminalKeyboardRouter.h"

#include <algorithm>
#include <utility>

// What the input system makes of the keys that the router hands to it.

namespace cobaltine {

namespace {

using platform::KeyEvent;
using platform::KeyModifier;
using Key = KittyFunctionalKey;

struct CommandKey {
    EditingCommand command;
    Key key;
};

constexpr CommandKey commandKeys[] = {
    {EditingCommand::insertNewline, Key::enter},
    {EditingCommand::cancelOperation, Key::escape},
    {EditingCommand::deleteBackward, Key::backspace},
    {EditingCommand::moveUp, Key::up},
    {EditingCommand::moveDown, Key::down},
    {EditingCommand::moveLeft, Key::left},
    {EditingCommand::moveRight, Key::right},
    {EditingCommand::insertTab, Key::tab},
    {EditingCommand::insertBacktab, Key::tab},
    {EditingCommand::moveToBeginningOfLine, Key::home},
    {EditingCommand::scrollToBeginningOfDocument, Key::home},
    {EditingCommand::moveToEndOfLine, Key::end},
    {EditingCommand::scrollToEndOfDocument, Key::end},
    {EditingCommand::scrollPageUp, Key::pageUp},
    {EditingCommand::pageUp, Key::pageUp},
    {EditingCommand::scrollPageDown, Key::pageDown},
    {EditingCommand::pageDown, Key::pageDown},
};

} // namespace

void TerminalKeyboardRouter::compose(const KeyEvent& event) {
    pendingKittyKeyEvent_.reset();
    composingKeyCode_ = event.code;
    host_.interpretKeyEvents(event);
}

void TerminalKeyboardRouter::interpret(const KeyEvent& event) {
    if (!repeatTextIfPossible(event)) host_.interpretKeyEvents(event);
}

/// A letter that is held down repeats, whatever the input system would offer in its place.
bool TerminalKeyboardRouter::repeatTextIfPossible(const KeyEvent& event) {
    if (!event.isRepeat || isComposing_ || host_.pressAndHoldShowsAccentMenu() || !repeatableTextKey_)
        return false;
    if (repeatableTextKey_->keyCode != event.code || repeatableTextKey_->text != event.characters)
        return false;
    insertText(event.characters);
    return true;
}

void TerminalKeyboardRouter::interpretKeyEvent(const KeyEvent& event) {
    if (const auto command = editingCommand(event)) return doCommand(*command);
    if (event.modifiers.intersects({KeyModifier::control, KeyModifier::command})) return;
    if (!typesNothing(event.characters)) insertText(event.characters);
}

void TerminalKeyboardRouter::markedTextChanged(bool composing) {
    pendingKittyKeyEvent_.reset();
    isComposing_ = composing;
}

void TerminalKeyboardRouter::insertText(std::string_view text) {
    const bool wasComposing = std::exchange(isComposing_, false);
    const bool isPrintable = isPrintableText(text);
    if (keyDownCode_ && !wasComposing && isPrintable) repeatableTextKey_ = {*keyDownCode_, std::string(text)};
    if (host_.keyboardModes().kittyFlags.isEmpty()) return host_.keyboardRouterSendText(text);

    const auto pending = std::exchange(pendingKittyKeyEvent_, std::nullopt);
    const bool isBackspace = text == "\b" || text == "\x7f";
    if (wasComposing && isBackspace) return; // it edited the marked text

    if (pending && isPrintable && typedWithOption(pending->event)) return host_.keyboardRouterSendText(text);

    const bool isOneCharacter = !text.empty() && firstCharacterLength(text) == text.size();
    if (pending && isOneCharacter) {
        if (const auto key = textKeyEvent(pending->event, pending->eventType, text)) {
            if (sendKittyEvent(key)) noteReportedPress(pending->event.code);
            return;
        }
    }
    sendKittyEvent(KittyKeyEvent{.text = std::string(text)});
}

void TerminalKeyboardRouter::doCommand(EditingCommand command) {
    const TerminalKeyboardModes modes = host_.keyboardModes();
    const auto pending = std::exchange(pendingKittyKeyEvent_, std::nullopt);
    if (isComposing_ && !modes.kittyFlags.isEmpty()) return;

    const auto* found = std::ranges::find(commandKeys, command, &CommandKey::command);
    if (found == std::end(commandKeys)) return sendFixedCommand(command, modes);
    if (scrollsPage(found->key)) return;

    KittyKeyEvent key{.key = swapHorizontal(found->key)};
    if (pending) key.modifiers = modifiers(pending->event);
    if (command == EditingCommand::insertBacktab) key.modifiers.insert(KittyKeyboardModifier::shift);
    if (!sendKittyEvent(key)) return;
    if (pending) noteReportedPress(pending->event.code);
    if (composingKeyCode_) noteReportedPress(*composingKeyCode_);
}

/// Commands that no key stands for.
void TerminalKeyboardRouter::sendFixedCommand(EditingCommand command, const TerminalKeyboardModes& modes) {
    switch (command) {
    case EditingCommand::moveToLeftEndOfLine: return host_.keyboardRouterSend(EscapeSequences::emacsBack);
    case EditingCommand::moveToRightEndOfLine: return host_.keyboardRouterSend(EscapeSequences::emacsForward);
    case EditingCommand::pageDownAndModifySelection:
        if (!modes.applicationCursor) host_.keyboardRouterSend(EscapeSequences::cmdPageDown);
        return;
    default: return;
    }
}

} // namespace cobaltine
