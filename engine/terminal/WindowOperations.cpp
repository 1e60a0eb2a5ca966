#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Dispatch.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <vector>

namespace cobaltine {

namespace {

using window::Action;
using Words = std::vector<std::int64_t>;

struct PlainCommand {
    std::int64_t operation;
    std::int64_t variant; ///< the second parameter; -1 for none
    Action action;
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
};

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

std::string gridReport(const Terminal& terminal, int kind, Terminal::CellSize cell) {
    return sizeReport(kind, terminal.rows() * cell.height, terminal.cols() * cell.width);
}

/// Asks the host; without its answer the terminal gives its own.
void report(Terminal& terminal, Action question, std::string (*ownAnswer)(Terminal& terminal)) {
    if (const auto answer = terminal.delegate()->windowCommand(terminal, question)) {
        terminal.delegate()->send(terminal, *answer);
    } else {
        terminal.sendCsi(ownAnswer(terminal));
    }
}

/// False when the parameters ask for no report.
bool answerQuestion(Terminal& terminal, const Words& words) {
    const auto textArea = [](Terminal& t) { return gridReport(t, 4, cellSize(t)); };
    if (words == Words{14}) {
        report(terminal, Action::reportTextAreaPixelDimension, textArea);
    } else if (words == Words{14, 2}) {
        report(terminal, Action::reportTerminalWindowPixelDimension, textArea);
    } else if (words == Words{15}) {
        report(terminal, Action::reportSizeOfScreenInPixels,
               [](Terminal& t) { return gridReport(t, 5, hostCellSize(t)); });
    } else if (words == Words{16}) {
        report(terminal, Action::reportCellSizeInPixels, [](Terminal& t) {
            const Terminal::CellSize cell = cellSize(t);
            return sizeReport(6, cell.height, cell.width);
        });
    } else if (words == Words{18}) {
        report(terminal, Action::reportTextAreaCharacters,
               [](Terminal& t) { return sizeReport(8, t.rows(), t.cols()); });
    } else if (words == Words{19}) {
        report(terminal, Action::reportScreenSizeCharacters,
               [](Terminal& t) { return sizeReport(9, t.rows(), t.cols()); });
    } else if (words == Words{20}) {
        terminal.sendOsc("L"); // titles may hold what somebody else wrote, so they are never told
    } else if (words == Words{21}) {
        terminal.sendOsc("l");
    } else {
        return false;
    }
    return true;
}

void pushTitle(std::vector<Titles::Text>& stack, const Titles::Text& title) {
    constexpr std::size_t deepest = 64;
    if (stack.size() >= deepest) stack.erase(stack.begin());
    stack.push_back(title);
}

void popTitle(Terminal& terminal, std::vector<Titles::Text>& stack, void (Terminal::*set)(std::string_view)) {
    if (stack.empty()) return;
    const Titles::Text title = std::move(stack.back());
    stack.pop_back();
    (terminal.*set)(*title);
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

std::optional<WindowManipulationCommand> command(const Terminal& terminal, const Words& words) {
    for (const PlainCommand& plain : plainCommands)
        if (words == (plain.variant < 0 ? Words{plain.operation} : Words{plain.operation, plain.variant}))
            return plain.action;
    if (words.size() == 3 && words[0] == 3) return window::MoveTo{.x = words[1], .y = words[2]};
    if (words.size() == 3 && words[0] == 4)
        return window::ResizeWindowTo{.width = words[2], .height = words[1]};
    if (words.size() == 3 && words[0] == 8) return window::ResizeTerminal{.cols = words[2], .rows = words[1]};
    if (words.size() == 1 && words[0] >= 24)
        return window::ResizeTerminal{.cols = terminal.cols(), .rows = words[0]};
    return std::nullopt;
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
    if (answerQuestion(terminal, words) || keepTitles(terminal, words)) return;
    if (const auto wanted = command(terminal, words)) {
        terminal.delegate()->windowCommand(terminal, *wanted);
    } else {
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
