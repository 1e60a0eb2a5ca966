/*
 * Checks how a program changes and asks for colours. Each case pairs the bytes it sends with the
 * expected log, where calls to the host stand in braces and answers to the program as raw bytes.
 * The cases of a list share one host, so a colour set by one holds in those after it.
 */
#include "engine/reports/OscServices.h"
#include "tests/engine/reports/ServiceHost.h"

namespace cobaltine {
namespace {

struct ColorRequests : testing::Test {
    ServiceHost host;

    void SetUp() override {
        host.terminal->setAnsi256PaletteStrategy(Ansi256PaletteStrategy::xterm);
        host.log.clear();
    }
};

TEST_F(ColorRequests, changeThePalette) {
    // A bad index, such as 256 or x, ends the request, so colour 2 stays as it was. An unreadable
    // colour such as red costs just its own pair. After ESC, space, G the answers use the one-byte
    // controls \x9D and \x9C; the literal is split because the 4 would count as a hex digit.
    const ServiceCase cases[] = {
        {"\033]4;1;#ff0000;2;?\a", "{color 1}\033]4;2;rgb:2525/bcbc/2424\033\\"},
        {"\033]4;1;?;1;?\033\\", "\033]4;1;rgb:ffff/0000/0000\033\\\033]4;1;rgb:ffff/0000/0000\033\\"},
        {"\033]4;256;#000;2;#000\a\033]4;x;#000;2;#000\a\033]4;-1;#000\a\033]4;3\a", ""},
        {"\033]4;1;red;2;#00ff00\a", "{color 2}"},
        {"\033]4;1;rgb:ff/f/f;1;?\a", "{color 1}\033]4;1;rgb:ffff/0f0f/0f0f\033\\"},
        {"\033]104;1;;300;x\a\033]4;1;?\a", "{color 1}\033]4;1;rgb:c2c2/3636/2121\033\\"},
        {"\033]104;1;\xD0\xB6\a", ""},
        {"\033]104\a\033]4;2;?\a", "{color all}\033]4;2;rgb:2525/bcbc/2424\033\\"},
        {"\033 G\033]4;0;?\a", "\x9D"
                               "4;0;rgb:0000/0000/0000\x9C"},
    };
    expectAnswers(host, cases);
}

TEST_F(ColorRequests, changeTheOtherColors) {
    host.terminal->colors.foreground = Color::fromRgb8(1, 2, 3);
    host.terminal->colors.background = Color::fromRgb8(4, 5, 6);
    // Further values go to the next numbers: 11;?;?;? asks for 11, 12 and 13, and 13 gets no
    // answer. A cursor without its own colour reports the foreground. Two changes and one reset
    // lead back to the colour before the first.
    const ServiceCase cases[] = {
        {"\033]10;?\a", "\033]10;rgb:0101/0202/0303\033\\"},
        {"\033]10;;?\a", "\033]10;rgb:0101/0202/0303\033\\"},
        {"\033]11;?;?;?\a", "\033]11;rgb:0404/0505/0606\033\\\033]12;rgb:0101/0202/0303\033\\"},
        {"\033]10;red;#111111;#222222\a\033]11;?;?\a",
         "{cursor rgb:2222/2222/2222}\033]11;rgb:1111/1111/1111\033\\\033]12;rgb:2222/2222/2222\033\\"},
        {"\033]112\a\033]111\a\033]11;?;?\a",
         "{cursor none}\033]11;rgb:0404/0505/0606\033\\\033]12;rgb:0101/0202/0303\033\\"},
        {"\033]10;#123456\a\033]10;#654321\a\033]110\a\033]10;?\a", "\033]10;rgb:0101/0202/0303\033\\"},
    };
    expectAnswers(host, cases);
}

TEST_F(ColorRequests, leaveAColorThatTheHostChose) {
    host.after("\033]10;#123456\a");
    host.terminal->setForegroundColor(Color::fromRgb8(9, 9, 9));
    EXPECT_EQ(host.after("\033]110\a\033]110\a\033]10;?\a"), "\033]10;rgb:0909/0909/0909\033\\");
}

TEST_F(ColorRequests, tellTheScheme) {
    EXPECT_EQ(host.after("\033[?996n"), "\033[?997;1n");
    host.log.clear();
    updateColorScheme(*host.terminal, TerminalColorScheme::light, true);
    EXPECT_EQ(host.log, "") << "the program didn't ask to hear of changes";
    host.after("\033[?2031h");
    host.log.clear();
    // The scheme is light already, and the call is reported all the same.
    updateColorScheme(*host.terminal, TerminalColorScheme::light, true);
    EXPECT_EQ(host.log, "\033[?997;2n");
}

} // namespace
} // namespace cobaltine
