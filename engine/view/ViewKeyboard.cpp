#include "engine/view/ViewKeyboard.h"

#include "engine/process/HostInputModes.h"
#include "engine/selection/SelectionService.h"
#include "engine/view/TerminalViewParts.h"

#include <utility>

namespace cobaltine {

using platform::KeyEvent;
using platform::KeyModifier;

void ViewKeyboard::keyEvent(const QKeyEvent& event) {
    std::optional<KeyEvent> key = reader_.read(event);
    if (!key) return;
    const bool isPress = key->type == KeyEvent::Type::down;
    if (isPress && !key->isRepeat) parts_.accessibility.keyPressed();
    if (isPress && (scrollsPage(event) || pastes(event))) return;
    // Whoever gets the key may run a dialog, in which further keys come.
    const std::optional<Current> outer = std::exchange(current_, Current{.facts = readFacts(isPress),
                                                                         .symbol = event.nativeVirtualKey(),
                                                                         .isRepeat = key->isRepeat,
                                                                         .isPress = isPress});
    // Old programs know the arrows of the keypad as arrows alone: vim would type digits.
    const bool isOldProgram = current_->facts.modes.kittyFlags.isEmpty();
    if (isOldProgram && key->modifiers.contains(KeyModifier::function))
        key->modifiers.remove(KeyModifier::numericPad);
    switch (key->type) {
    case KeyEvent::Type::down: router.keyDown(*key); break;
    case KeyEvent::Type::up: router.keyUp(*key); break;
    case KeyEvent::Type::flagsChanged:
        parts_.pointer.modifiersChanged(key->modifiers);
        router.flagsChanged(*key);
        break;
    }
    if (isPress && !current_->mayHaveAccent) deadKeys_.reset();
    current_ = outer;
}

/// Everything but chords with Ctrl+Shift or Super, which programs can't tell from others anyway.
bool ViewKeyboard::claims(const QKeyEvent& event) const {
    const Qt::KeyboardModifiers held = event.modifiers();
    const bool isMenuChord = held.testFlags(Qt::ControlModifier | Qt::ShiftModifier);
    if (!held.testFlag(Qt::MetaModifier)) return !isMenuChord;
    if (!settings.shouldSendCommandKeyToTerminal || readFacts(false).modes.kittyFlags.isEmpty()) return false;
    const std::optional<KeyEvent> key = platform::KeyReader(reader_).read(event);
    return key && settings.shouldSendCommandKeyToTerminal(*key);
}

/// With Shift the page keys are the view's, whatever the shell has switched on.
bool ViewKeyboard::scrollsPage(const QKeyEvent& event) const {
    const bool isUp = event.key() == Qt::Key_PageUp;
    const Qt::KeyboardModifiers held = event.modifiers() & ~Qt::KeypadModifier;
    if ((!isUp && event.key() != Qt::Key_PageDown) || held != Qt::ShiftModifier) return false;
    if (parts_.locked([](const Terminal& terminal) { return terminal.isCurrentBufferAlternate(); }))
        return false;
    isUp ? parts_.view.pageUp() : parts_.view.pageDown();
    return true;
}

/// As every terminal here does it, whatever the program is.
bool ViewKeyboard::pastes(const QKeyEvent& event) const {
    const Qt::KeyboardModifiers held = event.modifiers() & ~Qt::KeypadModifier;
    if (event.key() != Qt::Key_Insert || held != Qt::ShiftModifier) return false;
    parts_.view.pastePrimarySelection();
    return true;
}

void ViewKeyboard::releaseAll() {
    reader_.releaseAll();
    deadKeys_.reset(); // nobody remembers an accent on coming back
    router.focusLost();
}

auto ViewKeyboard::readFacts(bool isPress) const -> Facts {
    return parts_.locked([&](Terminal& terminal) {
        if (isPress) parts_.selection->setActive(false); // typing hides the selection
        return Facts{.modes = cobaltine::keyboardModes(hostInputModes(terminal)),
                     .mayAskForSwappedArrows = terminal.bidiArrowKeySwap,
                     .hasFullScreenProgram = terminal.hasFullScreenProgram()};
    });
}

auto ViewKeyboard::facts() const -> Facts {
    return current_ ? current_->facts : readFacts(false);
}

bool ViewKeyboard::swapsHorizontalArrowKeys() const {
    return facts().mayAskForSwappedArrows && parts_.frames.caretRowReadsRightToLeft();
}

void ViewKeyboard::send(std::string_view bytes, std::optional<TerminalKeyEvent> event) {
    parts_.input.send({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()},
                      KeyInDelivery{.event = std::move(event),
                                    .isRepeat = current_ && current_->isRepeat,
                                    .isPress = !current_ || current_->isPress});
}

void ViewKeyboard::keyboardRouterScrollPage(PageDirection direction) {
    direction == PageDirection::up ? parts_.view.pageUp() : parts_.view.pageDown();
}

std::optional<std::string> ViewKeyboard::textWithDeadKeys() {
    current_->mayHaveAccent = true;
    switch (deadKeys_.press(current_->symbol)) {
    case platform::DeadKeys::Answer::none: return std::nullopt;
    case platform::DeadKeys::Answer::waiting: return "";
    case platform::DeadKeys::Answer::text: return deadKeys_.text();
    }
    std::unreachable();
}

} // namespace cobaltine
