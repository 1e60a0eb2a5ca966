#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Dispatch.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <vector>

namespace cobaltine {

namespace {

using window::Action;
using Words = std::vector<std::int64_t>;

Terminal::CellSize hostCellSize(Terminal& terminal) {
    return terminal.delegate()->cellSizeInPixels(terminal).value_or(
        Terminal::CellSize{.width = 10, .height = 16});
}

Terminal::CellSize cellSize(Terminal& terminal) {
    if (!terminal.pixelGeometry) return hostCellSize(terminal);
    return {terminal.pixelGeometry->cellWidth, terminal.pixelGeometry->cellHeight};
}

std::string sizeReport(int kind, std::int64_t height, std::int64_t width) {
    return std::to_string(kind) + ";" + std::to_string(height) + ";" + std::to_string(width) + "t";
}

// What the terminal answers when its host doesn't.

std::string textAreaInPixels(Terminal& terminal) {
    const Terminal::CellSize cell = cellSize(terminal);
    return sizeReport(4, terminal.rows() * cell.height, terminal.cols() * cell.width);
}
std::string screenInPixels(Terminal& terminal) {
    const Terminal::CellSize cell = hostCellSize(terminal);
    return sizeReport(5, terminal.rows() * cell.height, terminal.cols() * cell.width);
}
std::string cellInPixels(Terminal& terminal) {
    const Terminal::CellSize cell = cellSize(terminal);
    return sizeReport(6, cell.height, cell.width);
}
std::string textAreaInCharacters(Terminal& terminal) {
    return sizeReport(8, terminal.rows(), terminal.cols());
}
std::string screenInCharacters(Terminal& terminal) {
    return sizeReport(9, terminal.rows(), terminal.cols());
}

struct PlainCommand {
    std::int64_t operation;
    std::int64_t variant; ///< the second parameter; -1 for none
    Action action;
    std::string (*ownAnswer)(Terminal& terminal) = nullptr; ///< only for questions
};

constexpr PlainCommand plainCommands[] = {
    {1, -1, Action::deiconifyWindow},
    {2, -1, Action::iconifyWindow},
    {5, -1, Action::bringToFront},
    {6, -1, Action::sendToBack},
    {7, -1, Action::refreshWindow},
    {9, 0, Action::restoreMaximizedWindow},
    {9, 1, Action::maximizeWindow},
    {9, 2, Action::maximizeWindowVertically},
    {9, 3, Action::maximizeWindowHorizontally},
    {10, 0, Action::undoFullScreen},
    {10, 1, Action::switchToFullScreen},
    {10, 2, Action::toggleFullScreen},
    {14, -1, Action::reportTextAreaPixelDimension, textAreaInPixels},
    {14, 2, Action::reportTerminalWindowPixelDimension, textAreaInPixels},
    {15, -1, Action::reportSizeOfScreenInPixels, screenInPixels},
    {16, -1, Action::reportCellSizeInPixels, cellInPixels},
    {18, -1, Action::reportTextAreaCharacters, textAreaInCharacters},
    {19, -1, Action::reportScreenSizeCharacters, screenInCharacters},
};

const PlainCommand* plainCommand(const Words& words) {
    const auto command = std::ranges::find_if(plainCommands, [&](const PlainCommand& plain) {
        return words == (plain.variant < 0 ? Words{plain.operation} : Words{plain.operation, plain.variant});
    });
    return command == std::end(plainCommands) ? nullptr : command;
}

void perform(Terminal& terminal, const PlainCommand& command) {
    const auto answer = terminal.delegate()->windowCommand(terminal, command.action);
    if (!command.ownAnswer) return;
    if (answer) {
        terminal.delegate()->send(terminal, *answer);
    } else {
        terminal.sendCsi(command.ownAnswer(terminal));
    }
}

std::optional<WindowManipulationCommand> commandWithSizes(const Terminal& terminal, const Words& words) {
    if (words.size() == 3 && words[0] == 3) return window::MoveTo{.x = words[1], .y = words[2]};
    if (words.size() == 3 && words[0] == 4)
        return window::ResizeWindowTo{.width = words[2], .height = words[1]};
    if (words.size() == 3 && words[0] == 8) return window::ResizeTerminal{.cols = words[2], .rows = words[1]};
    if (words.size() == 1 && words[0] >= 24)
        return window::ResizeTerminal{.cols = terminal.cols(), .rows = words[0]};
    return std::nullopt;
}

void pushTitle(std::vector<Titles::Text>& stack, const Titles::Text& title) {
    constexpr std::size_t deepest = 64;
    if (stack.size() >= deepest) stack.erase(stack.begin());
    stack.push_back(title);
}

void popTitle(Terminal& terminal, std::vector<Titles::Text>& stack,
              void (Terminal::*set)(const Titles::Text&)) {
    if (stack.empty()) return;
    const Titles::Text title = std::move(stack.back());
    stack.pop_back();
    (terminal.*set)(title);
}

/// False when the parameters are not about titles.
bool keepTitles(Terminal& terminal, const Words& words) {
    const bool isForBoth = words.size() == 2 || (words.size() == 3 && words[1] == 0 && words[2] == 0);
    if (!isForBoth || (words[0] != 22 && words[0] != 23) || words[1] > 2) return false;
    Titles& titles = terminal.titles;
    const bool window = words[1] != 1;
    const bool icon = words[1] != 2;
    if (words[0] == 22) {
        if (window) pushTitle(titles.windowStack, titles.window);
        if (icon) pushTitle(titles.iconStack, titles.icon);
    } else {
        if (window) popTitle(terminal, titles.windowStack, &Terminal::setTitle);
        if (icon) popTitle(terminal, titles.iconStack, &Terminal::setIconTitle);
    }
    return true;
}

void setTitleModes(Terminal& terminal, const CsiParameters& parameters, bool on) {
    Titles& titles = terminal.titles;
    for (const std::int64_t parameter : parameters) {
        if (parameter == 0) titles.setHex = on;
        if (parameter == 1) titles.queryHex = on;
        if (parameter == 2) titles.setUtf = on;
        if (parameter == 3) titles.queryUtf = on;
    }
}

} // namespace

void cmdWindowOptions(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    if (!terminal.delegate()) return;
    const Words words(parameters.begin(), parameters.end());
    // Titles may hold what somebody else wrote, so they are never told.
    if (words == Words{20}) return terminal.sendOsc("L");
    if (words == Words{21}) return terminal.sendOsc("l");
    if (const PlainCommand* command = plainCommand(words)) return perform(terminal, *command);
    if (const auto command = commandWithSizes(terminal, words)) {
        terminal.delegate()->windowCommand(terminal, *command);
    } else if (!keepTitles(terminal, words)) {
        terminal.logInfo("Unhandled Window command: " + parameterList(parameters));
    }
}

void cmdSetLinesPerScreen(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    if (parameters[0] > 0 && terminal.delegate())
        terminal.delegate()->windowCommand(
            terminal, window::ResizeTerminal{.cols = terminal.cols(), .rows = parameters[0]});
}

void cmdXtermTitleModeSet(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    setTitleModes(terminal, parameters, true);
}

void cmdXtermTitleModeReset(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    setTitleModes(terminal, parameters, false);
}

} // namespace cobaltine
