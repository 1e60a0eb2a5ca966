/*
 * Drives a real `vt window` on a display of its own: TestHands presses keys and handles windows,
 * and ShownWindow reads the events that the program prints. Scripts say "ready" through the title
 * before a test types, because keys sent earlier could be lost or come before the terminal's modes
 * are set. The tests cover layouts and dead keys, key reports, focus, resizing, the end of the
 * program and the background. Reading an event skips others before it, so the order of the
 * expectations matters.
 */
#include "platform/testing/TestHands.h"
#include "tests/tools/window/ShownWindow.h"

#include <QDeadlineTimer>
#include <gtest/gtest.h>

using platform::TestDisplay;
using platform::TestHands;

namespace {

// Keys by their places on a US keyboard.
constexpr std::uint8_t q = 24, e = 26, c = 54, b = 56, x = 53, apostrophe = 48, enter = 36;
// X adds 8 to the codes of Linux: left control is 29 there and 37 here.
constexpr std::uint8_t control = 37, altGr = 108;

} // namespace

TEST(Window, typesUnderEveryLayout) {
    const TestDisplay display;
    TestHands hands(display);
    ShownWindow window(display.environment(), {}, say + "trap '' INT; say ready; cat >/dev/null");
    ASSERT_EQ(window.said(), "ready");
    hands.type(q);
    EXPECT_EQ(window.typed(), "q");

    hands.setLayout({"ru"});
    hands.type(q);
    // The event has one character for each byte, which typed() turns back into bytes, so the
    // letter can be compared as UTF-8.
    EXPECT_EQ(window.typed(), "й");
    hands.type(c, control);
    // The key gives a Cyrillic letter in this layout, but with control it still has to interrupt.
    // The script ignores INT and so lives on.
    EXPECT_EQ(window.typed(), "\x03");

    hands.setLayout({"us", "-variant", "intl"});
    hands.type(b);
    hands.type(apostrophe);
    hands.type(e);
    hands.type(c);
    // The apostrophe is a dead key here and sends nothing by itself, so four keys make three
    // inputs.
    EXPECT_EQ(window.typed() + window.typed() + window.typed(), "béc");

    hands.setLayout({"de"});
    hands.type(q, altGr);
    EXPECT_EQ(window.typed(), "@");
}

TEST(Window, keepsDeadKeysInOrderAlsoWhenItsInputMethodIsMissing) {
    const TestDisplay display;
    TestHands hands(display);
    hands.setLayout({"us", "-variant", "intl"});
    std::vector<std::string> environment = display.environment();
    // Names an input method that doesn't exist, so the dead key has to be composed without one.
    environment.emplace_back("QT_IM_MODULE=missing");
    ShownWindow window(environment, {}, say + "say ready; cat >/dev/null");
    ASSERT_EQ(window.said(), "ready");
    // Typed several times, as keys that overtake one another may do so just now and then.
    for (int word = 0; word < 5; ++word) {
        for (const std::uint8_t key : {b, apostrophe, e, c}) hands.type(key);
        EXPECT_EQ(window.typed() + window.typed() + window.typed(), "béc");
    }
}

TEST(Window, aHeldKeyRepeatsAndIsReleasedOnce) {
    const TestDisplay display;
    TestHands hands(display);
    ShownWindow window(display.environment(), {},
                       say + "stty raw -echo; printf '\\033[>11u'; say ready; cat >/dev/null");
    ASSERT_EQ(window.said(), "ready");
    hands.press(x);
    // The script asked for reports of presses, repeats and releases, for text keys too. 120 is the
    // code of x; the number after the colon is 2 for a repeat and 3 for a release.
    EXPECT_EQ(window.typed(), "\033[120u");
    for (int repeat = 0; repeat < 3; ++repeat) EXPECT_EQ(window.typed(), "\033[120;1:2u");
    hands.release(x);
    // Repeats sent before the release may still be waiting, so they are passed over. If nothing
    // comes, the text is empty and the loop ends.
    std::string last = window.typed();
    while (last == "\033[120;1:2u") last = window.typed();
    EXPECT_EQ(last, "\033[120;1:3u");
    hands.type(e);
    // The next input is the press of e, 101, so there was no second release of x.
    EXPECT_EQ(window.typed(), "\033[101u");
}

TEST(Window, programsHearOfTheFocusAndOfADraggedEdge) {
    const TestDisplay display;
    TestHands hands(display);
    ShownWindow window(display.environment(), {"--size", "80x24"},
                       say + "stty raw -echo; say ready; head -c 1 >/dev/null; printf '\\033[?1004h';"
                             "for i in 1 2 3; do say \"$(head -c 3 | tail -c 1)\"; done;"
                             "head -c 1 >/dev/null; say \"$(stty size)\"");
    ASSERT_EQ(window.said(), "ready");
    hands.type(x); // arrives when the window has the focus
    // No focus has changed yet: turning the reports on is itself answered with the current state.
    EXPECT_EQ(window.said(), "I") << "the present state";
    const xcb_window_t shown = hands.window();
    hands.takeFocusAway();
    EXPECT_EQ(window.said(), "O");
    hands.giveFocus(shown);
    EXPECT_EQ(window.said(), "I");

    const TestHands::Size size = hands.sizeOf(shown);
    const int cellWidth = size.width / 80;
    const int cellHeight = size.height / 24;
    // The window fits its cells without a rest. The division above therefore gives the true cell
    // size, and the steps below add whole cells.
    EXPECT_EQ(cellWidth * 80, size.width);
    EXPECT_EQ(cellHeight * 24, size.height);
    for (int more = 1; more <= 20; ++more) {
        hands.resize(shown, {size.width + more * cellWidth, size.height + more * cellHeight});
        EXPECT_EQ(window.next("size")["cols"].toInt(), 80 + more);
    }
    hands.type(x);
    // After 20 steps of one cell each way the terminal has 24 + 20 rows and 80 + 20 columns, rows
    // first.
    EXPECT_EQ(window.said(), "44 100");
}

TEST(Window, followsTheLastOfManyQuickResizes) {
    const TestDisplay display;
    TestHands hands(display);
    ShownWindow window(display.environment(), {"--size", "80x24"}, say + "say ready; cat >/dev/null");
    ASSERT_EQ(window.said(), "ready");
    const xcb_window_t shown = hands.window();
    const TestHands::Size size = hands.sizeOf(shown);
    // The last width, 100 to 109, differs from the four before it and from earlier rounds, so its
    // event can't be taken for another.
    for (int last = 100; last < 110; ++last) {
        for (const int cols : {90, 70, 120, 60, last})
            hands.resize(shown, {size.width / 80 * cols, size.height});
        // Sizes in between may be told or left out; what counts is that the last one comes. An
        // empty object means none came in time, and its 0 columns fail the check below.
        QJsonObject told = window.next("size");
        while (!told.isEmpty() && told["cols"].toInt() != last) told = window.next("size");
        ASSERT_EQ(told["cols"].toInt(), last);
    }
}

TEST(Window, endsWithItsProgramAfterAllItsOutput) {
    const TestDisplay display;
    ShownWindow flood(display.environment(), {},
                      say + "yes 'a line of text' | head -c 20000000; say all; exit 7");
    // The title is printed after 20 million bytes, so it is seen only if the window has read
    // through them.
    EXPECT_EQ(flood.said(), "all");
    EXPECT_EQ(flood.next("end")["exit"].toInt(), 7);
    EXPECT_EQ(flood.exitStatus(), 7);

    // The shell kills itself and so has no exit code: the event holds null, and the window's own
    // process ends with 1.
    ShownWindow killed(display.environment(), {}, "kill -9 $$");
    EXPECT_TRUE(killed.next("end")["exit"].isNull());
    EXPECT_EQ(killed.exitStatus(), 1);
}

TEST(Window, closingItHangsItsProgramUp) {
    const TestDisplay display;
    TestHands hands(display);
    // TERM is ignored and HUP exits with 9, so a 9 proves which signal came. The shell runs its
    // trap after the current sleep, which is why that is short.
    ShownWindow window(display.environment(), {},
                       say + "trap '' TERM; trap 'exit 9' HUP; say ready; while :; do sleep 0.05; done");
    ASSERT_EQ(window.said(), "ready");
    hands.close(hands.window());
    EXPECT_EQ(window.next("end")["exit"].toInt(), 9);
    EXPECT_EQ(window.exitStatus(), 9);
}

TEST(Window, staysAndStartsItsProgramAgain) {
    const TestDisplay display;
    TestHands hands(display);
    ShownWindow window(display.environment(), {"--stay"}, say + "say here; exit 3");
    for (int start = 0; start < 3; ++start) {
        EXPECT_EQ(window.said(), "here");
        EXPECT_EQ(window.next("end")["exit"].toInt(), 3);
        // Enter starts the ended program again. The third one begins a run that isn't looked at
        // and ends with the window.
        hands.type(enter);
    }
}

TEST(Window, aProgramsGroundReachesEveryCornerAndLeavesItAgain) {
    const TestDisplay display;
    TestHands hands(display);
    // The cursor is hidden because it could cover the corner at 0, 0. Each read waits for an
    // Enter, so the colours change when the test says so: first the one set by option, then the
    // script's, then the first again.
    ShownWindow window(
        display.environment(), {"--set", "nativeBackgroundColor=#fafaf7"},
        say + "printf '\\033[?25l'; say ready; read line; printf '\\033]11;#336699\\007'; read line;"
              "printf '\\033]111\\007'; cat");
    ASSERT_EQ(window.said(), "ready");
    const xcb_window_t shown = hands.window();
    TestHands::Size size = hands.sizeOf(shown);
    size = {size.width + 5, size.height + 7}; // strips beyond the cells
    hands.resize(shown, size);
    // Looks at the four corner pixels until they all have the colour, for up to 20 seconds, since
    // painting follows some time after the key.
    const auto become = [&](std::uint32_t color) {
        // Pixels count from 0, so the last column is the width less 1.
        const auto right = static_cast<std::int16_t>(size.width - 1);
        const auto bottom = static_cast<std::int16_t>(size.height - 1);
        const auto is = [&](std::int16_t column, std::int16_t row) {
            return hands.pixel(column, row) == color;
        };
        const QDeadlineTimer deadline(20'000);
        while (!(is(0, 0) && is(right, 0) && is(0, bottom) && is(right, bottom)))
            if (deadline.hasExpired()) return false;
        return true;
    };
    EXPECT_TRUE(become(0xFAFAF7));
    hands.type(enter);
    EXPECT_TRUE(become(0x336699));
    hands.type(enter);
    EXPECT_TRUE(become(0xFAFAF7));
}
