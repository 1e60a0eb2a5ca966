#include "platform/Log.h"
#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

// Whoever looks for a fault switches the messages on.
TEST(Dispatch, tellsOfWhatItDoesNotKnow) {
    const struct {
        std::string_view input;
        std::string message; ///< none when nobody misses anything
    } cases[] = {
        {"\033[5;6w", "Info: Cobaltine: Unknown CSI Code (collect=[] code=w pars=[5, 6])"},
        {"\033[k\033[1|", ""},
        {"\033(x", "Info: Cobaltine: Unknown ESC Code: ESC + x txt=[40]"},
        {"\033[3h", "Info: Unhandled verbatim setMode with 3 and []"},
        {"\033[3l", ""},
        {"\033[>4h", "Info: Unhandled setMode (SM) with 4 and [62]"},
        {"\033[?8h", "Info: Unhandled DEC Private Mode Set (DECSET) with 8"},
        {"\033[?8l", "Info: Unhandled DEC Private Mode Reset (DECRST) with 8"},
        {"\033[>p", "Info: Unhandled CSI 62 with pars=[0]"},
        {"\033[6m", "Info: Unknown SGR attribute: 6 [6]"},
        {"\033[1c", "Info: SendDeviceAttributes got [1] and "},
        {"\033[22t", "Info: Unhandled Window command: [22]"},
        {"\033[#t", "Info: Unhandled csiT [35]"},
        {"\033[:", "Info: Cobaltine: Parsing error, state: Cobaltine.ParsingState"},
        {"\033]99;x\a", "Info: Cobaltine: Unknown OSC code: 99"},
        {"\033_Hx\033\\", "Info: Cobaltine: Unknown APC code: H"},
    };
    std::string printed;
    platform::setPrintedLines([&](std::string_view line) { printed += line; });
    for (const auto& [input, message] : cases) {
        Screen screen;
        screen.feed(input);
        EXPECT_EQ(printed, "") << "a new terminal keeps quiet";
        screen->silentLog = false;
        EXPECT_EQ(screen.feed(input).text(), "");
        EXPECT_EQ(printed, message);
        printed.clear();
    }
    platform::setPrintedLines({});
}
