#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

namespace {

using window::Action;

/// Keeps what is asked of the window, and answers when it has an answer.
struct Window : Screen {
    Window() : Screen({.cols = 80, .rows = 24}) {}

    std::vector<WindowManipulationCommand> commands;
    std::optional<std::vector<std::uint8_t>> answer;

    std::optional<std::vector<std::uint8_t>>
    windowCommand(Terminal&, const WindowManipulationCommand& command) override {
        commands.push_back(command);
        return answer;
    }
};

} // namespace

TEST(WindowOperations, goToTheHost) {
    const struct {
        std::string_view input;
        std::optional<WindowManipulationCommand> command;
    } cases[] = {
        {"\033[1t", Action::deiconifyWindow},
        {"\033[3;10;20t", window::MoveTo{.x = 10, .y = 20}},
        {"\033[4;100;200t", window::ResizeWindowTo{.width = 200, .height = 100}},
        {"\033[8;30;100t", window::ResizeTerminal{.cols = 100, .rows = 30}},
        {"\033[8;0;0t", window::ResizeTerminal{.cols = 0, .rows = 0}},
        {"\033[9;1t", Action::maximizeWindow},
        {"\033[10;2t", Action::toggleFullScreen},
        {"\033[30t", window::ResizeTerminal{.cols = 80, .rows = 30}},
        {"\033[5*|", window::ResizeTerminal{.cols = 80, .rows = 5}},
        {"\033[*|", {}},
        {"\033[30;1t", {}},
        {"\033[8;30t", {}},
        {"\033[9;4t", {}},
        {"\033[11t", {}},
    };
    for (const auto& [input, command] : cases) {
        Window window;
        window.answer = {'x'};
        window.feed(input);
        EXPECT_EQ(window.commands.empty() ? std::nullopt : std::optional(window.commands[0]), command)
            << testing::PrintToString(input);
        EXPECT_EQ(window.replies(), "") << "orders have no answer";
    }
}

TEST(WindowOperations, answerQuestions) {
    Window window;
    window.feed("\033[14t\033[14;2t\033[15t\033[16t\033[18t\033[19t");
    EXPECT_EQ(window.replies(), "\033[4;384;800t\033[4;384;800t\033[5;384;800t"
                                "\033[6;16;10t\033[8;24;80t\033[9;24;80t");
    EXPECT_EQ(window.commands.size(), 6);

    Window measured;
    measured->updatePixelGeometry({.width = 8, .height = 17});
    measured.feed("\033[14t\033[15t\033[16t");
    EXPECT_EQ(measured.replies(), "\033[4;408;640t\033[5;384;800t\033[6;17;8t");

    Window answering;
    answering.answer = {'x'};
    EXPECT_EQ(answering.feed("\033[18t").replies(), "x");
}
