#pragma once

#include "platform/KeyEvent.h"

#include <cstdint>
#include <optional>

namespace cobaltine {

/// What an input system makes of a key that edits instead of typing.
enum class EditingCommand : std::uint8_t {
    insertNewline,
    cancelOperation,
    deleteBackward,
    moveUp,
    moveDown,
    moveLeft,
    moveRight,
    insertTab,
    insertBacktab,
    moveToBeginningOfLine,
    scrollToBeginningOfDocument,
    moveToEndOfLine,
    scrollToEndOfDocument,
    scrollPageUp,
    pageUp,
    scrollPageDown,
    pageDown,
    pageDownAndModifySelection,
    moveToLeftEndOfLine,
    moveToRightEndOfLine,
};

/// The command that a key stands for; none for keys that type.
std::optional<EditingCommand> editingCommand(const platform::KeyEvent& event);

} // namespace cobaltine
