#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

namespace {

constexpr Terminal::Size size{.cols = 6, .rows = 4};
constexpr std::string_view letters = "abcdef\r\nghijkl\r\nmnopqr\r\nstuvwx\033[H";

} // namespace

TEST(Rectangles, areFilledAndErased) {
    const ScreenCase cases[] = {
        {"filled", "\033[88;2;2;3;3$x", "abcdef|gXXjkl|mXXpqr|stuvwx", {0, 0}},
        {"filled to the corner", "\033[88;3;5$x", "abcdef|ghijkl|mnopXX|stuvXX", {0, 0}},
        {"control characters never get into a cell",
         "\033[7;1;1;1;2$x\033[155;2;1;2;2$x",
         "  cdef|  ijkl|mnopqr|stuvwx",
         {0, 0}},
        {"nor do halves of a character", "\033[55296;1;1;1;2$x", "  cdef|ghijkl|mnopqr|stuvwx", {0, 0}},
        {"erased", "\033[2;2;3;3$z", "abcdef|g  jkl|m  pqr|stuvwx", {0, 0}},
        {"the whole screen", "\033[$z", "", {0, 0}},
        {"0 is no corner at the end", "\033[1;1;0;0$z", "abcdef|ghijkl|mnopqr|stuvwx", {0, 0}},
        {"upside down", "\033[3;3;1;1$z", "abcdef|ghijkl|mnopqr|stuvwx", {0, 0}},
        {"in origin mode from the region on, and beyond it",
         "\033[2;3r\033[?6h\033[1;1;3;2$z",
         "abcdef|  ijkl|  opqr|  uvwx",
         {0, 0}},
        {"but for what is protected",
         "\033[1\"qAB\033[\"q\033[1;1;2;3${",
         "AB def|   jkl|mnopqr|stuvwx",
         {2, 0}},
        {"protected in a weaker way",
         "\033[1\"qAB\033V\033W\033[1;1;1;3${",
         "   def|ghijkl|mnopqr|stuvwx",
         {2, 0}},
    };
    expectScreens(cases, size, letters);
}

TEST(Rectangles, areCopied) {
    const ScreenCase cases[] = {
        {"over themselves", "\033[1;1;3;6;1;2;1;1$v", "abcdef|abcdef|ghijkl|mnopqr", {0, 0}},
        {"as far as they fit", "\033[1;1;2;2;1;4;6$v", "abcdef|ghijkl|mnopqr|stuvwa", {0, 0}},
        {"0 means the end of the screen", "\033[4;5;0;0;1;1;1;1$v", "wxcdef|ghijkl|mnopqr|stuvwx", {0, 0}},
        {"there is only one page",
         "\033[1;1;1;1;2;2;2;1$v\033[1;1;1;1;1;2;2;2$v",
         "abcdef|ghijkl|mnopqr|stuvwx",
         {0, 0}},
    };
    expectScreens(cases, size, letters);
}

TEST(Rectangles, leaveNoHalvesOfWideCharacters) {
    const ScreenCase cases[] = {
        {"filled", "\033[88;1;2;1;5$x", " XXXX|漢字漢", {0, 0}},
        {"erased", "\033[1;2;1;3$z", "    漢|漢字漢", {0, 0}},
        {"selectively", "\033[1;2;1;3${", "    漢|漢字漢", {0, 0}},
        {"but for protected ones", "\033[1\"q漢\033[\"q\033[1;2;1;5${", "漢|漢字漢", {2, 0}},
        {"copied", "\033[1;2;1;5;1;2;2$v", "漢字漢|  字", {0, 0}},
        {"over others", "\033[1;1;1;2;1;2;2$v", "漢字漢| 漢 漢", {0, 0}},
    };
    expectScreens(cases, size, "漢字漢\r\n漢字漢\033[H");
}

TEST(Rectangles, tellTheirSumToTrustedPrograms) {
    Screen screen(size);
    screen.feed("A\033[H\033[5;1;1;1;1;1*y");
    EXPECT_EQ(screen.replies(), "\033P5!~0000\033\\");

    Screen trusted(size, {.enableRectangularAreaChecksum = true});
    trusted.feed("Aÿÿ漢\033[2H\033[44m\033[K"
                 "\033[1;1;1;1;1;1*y" // A
                 "\033[2;1;1;2;1;3*y" // two letters
                 "\033[3;1;2;1;2;2*y" // blanks
                 "\033[4;1;1;4;1;5*y" // a wide character, with a blank for its second half
                 "\033[5;1;2;2;1;1*y");
    EXPECT_EQ(trusted.replies(),
              "\033P1!~0041\033\\\033P2!~01fe\033\\\033P3!~0040\033\\\033P4!~6f42\033\\\033P5!~0000\033\\");
}

TEST(Rectangles, keepTheColorsOfWhatIsErasedSelectively) {
    Screen screen(size);
    screen.feed("\033[44mab\033[m\033[1;1;1;2${");
    const BufferLine& line = screen->buffer().lines()[0];
    EXPECT_EQ(line.charData(1).attribute.bg, Attribute::Color::ansi256(4));
}
