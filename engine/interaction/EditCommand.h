#pragma once

#include <QKeyEvent>
#include <cstdint>
#include <optional>
#include <string_view>

namespace cobaltine {

/// What a user does to the text of a view, by keys and by menus.
enum class EditCommand : std::uint8_t {
    copy,
    paste,
    selectAll,
    find,
    findNext,
    findPrevious,
    useSelectionForFind,
};

struct EditCommandEntry {
    EditCommand command;
    std::string_view shortcut; ///< for QKeySequence; empty without one
};

inline constexpr EditCommandEntry editCommands[] = {
    {EditCommand::copy, "Ctrl+Shift+C"},      {EditCommand::paste, "Ctrl+Shift+V"},
    {EditCommand::selectAll, "Ctrl+Shift+A"}, {EditCommand::find, "Ctrl+Shift+F"},
    {EditCommand::findNext, "Ctrl+Shift+G"},  {EditCommand::findPrevious, "Ctrl+Shift+H"},
    {EditCommand::useSelectionForFind, ""},
};

/// For windows without menus, which find the command themselves.
std::optional<EditCommand> editCommand(const QKeyEvent& press);

} // namespace cobaltine
