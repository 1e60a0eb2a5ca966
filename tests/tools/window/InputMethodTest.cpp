/*
 * Checks that a window shows text while an input method composes it and sends it to the program
 * once it is settled. ComposingDesktop brings up a display, a message bus, the input method daemon
 * and a composer, each waiting for what it needs from the one before. The test then types with
 * TestHands and reads pixels and input events. It is skipped where the daemons aren't installed.
 */
#include "platform/testing/TestHands.h"
#include "tests/tools/window/ShownWindow.h"

#include <gtest/gtest.h>
#include <unistd.h>

using platform::HelperProgram;
using platform::TestDisplay;
using platform::TestHands;

namespace {

constexpr char busProgram[] = "/usr/bin/dbus-daemon";
constexpr char inputMethodProgram[] = "/usr/bin/ibus-daemon";

/// A desktop with an input method, on a message bus of its own.
struct ComposingDesktop {
    ComposingDesktop() {
        const std::string bus = "unix:path=" + (display.home() / "run" / "bus").string();
        environment = display.environment();
        // Has to be added before the first start(), which gives each program the environment as it
        // is then.
        environment.push_back("DBUS_SESSION_BUS_ADDRESS=" + bus);
        start(busProgram, {"--session", "--nofork", "--nopidfile", "--address=" + bus});
        // The socket's file shows that the bus can be reached. The loop also ends if the daemon
        // quits, so a failed start doesn't hang the test.
        while (programs.back()->isRunning() && access((display.home() / "run" / "bus").c_str(), F_OK) != 0)
            usleep(10'000);
        start(inputMethodProgram, {"--panel", "disable", "--config", "disable"});
        const std::string ready = display.home() / "ready";
        // The composer is given the path of a file, and its appearance is the sign to go on.
        start(COMPOSER_PROGRAM, {ready});
        while (programs.back()->isRunning() && access(ready.c_str(), F_OK) != 0) usleep(10'000);
        // Added last, so the window gets it but the helper programs don't.
        environment.push_back("QT_IM_MODULE=ibus");
    }
    void start(const std::string& program, std::vector<std::string> arguments) {
        programs.push_back(std::make_unique<HelperProgram>(
            HelperProgram::Command{program, std::move(arguments), environment}));
    }
    // Ends the programs in reverse order, the bus last, since the others talk over it. A vector
    // alone promises no such order.
    ~ComposingDesktop() {
        while (!programs.empty()) programs.pop_back();
    }

    const TestDisplay display;
    std::vector<std::string> environment;
    std::vector<std::unique_ptr<HelperProgram>> programs;
};

} // namespace

TEST(InputMethod, composesAndSettlesTextInAWindow) {
    for (const char* program : {busProgram, inputMethodProgram})
        if (access(program, X_OK) != 0) GTEST_SKIP() << program << " is missing";
    const ComposingDesktop desktop;
    TestHands hands(desktop.display);
    // Without echo the terminal doesn't draw what is typed, so new pixels can come from the
    // composed text. Ignoring INT keeps the script alive through the control-C below.
    ShownWindow window(desktop.environment, {}, say + "trap '' INT; stty -echo; say ready; cat >/dev/null");
    ASSERT_EQ(window.said(), "ready");

    constexpr std::uint8_t x = 53, c = 54, space = 65, control = 37;
    // Counts the pixels that aren't black in the top left corner, where the text appears.
    const auto pixels = [&] {
        int lit = 0;
        for (std::int16_t column = 0; column < 40; ++column)
            for (std::int16_t row = 0; row < 16; ++row)
                if (hands.pixel(column, row) != 0) ++lit;
        return lit;
    };
    hands.type(x, control); // refused, and by then the window has the keyboard
    EXPECT_EQ(window.typed(), "\x18");
    const int before = pixels();
    hands.type(x);
    hands.type(x);
    // Composing takes several processes, so this looks again every 10 ms, up to 1000 times, which
    // is at least 10 seconds.
    for (int patience = 1000; patience > 0 && pixels() == before; --patience) usleep(10'000);
    EXPECT_NE(pixels(), before) << "the text isn't shown";
    hands.type(c, control); // interrupts, whatever is being composed
    EXPECT_EQ(window.typed(), "\x03");
    hands.type(space);
    // Nothing was sent for the two x keys until the space settled them, one character for each.
    EXPECT_EQ(window.typed(), "日日");
}
