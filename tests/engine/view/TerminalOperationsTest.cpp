#include "engine/view/TerminalOperations.h"

#include "engine/selection/SelectionService.h"
#include "tests/engine/view/ShownView.h"

#include <functional>
#include <limits>

namespace cobaltine {
namespace {

using Operations = TerminalOperations;
using Key = Operations::CursorKey;

TEST(TerminalOperations, sendWhatTheProgramWants) {
    struct Case {
        const char* modes;
        std::function<void(Operations&)> send;
        const char* sent;
    };
    constexpr auto most = std::numeric_limits<std::int64_t>::max();
    const auto mouse = [](Operations::MouseEvent event) {
        return [event](Operations& terminal) { terminal.sendMouseEvent(event); };
    };
    const Case cases[] = {
        {"", [](Operations& terminal) { terminal.sendKey(Key::left); }, "^[D"},
        {"\033[?1h", [](Operations& terminal) { terminal.sendKey(Key::end); }, "^OF"},
        {"\033[?1000;1006h", mouse({.button = 2, .release = true, .point = {{4, 5}, {}}}), "^[<2;5;6m"},
        {"\033[?1000;1006h", mouse({.button = 5, .modifiers = {.shift = true}}), "^[<69;1;1M"},
        {"\033[?1000;1006h", mouse({.button = 3}), ""},
        {"\033[?1000;1006h", mouse({.point = {{most, 0}, {}}}), ""},
        {"\033[?1000;1006h", mouse({.point = {{0, -1}, {}}}), ""},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(&each - cases);
        ShownView shown;
        shown.view.feed(each.modes);
        each.send(shown.view.operations());
        EXPECT_EQ(shown.answerTo(""), each.sent);
    }
}

TEST(TerminalOperations, changeTheGridAndWhatItKeeps) {
    struct Listening : ShownView {
        std::vector<std::string> heard;
        void sizeChanged(TerminalView&, std::int64_t cols, std::int64_t rows) override {
            heard.push_back(std::to_string(cols) + "x" + std::to_string(rows));
        }
        void scrolled(TerminalView&, double position) override {
            heard.push_back("at " + std::to_string(static_cast<int>(position * 100)));
        }
    } shown;
    Operations& terminal = shown.view.operations();
    shown.view.feed("\033[4h"); // insert mode
    terminal.resize(90, 30);
    EXPECT_EQ(shown.view.terminalDimensions(), (FrameTerminalSize{90, 30}));
    EXPECT_EQ(shown.answerTo("\033[4$p"), "^[4;2$y") << "modes outlive the reset";
    terminal.resize(-1, std::numeric_limits<std::int64_t>::max());
    EXPECT_GE(shown.view.terminalDimensions().cols, 2);
    terminal.resize(80, 20);

    for (int line = 0; line < 100; ++line) shown.view.feed("\r\nline");
    EXPECT_TRUE(shown.view.canScroll());
    shown.view.scrollTo(0);
    shown.heard.clear();
    terminal.clearScrollback();
    EXPECT_EQ(shown.heard, std::vector<std::string>{"at 0"});
    EXPECT_FALSE(shown.view.canScroll());
}

TEST(TerminalOperations, findAndSelectWhatACommandPrinted) {
    ShownView shown;
    Operations& terminal = shown.view.operations();
    EXPECT_FALSE(terminal.selectSemanticCommandOutput({}));
    shown.view.feed("\033]133;A\a$ \033]133;B\aecho\r\n\033]133;C\aprinted\r\n\033]133;D\a\033]133;A\a$ ");
    EXPECT_TRUE(terminal.selectSemanticCommandOutput({}));
    EXPECT_EQ(shown.view.selectedText(), "printed");
    terminal.selectNone();
    EXPECT_FALSE(terminal.selectionActive());
}

TEST(TerminalOperations, takeOnlyWholePalettes) {
    ShownView shown;
    const std::vector<Color> colors(16, Color::fromRgb8(1, 2, 3));
    shown.view.operations().installColors(std::span(colors).first(8));
    EXPECT_NE(shown.answerTo("\033]4;1;?\a"), "^]4;1;rgb:0101/0202/0303^\\");
    shown.view.operations().installColors(colors);
    EXPECT_EQ(shown.answerTo("\033]4;1;?\a"), "^]4;1;rgb:0101/0202/0303^\\");
}

} // namespace
} // namespace cobaltine
