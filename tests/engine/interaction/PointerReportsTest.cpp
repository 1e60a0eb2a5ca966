#include "engine/interaction/PointerReports.h"

#include "tests/engine/interaction/Hand.h"

namespace cobaltine {
namespace {

constexpr PointerButton none = PointerButton::none;
constexpr PointerButton middle = PointerButton::middle;
constexpr PointerButton right = PointerButton::right;

TEST(PointerReports, TellOfOtherButtonsAsFarAsProgramsAsk) {
    struct Case {
        const char* modes;
        PointerButton button;
        const char* reported;
    };
    const Case cases[] = {
        {"", right, ""},
        {"\033[?9h\033[?1006h", right, "<2;1;1M"},
        {"\033[?1000h\033[?1006h", right, "<2;1;1M <2;3;1m"},
        {"\033[?1000h\033[?1006h", middle, "<1;1;1M <1;3;1m"},
        {"\033[?1002h\033[?1006h", middle, "<1;1;1M <33;3;1M <1;3;1m"},
    };
    for (const Case& expected : cases) {
        Hand hand;
        hand.feed(expected.modes);
        hand.reports.press(Hand::with(expected.button, Hand::at(0, 0)));
        hand.reports.drag(Hand::with(expected.button, Hand::at(2, 0)));
        hand.reports.release(Hand::with(expected.button, Hand::at(2, 0)));
        EXPECT_EQ(readable(hand.reported), expected.reported) << expected.modes;
    }
}

TEST(PointerReports, TellOfTheReleaseWhoeverHeardOfThePress) {
    const auto click = [](KeyModifiers atPress, KeyModifiers atRelease) {
        Hand hand;
        hand.feed("\033[?1000h\033[?1006h");
        hand.reports.press(Hand::with(middle, Hand::at(0, 0, atPress)));
        hand.reports.release(Hand::with(middle, Hand::at(0, 0, atRelease)));
        return readable(hand.reported);
    };
    EXPECT_EQ(click({}, KeyModifier::shift), "<1;1;1M <5;1;1m");
    EXPECT_EQ(click(KeyModifier::shift, {}), "");
}

/// A slow connection has to carry each report.
TEST(PointerReports, TellOfAMotionOnlyInAnotherCellOrPixel) {
    const auto move = [](std::string_view modes) {
        Hand hand;
        hand.feed(modes);
        for (const std::int64_t x : {11, 12, 12, 19, 20})
            hand.reports.motion(Hand::with(none, Hand::atPixel(x, 0)));
        return readable(hand.reported);
    };
    EXPECT_EQ(move("\033[?1002h\033[?1006h"), "");
    EXPECT_EQ(move("\033[?1003h\033[?1006h"), "<35;2;1M <35;3;1M");
    EXPECT_EQ(move("\033[?1003h\033[?1016h"), "<35;12;1M <35;13;1M <35;20;1M <35;21;1M");

    Hand hand;
    hand.feed("\033[?1003h\033[?1006h");
    hand.click(Hand::at(4, 1));
    hand.reports.motion(Hand::with(none, Hand::at(4, 1)));
    EXPECT_EQ(readable(hand.reported), "<0;5;2M <0;5;2m");
}

TEST(PointerReports, KeepTheButtonsForAUserWhoWantsThem) {
    Hand hand;
    hand.feed("\033[?1003h\033[?1006h");
    hand.reports.isAllowed = false;
    EXPECT_FALSE(hand.reports.press(Hand::with(right, Hand::at(0, 0))));
    hand.dragOver(Hand::at(0, 0), Hand::at(3, 0));
    hand.reports.motion(Hand::with(none, Hand::at(4, 1)));
    EXPECT_EQ(readable(hand.reported), "<35;5;2M");
}

} // namespace
} // namespace cobaltine
