/*
 * Checks how mouse events become bytes for the program. encodeButton packs button, release and
 * modifiers into one number, mousePacketBytes writes that number and a point in the terminal's
 * current encoding, and sendHostMouse first decides whether the mode wants the event at all. The
 * fixture's terminal keeps its mouse mode and protocol between steps, so each step sets what it
 * depends on or relies on the one before.
 */
#include "engine/reports/MouseReports.h"
#include "tests/engine/reports/ServiceHost.h"

namespace cobaltine {
namespace {

using namespace std::literals;

using Action = TerminalMouseAction;
using Button = TerminalMouseButton;
using Protocol = MouseProtocolEncoding;

struct MouseReports : testing::Test {
    ServiceHost host;
    // Has to follow host, which creates the terminal that this refers to.
    Terminal& terminal = *host.terminal;
};

TEST_F(MouseReports, areWrittenInEveryEncoding) {
    struct Case {
        Protocol protocol;
        int flags;
        Position cell;
        std::string_view report;
    };
    // X10 adds 33 to a coordinate and stops at 255, so row 222 and column 300 both give \xFF.
    // UTF-8 does the same up to 2047: column 2014 hits that exactly and becomes a zero byte, while
    // row 3000 is capped to \xDF\xBF. A release has 3 in its low bits and its button in the second
    // byte, so 0x207 in SGR is button 2 plus 4, ending in m. The sv suffix keeps the zero byte in
    // the literal.
    const Case cases[] = {
        {Protocol::x10, 0, {0, 0}, "\033[M !!"sv},
        {Protocol::x10, 0x103, {300, 222}, "\033[M#\xFF\xFF"sv},
        {Protocol::utf8, 0, {94, 95}, "\033[M \x7F\xC2\x80"sv},
        {Protocol::utf8, 0x203, {2014, 3000}, "\033[M#\0\xDF\xBF"sv},
        {Protocol::sgr, 0, {4, 9}, "\033[<0;5;10M"sv},
        {Protocol::sgr, 3, {4, 9}, "\033[<0;5;10m"sv},
        {Protocol::sgr, 0x207, {4, 9}, "\033[<6;5;10m"sv},
        {Protocol::sgr, 35, {4, 9}, "\033[<35;5;10M"sv},
        {Protocol::urxvt, 0x103, {4, 9}, "\033[35;5;10M"sv},
        {Protocol::sgrPixel, 65, {4, 9}, "\033[<65;101;202M"sv},
    };
    for (const Case& each : cases) {
        terminal.mouse.protocol = each.protocol;
        const MousePoint point{.cell = each.cell, .pixel = {100, 201}};
        EXPECT_EQ(mousePacketBytes(terminal, each.flags, point), each.report)
            << testing::PrintToString(each.report);
    }
    terminal.modes.send8bit = true;
    // The protocol is still sgrPixel from the last case, and pixel 0,0 is written as 1;1.
    EXPECT_EQ(mousePacketBytes(terminal, 0, {}), "\x9B<0;1;1M");
}

TEST_F(MouseReports, nameButtonsAndTheModifiersThatTheModeLetsThrough) {
    const MouseModifiers all{.shift = true, .meta = true, .control = true};
    terminal.mouse.mode = MouseMode::x10;
    EXPECT_EQ(encodeButton(terminal, 2, false, all), 2);
    terminal.mouse.mode = MouseMode::vt200;
    EXPECT_EQ(encodeButton(terminal, 0, false, {.control = true}), 16);
    // Shift, meta and control add 4, 8 and 16, together 28. In x10 mode above they are dropped.
    EXPECT_EQ(encodeButton(terminal, 2, true, all), 0x203 + 28);
    EXPECT_EQ(encodeButton(terminal, 3, true, {}), 3);
    EXPECT_EQ(encodeButton(terminal, 3, false, {}), 0);
    // Buttons from 4 on count from 64, so 6 gives 64 + 2.
    EXPECT_EQ(encodeButton(terminal, 6, false, {}), 66);
}

TEST_F(MouseReports, reachProgramsThatAskedForThem) {
    terminal.mouse.protocol = Protocol::sgr;
    struct Case {
        MouseMode mode;
        HostMouseEvent event;
        std::string_view log; ///< empty for an event that is refused
    };
    const MousePoint corner{.cell = {79, 23}, .pixel = {}};
    // Modifier 1 adds 4 to the button, 8 is accepted but leaves no trace in the report, and 16
    // makes the event refused. Moving without a button gives 32 + 3 = 35. The corner is the last
    // cell of 80 by 24, so column 80 is already outside.
    const Case cases[] = {
        {MouseMode::off, {Action::press, Button::left, 0, {}}, ""},
        {MouseMode::x10, {Action::press, Button::right, 7, corner}, "\033[<2;80;24M"},
        {MouseMode::x10, {Action::release, Button::left, 0, {}}, ""},
        {MouseMode::vt200, {Action::release, Button::middle, 1, {}}, "\033[<5;1;1m"},
        {MouseMode::vt200, {Action::move, Button::left, 0, {}}, ""},
        {MouseMode::buttonEventTracking, {Action::move, Button::left, 8, {}}, "\033[<32;1;1M"},
        {MouseMode::buttonEventTracking, {Action::move, Button::none, 0, {}}, ""},
        {MouseMode::anyEvent, {Action::move, Button::none, 0, {}}, "\033[<35;1;1M"},
        {MouseMode::x10, {Action::wheel, Button::wheelRight, 0, {}}, "\033[<67;1;1M"},
        {MouseMode::anyEvent, {Action::wheel, Button::left, 0, {}}, ""},
        {MouseMode::anyEvent, {Action::press, Button::none, 0, {}}, ""},
        {MouseMode::anyEvent, {Action::press, Button::left, 16, {}}, ""},
        {MouseMode::anyEvent, {Action::press, Button::left, 0, {.cell = {80, 0}, .pixel = {}}}, ""},
        {MouseMode::anyEvent, {Action::press, Button::left, 0, {.cell = {0, -1}, .pixel = {}}}, ""},
    };
    for (const Case& each : cases) {
        terminal.mouse.mode = each.mode;
        host.log.clear();
        EXPECT_EQ(sendHostMouse(terminal, each.event), !each.log.empty()) << &each - cases;
        EXPECT_EQ(host.log, each.log) << &each - cases;
    }
}

TEST_F(MouseReports, followTheModes) {
    // The host is told of changes, not of repetitions. The first row leaves the setting on, so
    // that the second can turn it off once.
    const ServiceCase cases[] = {
        {"\033[>1s\033[>1s\033[>2s", "{mouse mode}"},
        {"\033[>s\033[>0s", "{mouse mode}"},
    };
    expectAnswers(host, cases);
    host.after("\033[>1s\033[?1002h\033[?1006h\033[?1049h");
    EXPECT_EQ(hostPointerModes(terminal), 3U | 2U << 3 | 64U | 128U | 256U);
}

} // namespace
} // namespace cobaltine
