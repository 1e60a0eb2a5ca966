#include "engine/terminal/Terminal.h"

#include <gtest/gtest.h>
#include <mutex>
#include <thread>

using namespace cobaltine;

namespace {

/// Keeps what a terminal says.
struct Host : TerminalDelegate {
    std::string sent;
    std::vector<std::string> heard;

    void send(Terminal&, Bytes data) override { sent.append(data.begin(), data.end()); }
    void colorChanged(Terminal&, std::optional<int> index) override {
        heard.push_back("color " + (index ? std::to_string(*index) : "all"));
    }
    void setForegroundColor(Terminal& source, const Color& color) override {
        heard.push_back("foreground");
        source.setForegroundColor(color); // as a host does that keeps its own copy in step
    }
    void synchronizedOutputChanged(Terminal&, bool active) override {
        heard.push_back(active ? "hold" : "show");
    }
};

struct TerminalTest : testing::Test {
    Host host;
    std::shared_ptr<Terminal> terminal = std::make_shared<Terminal>(&host);
    std::unique_lock<TerminalLock> lock{terminal->terminalLock};

    void SetUp() override { host.heard.clear(); }
};

using Heard = std::vector<std::string>;

} // namespace

TEST_F(TerminalTest, tellsAColorOnceAndMixesThePaletteAnew) {
    const Color white = Color::fromRgb8(255, 255, 255);
    terminal->setForegroundColor(white);
    EXPECT_EQ(host.heard, (Heard{"foreground", "color all"}));
    EXPECT_EQ(terminal->colors.palette[231], white);

    host.heard.clear();
    terminal->setAnsi256PaletteStrategy(Ansi256PaletteStrategy::xterm);
    terminal->setAnsi256PaletteStrategy(Ansi256PaletteStrategy::xterm);
    terminal->setForegroundColor(Color::defaultForeground);
    EXPECT_EQ(host.heard, (Heard{"color all", "foreground"}));
}

// Programs set the palette first, then text and ground.
TEST_F(TerminalTest, keepsThePaletteThatAProgramChose) {
    const Color chosen = Color::fromRgb8(1, 2, 3);
    const auto& palette = terminal->colors.palette;
    const auto choose = [&] { terminal->feed("\033]4;1;#010203;2;#010203\a\033]104;2\a"); };
    for (const char* change : {"\033]10;#123456\a", "\033]11;#fedcba\a", "\033]110\a", "\033]111\a"}) {
        choose();
        const Color mixed = palette[145];
        terminal->feed(change);
        EXPECT_EQ(palette[1], chosen) << change;
        EXPECT_EQ(palette[2], terminal->colors.defaults[2]) << change;
        EXPECT_NE(palette[145], mixed) << change;
    }

    const std::function<void()> ends[] = {
        [&] { terminal->feed("\033]104\a\033]10;#123456\a"); },
        [&] { terminal->feed("\033[!p"); },
        [&] { terminal->programEnded(); },
        [&] { terminal->setForegroundColor(chosen); },
        [&] { terminal->setBackgroundColor(chosen); },
        [&] { terminal->installPalette(Color::terminalAppColors); },
        [&] { terminal->setAnsi256PaletteStrategy(Ansi256PaletteStrategy::xterm); },
    };
    for (const auto& end : ends) {
        choose();
        end();
        EXPECT_EQ(palette, terminal->colors.defaults) << &end - ends;
    }
}

TEST_F(TerminalTest, reportsItsSizeInTheByteStreamWhenAsked) {
    terminal->modes.inBandSizeReports = true;
    terminal->resize({.cols = 1, .rows = 0});
    EXPECT_EQ(host.sent, "") << "nobody knows the size of a cell yet";
    EXPECT_EQ(terminal->cols(), 2);
    EXPECT_EQ(terminal->rows(), 1);
    terminal->updatePixelGeometry({.width = 10, .height = 20});
    terminal->updatePixelGeometry({.width = 10, .height = 20});
    EXPECT_EQ(host.sent, "\x1B[48;1;2;20;20t");
    host.sent.clear();
    terminal->modes.send8bit = true;
    terminal->resize({.cols = 100, .rows = 30});
    EXPECT_EQ(host.sent, "\x9B"
                         "48;30;100;600;1000t");
}

TEST_F(TerminalTest, tellsTheTextOfACell) {
    terminal->feed("a 漢");
    using Text = std::pair<std::string, std::string>;
    const auto textAt = [&](std::int64_t col) {
        return Text(terminal->getText({col, 0}).value(), terminal->getCharacter({col, 0}).value());
    };
    EXPECT_EQ(textAt(0), Text("a", "a"));
    EXPECT_EQ(textAt(1), Text(" ", " "));
    EXPECT_EQ(textAt(2), Text("漢", "漢"));
    EXPECT_EQ(textAt(3), Text("", " ")) << "the second half of a wide character";
    EXPECT_EQ(textAt(4), Text("", " ")) << "an empty cell";
}

TEST_F(TerminalTest, endsAnUpdateThatItsProgramForgot) {
    terminal->synchronizedOutput.timeoutSeconds = 0.01;
    terminal->beginSynchronizedOutput();
    terminal->beginSynchronizedOutput();
    EXPECT_EQ(host.heard, (Heard{"hold"}));
    lock.unlock();
    for (int i = 0;
         i < 500 && terminal->terminalLock.withLock([&] { return terminal->synchronizedOutput.active; }); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    lock.lock();
    EXPECT_EQ(host.heard, (Heard{"hold", "show"}));
    EXPECT_EQ(terminal->synchronizedOutput.counters, (SynchronizedOutput::WatchdogCounters{1, 1, 0, 1}));
}
