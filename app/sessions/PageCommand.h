#pragma once

#include <string_view>

namespace tidewell {

/// What the terminal page can be told, by its keys and by the application's menus.
enum class PageCommand {
    newSession,
    closeTab,
    nextTab,
    previousTab,
    reconnect,
    allowClipboard, ///< while a program asks for it
    refuseClipboard,
};

struct PageCommandEntry {
    PageCommand command;
    std::string_view title;
    std::string_view shortcut;
};

inline constexpr PageCommandEntry pageCommands[] = {
    {PageCommand::newSession, "Новый сеанс", "Ctrl+Shift+T"},
    {PageCommand::closeTab, "Закрыть вкладку", "Ctrl+Shift+W"},
    {PageCommand::nextTab, "Следующая вкладка", "Ctrl+Shift+]"},
    {PageCommand::previousTab, "Предыдущая вкладка", "Ctrl+Shift+["},
    {PageCommand::reconnect, "Переподключить", "Ctrl+Shift+R"},
    {PageCommand::allowClipboard, "Разрешить чтение буфера обмена", "Ctrl+Shift+Y"},
    {PageCommand::refuseClipboard, "Запретить чтение буфера обмена", "Ctrl+Shift+N"},
};

} // namespace tidewell
