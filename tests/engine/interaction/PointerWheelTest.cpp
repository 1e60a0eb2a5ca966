/*
 * Turns a PointerWheel over a Hand, which takes terminal output through feed() and notes what was
 * scrolled, typed or reported. The modes fed to it decide whether a movement scrolls the view,
 * becomes mouse reports or becomes cursor keys. The wheel keeps a remainder between turns, so the
 * order of turns within a test matters. Times are passed in as values, so the limit on sending is
 * tested without waiting.
 */
#include "engine/interaction/PointerWheel.h"

#include "tests/engine/interaction/Hand.h"

#include <numeric>

namespace cobaltine {
namespace {

using namespace std::chrono_literals;

constexpr int notch = WheelEvent::notch;
constexpr const char* mouse = "\033[?1000h\033[?1006h";
constexpr const char* alternate = "\033[?1049h";

struct Turned {
    std::int64_t rows = 0;
    std::int64_t keysOrReports = 0;

    bool operator==(const Turned&) const = default;
    friend void PrintTo(const Turned& turned, std::ostream* out) {
        *out << turned.rows << " rows, " << turned.keysOrReports << " keys or reports";
    }
};

TEST(PointerWheel, MovesWhomItIsMeantFor) {
    struct Case {
        const char* name;
        std::string modes;
        std::vector<int> angles;
        Turned turned;
        KeyModifiers modifiers = {};
        double sensitivity = 1;
    };
    const Case cases[] = {
        {"a notch", "", {notch}, {-3, 0}},
        {"three notches at once", "", {-3 * notch}, {9, 0}},
        {"at least a line for a notch", "", {notch}, {-1, 0}, {}, 0.05},
        {"small steps, which add up", "", {8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8}, {-3, 0}},
        {"back and forth", "", {39, -39, -39, 39}, {0, 0}},
        {"a report for a notch", mouse, {2 * notch}, {0, 2}},
        {"a long swipe", mouse, {10 * notch + 1}, {0, 6}},
        {"the user's own, with Alt", mouse, {notch}, {-3, 0}, KeyModifier::option},
        {"a key for a line", alternate, {notch}, {0, 3}},
        {"as many as a program can take", alternate, {5 * notch}, {0, 6}},
        {"nobody's", std::string(alternate) + "\033[?1007l", {notch}, {0, 0}},
        {"nobody's with Shift", std::string(alternate) + mouse, {notch}, {0, 0}, KeyModifier::shift},
    };
    for (const Case& expected : cases) {
        Hand hand;
        for (int line = 0; line < 50; ++line) hand.feed("\r\n");
        hand.feed(expected.modes);
        PointerWheel wheel(hand, hand.reports, 0s);
        wheel.sensitivity = expected.sensitivity;
        // At 0s nothing is added to the budget between turns: five notches make 15 lines, but only
        // 6 keys go out. Fifteen steps of 8 make 120 and scroll three rows, while 39 stays just
        // short of the 40 for one.
        for (const int angle : expected.angles)
            wheel.turn({.pointer = Hand::at(0, 0, expected.modifiers), .angle = angle}, 0s);
        // A key and a report each hold one escape character, so counting those counts both.
        const auto sent = std::ranges::count(hand.typed + hand.reported, '\033');
        const Turned turned{std::accumulate(hand.scrolls.begin(), hand.scrolls.end(), std::int64_t{0}), sent};
        EXPECT_EQ(turned, expected.turned) << expected.name;
    }
}

TEST(PointerWheel, TakesTheTextAlongWithFingersOnATouchpad) {
    Hand hand;
    for (int line = 0; line < 50; ++line) hand.feed("\r\n");
    PointerWheel wheel(hand, hand.reports, 0s);
    // The points win over the angle: 10 + 9 - 9 + 10 reach 20 and scroll one row, whereas the
    // angle of the first turn, 120, would already scroll three.
    for (const int points : {10, 9, -9, 10, 60}) // of which 20 are a line
        wheel.turn({.pointer = Hand::at(0, 0), .angle = points * 12, .points = points}, 0s);
    EXPECT_EQ(hand.scrolls, (std::vector<std::int64_t>{-1, -3}));
}

TEST(PointerWheel, SendsWhatProgramsKnow) {
    Hand hand;
    PointerWheel wheel(hand, hand.reports, 0s);
    hand.feed(mouse);
    wheel.turn({.pointer = Hand::at(3, 1, KeyModifier::control), .angle = -notch}, 0s);
    // 64 for the wheel, 1 for downward and 16 for Ctrl make 81; column 3 and row 1 are reported
    // counting from one.
    EXPECT_EQ(readable(hand.reported), "<81;4;2M");
    hand.feed("\033[?1000l\033[?1049h\033[?1h");
    wheel.turn({.pointer = Hand::at(3, 1), .angle = notch, .linesPerNotch = 1}, 0s);
    EXPECT_EQ(hand.typed, "\033OA");
}

TEST(PointerWheel, ForgetsTheRestOfAMovementWhenItGoesElsewhere) {
    Hand hand;
    PointerWheel wheel(hand, hand.reports, 0s);
    wheel.turn({.pointer = Hand::at(0, 0), .angle = 39}, 0s);
    hand.feed(mouse);
    // With the 39 from before the switch this would make 78, well over the 40 that suffice below,
    // so the silence shows that the remainder was dropped.
    wheel.turn({.pointer = Hand::at(0, 0), .angle = 39}, 0s);
    EXPECT_EQ(hand.reported, "");
    wheel.turn({.pointer = Hand::at(0, 0), .angle = 1}, 0s);
    EXPECT_EQ(readable(hand.reported), "<64;1;1M");
}

TEST(PointerWheel, SendsNoMoreThanAHundredEachSecond) {
    WheelBudget budget(0s);
    EXPECT_EQ(budget.take(4, 0s), 4);
    EXPECT_EQ(budget.take(10, 0s), 2);
    EXPECT_EQ(budget.take(10, 9ms), 0);
    // A hundred each second is one every 10 ms, so 25 ms give two. Had the empty-handed call at 9
    // ms restarted the clock, the 16 ms since then would give only one.
    EXPECT_EQ(budget.take(10, 25ms), 2);
    // However long the pause, no more than 6 are saved up; a time before the last one then adds
    // nothing.
    EXPECT_EQ(budget.take(10, 10s), 6);
    EXPECT_EQ(budget.take(10, 5s), 0);
}

} // namespace
} // namespace cobaltine
