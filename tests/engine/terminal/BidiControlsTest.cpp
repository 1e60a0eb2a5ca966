#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

// On the screen stand a paragraph of two lines and one of a single line. What is looked at is the direction
// of all four lines once a new one has come: "<" from right to left, ">" from left to right.
TEST(BidiControls, changeParagraphsAtTheirStart) {
    const struct {
        const char* name;
        std::string_view input;
        std::string_view directions;
    } cases[] = {
        {"the paragraph at the cursor, and new ones", "\033[1H\033[3 S", "<<><"},
        {"only new ones when the cursor stands in the text", "\033[1;2H\033[3 S", ">>><"},
        {"or in a line that goes on", "\033[2H\033[3 S", ">>><"},
        {"by the other name", "\033[3H\033[2 k", ">><<"},
        {"and back", "\033[1H\033[3 S\033[0 S", ">>>>"},
        {"by the other name", "\033[1H\033[2 k\033[1 k", ">>>>"},
        {"as the host wants it", "\033[1H\033[2 k\033[ k", ">>>>"},
        {"numbers that mean nothing", "\033[1H\033[1 S\033[3 k", ">>>>"},
        {"a full reset forgets it", "\033[3 S\033c", ">>>>"},
    };
    for (const auto& [name, input, directions] : cases) {
        Screen screen({.cols = 6, .rows = 4});
        screen.feed("abcdefgh\r\nij").feed(input).feed("\033[3H\n");
        std::string is;
        for (std::int64_t row = 0; row < 4; ++row)
            is += screen->buffer().lines()[row].bidiState().fallbackDirection == BidiDirection::rightToLeft
                      ? '<'
                      : '>';
        EXPECT_EQ(is, directions) << name;
    }
}

TEST(BidiControls, areModesToo) {
    Screen screen;
    screen.feed("\033[?2500;2501h\033[8l");
    const BidiPresentationState& state = screen->buffer().cursorLine().bidiState();
    EXPECT_TRUE(state.boxMirroring);
    EXPECT_TRUE(state.autodetectDirection);
    EXPECT_EQ(state.supportMode, BidiSupportMode::explicitOrder);
    screen.feed("\033[!p");
    EXPECT_EQ(state, BidiPresentationState{});
}
