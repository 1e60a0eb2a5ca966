#include "tests/engine/interaction/Hand.h"

namespace cobaltine {
namespace {

constexpr KeyModifier shift = KeyModifier::shift;
constexpr KeyModifier control = KeyModifier::control;
constexpr KeyModifier option = KeyModifier::option;

constexpr std::string_view text = "one two\r\nthree four\r\nfive six";
constexpr std::string_view clicks = "\033[?1000h\033[?1006h";
constexpr std::string_view drags = "\033[?1002h\033[?1006h";

TEST(PointerPress, SelectsByClicksAndDrags) {
    struct Case {
        const char* name;
        std::vector<std::pair<PointerEvent, PointerEvent>> gestures; ///< from the press to the release
        std::string selected;
    };
    const auto at = [](std::int64_t col, std::int64_t row, KeyModifiers modifiers = {}, int count = 1) {
        return Hand::at(col, row, modifiers, count);
    };
    const Case cases[] = {
        {"a click", {{at(1, 0), at(1, 0)}}, "-"},
        {"characters", {{at(1, 0), at(5, 0)}}, "ne t"},
        {"backwards over two rows", {{at(3, 1), at(4, 0)}}, "two\nthr"},
        {"a word", {{at(1, 0), at(1, 0)}, {at(1, 0, {}, 2), at(1, 0, {}, 2)}}, "one"},
        {"word by word", {{at(1, 1, {}, 2), at(7, 1, {}, 2)}}, "three four"},
        {"a line, also with a fourth click", {{at(1, 1, {}, 4), at(1, 1, {}, 4)}}, "three four"},
        {"a block", {{at(0, 0, option), at(3, 2, option)}}, "one\nthr\nfiv"},
        {"on to a click with Shift",
         {{at(0, 0), at(3, 0)}, {at(3, 1, shift), at(3, 1, shift)}},
         "one two\nthr"},
        {"nothing after another click", {{at(0, 0), at(3, 0)}, {at(5, 2), at(5, 2)}}, "-"},
        {"with Shift, though a program wants the mouse", {{at(0, 0, shift), at(3, 0, shift)}}, "one"},
    };
    for (const Case& expected : cases) {
        Hand hand(text);
        if (expected.gestures[0].first.modifiers.contains(shift)) hand.feed(drags);
        for (const auto& [from, to] : expected.gestures) hand.dragOver(from, to);
        EXPECT_EQ(hand.selected(), expected.selected) << expected.name;
        EXPECT_EQ(hand.reported, "") << expected.name;
    }
}

TEST(PointerPress, IsADragInAnotherCellOrHalfACellAway) {
    const auto isDrag = [](std::int64_t x, std::int64_t y) {
        Hand hand(text);
        hand.press.press(Hand::atPixel(12, 8));
        hand.press.drag(Hand::atPixel(x, y));
        return hand.press.selecting().has_value();
    };
    EXPECT_FALSE(isDrag(16, 8));
    EXPECT_TRUE(isDrag(17, 8));
    EXPECT_TRUE(isDrag(9, 8));
}

/// Output goes on between the press and the drag, and every line takes one out of the full ring.
TEST(PointerPress, StaysOnTheTextThatWasPressed) {
    Hand hand("", {.cols = 20, .rows = 5}, 10);
    for (int line = 0; line < 50; ++line) hand.feed("line " + std::to_string(line) + "\r\n");
    hand.press.press(Hand::at(0, 3));
    hand.feed("new\r\nnew\r\n");
    hand.press.drag(Hand::at(7, 1));
    hand.press.release(Hand::at(7, 1));
    EXPECT_EQ(hand.selected(), "line 49");
}

TEST(PointerPress, TellsTheOwnerOnceWhenTheUserHasSelected) {
    Hand hand(text);
    hand.press.press(Hand::at(0, 0));
    hand.press.drag(Hand::at(3, 0));
    hand.press.drag(Hand::at(5, 0));
    EXPECT_EQ(hand.finishedSelections, 0);
    hand.press.release(Hand::at(5, 0));
    EXPECT_EQ(hand.finishedSelections, 1);
    hand.click(Hand::at(3, 2));
    EXPECT_EQ(hand.finishedSelections, 1);
}

TEST(PointerPress, LeavesTheProgramWhatItAskedFor) {
    struct Case {
        const char* name;
        std::string_view modes;
        PointerEvent from, to;
        std::string reported;
        std::string selected = "-";
    };
    const Case cases[] = {
        {"X10 has presses alone, without modifiers", "\033[?9h\033[?1006h", Hand::at(2, 1, control),
         Hand::at(2, 1, control), "<0;3;2M"},
        {"a click", clicks, Hand::at(2, 1), Hand::at(2, 1), "<0;3;2M <0;3;2m"},
        {"a drag that nobody asked for", clicks, Hand::at(2, 1), Hand::at(4, 1), "<0;3;2M <0;5;2m"},
        {"a drag", drags, Hand::at(2, 1, control), Hand::at(4, 1, control), "<16;3;2M <48;5;2M <16;5;2m"},
        {"a click with Alt", drags, Hand::at(2, 1, option), Hand::at(2, 1, option), "<8;3;2M <8;3;2m"},
        {"a drag with Alt", drags, Hand::at(0, 0, option), Hand::at(2, 1, option), "", "on\nth"},
        {"Shift, which the program claims", "\033[?1000h\033[?1006h\033[>1s", Hand::at(2, 1, shift),
         Hand::at(2, 1, shift), "<4;3;2M <4;3;2m"},
        {"beyond the screen", drags, Hand::at(2, 1), Hand::at(50, 50), "<0;3;2M <32;20;5M <0;20;5m"},
    };
    for (const Case& expected : cases) {
        Hand hand(text);
        hand.feed(expected.modes);
        hand.dragOver(expected.from, expected.to);
        EXPECT_EQ(readable(hand.reported), expected.reported) << expected.name;
        EXPECT_EQ(hand.selected(), expected.selected) << expected.name;
        EXPECT_EQ(hand.finishedSelections, expected.selected == "-" ? 0 : 1) << expected.name;
    }
}

TEST(PointerPress, BelongsToOneSideFromThePressToTheRelease) {
    Hand hand(text);
    hand.feed(drags);
    hand.press.press(Hand::at(0, 0, shift));
    hand.press.drag(Hand::at(2, 0, shift));
    hand.press.drag(Hand::at(3, 0));
    hand.press.release(Hand::at(3, 0));
    EXPECT_EQ(hand.selected(), "one") << "the user let go of Shift first";
    EXPECT_EQ(hand.reported, "");

    hand.press.press(Hand::at(0, 1));
    hand.press.drag(Hand::at(2, 1, shift));
    hand.press.cancel(); // the window has lost the keyboard
    hand.press.release(Hand::at(3, 1, shift));
    EXPECT_EQ(readable(hand.reported), "<0;1;2M <36;3;2M <4;4;2m") << "the program took the button for held";
    EXPECT_EQ(hand.selected(), "one");
}

TEST(PointerPress, OpensLinksOnceAndKeepsThemFromPrograms) {
    for (const std::string_view modes : {std::string_view(), clicks}) {
        Hand hand(text);
        hand.feed(modes);
        hand.links.links = {{1, "one"}, {2, "two"}};
        hand.click(Hand::at(3, 1, control));
        hand.click(Hand::at(3, 1, control, 2));
        EXPECT_EQ(hand.links.opened, std::vector<std::string>{"one"});
        EXPECT_EQ(hand.reported, "");
    }

    Hand hand(text);
    hand.feed(drags);
    hand.links.links = {{1, "one"}};
    hand.dragOver(Hand::at(3, 1, control), Hand::at(5, 1, control));
    EXPECT_EQ(readable(hand.reported), "<16;4;2M <48;6;2M <16;6;2m");

    hand.reported.clear();
    hand.press.press(Hand::at(3, 1, control));
    hand.links.links = {{1, "what came in its place"}};
    hand.press.release(Hand::at(3, 1, control));
    EXPECT_EQ(readable(hand.reported), "<16;4;2M <16;4;2m");

    hand.reported.clear();
    hand.click(Hand::at(3, 1));
    EXPECT_EQ(readable(hand.reported), "<0;4;2M <0;4;2m");
    EXPECT_TRUE(hand.links.opened.empty());
}

TEST(PointerPress, ScrollsOnlyWhenThePointerIsBeyondTheView) {
    Hand hand;
    for (int line = 0; line < 60; ++line) hand.feed("line " + std::to_string(line) + "\r\n");
    struct Case {
        const char* name;
        PointerEvent to;
        std::int64_t top; ///< of the view, before
        std::vector<std::int64_t> scrolls;
    };
    PointerEvent atEdge = Hand::atPixel(20, 0);
    atEdge.edge = ScreenEdge::upper;
    const Case cases[] = {
        {"in the top row", Hand::atPixel(20, 0), 30, {}},
        {"there, where the screen ends", atEdge, 30, {-1}},
        {"just above", Hand::atPixel(20, -1), 30, {-1}},
        {"three rows above", Hand::atPixel(20, -70), 30, {-3}},
        {"far above", Hand::atPixel(20, -250), 30, {-20}},
        {"below", Hand::atPixel(20, 101), 30, {1}},
        {"below the live screen", Hand::atPixel(20, 101), 56, {}},
    };
    for (const Case& expected : cases) {
        hand.scrollBy(expected.top - hand.topRow());
        hand.scrolls.clear();
        hand.press.press(Hand::at(0, 2));
        hand.press.drag(expected.to);
        hand.press.scrollOn();
        EXPECT_EQ(hand.scrolls, expected.scrolls) << expected.name;
        hand.press.release(expected.to);
        hand.press.scrollOn();
        EXPECT_EQ(hand.scrolls, expected.scrolls) << expected.name;
    }
}

TEST(PointerPress, MovesTheShellsCursorAsTheUsersOwnKeysDo) {
    Hand hand("\033]133;A;cl=line\a$ \033]133;B\aecho hello");
    hand.click(Hand::at(7, 0));
    EXPECT_EQ(hand.typed, "\033[D\033[D\033[D\033[D\033[D");
    EXPECT_EQ(hand.reported, "");
    hand.typed.clear();
    hand.dragOver(Hand::at(7, 0), Hand::at(9, 0));
    hand.click(Hand::at(2, 0, {}, 2));
    EXPECT_EQ(hand.typed, "");
}

TEST(PointerPress, SelectsAWordWhenPressedHard) {
    Hand hand(text);
    hand.press.press(Hand::at(5, 0));
    hand.press.changePressure(1, 0.5F);
    EXPECT_EQ(hand.selected(), "-");
    hand.press.changePressure(2, 1);
    hand.press.release(Hand::at(5, 0));
    EXPECT_EQ(hand.selected(), "two");
    hand.press.changePressure(2, 1); // without a press
    EXPECT_EQ(hand.finishedSelections, 1);
}

} // namespace
} // namespace cobaltine
