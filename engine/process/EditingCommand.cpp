#include "engine/process/EditingCommand.h"

#include "engine/process/KeyText.h"

namespace cobaltine {

std::optional<EditingCommand> editingCommand(const platform::KeyEvent& event) {
    using enum EditingCommand;
    switch (event.code) {
    case platform::KeyCode::enter: return insertNewline;
    case platform::KeyCode::escape: return cancelOperation;
    case platform::KeyCode::backspace: return deleteBackward;
    case platform::KeyCode::tab:
        return event.modifiers.contains(platform::KeyModifier::shift) ? insertBacktab : insertTab;
    default: break;
    }
    switch (firstScalar(event.charactersIgnoringModifiers).value_or(0)) {
    case platform::KeyCharacter::up: return moveUp;
    case platform::KeyCharacter::down: return moveDown;
    case platform::KeyCharacter::left: return moveLeft;
    case platform::KeyCharacter::right: return moveRight;
    case platform::KeyCharacter::home: return moveToBeginningOfLine;
    case platform::KeyCharacter::end: return moveToEndOfLine;
    case platform::KeyCharacter::pageUp: return pageUp;
    case platform::KeyCharacter::pageDown: return pageDown;
    default: return std::nullopt;
    }
}

} // namespace cobaltine
