#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

namespace {

constexpr Terminal::Size size{.cols = 6, .rows = 4};
constexpr std::string_view letters = "abcdef\r\nghijkl\r\nmnopqr\r\nstuvwx\033[H";

} // namespace

TEST(Editing, movesCharacters) {
    const ScreenCase cases[] = {
        {"inserted", "\033[2G\033[2@", "a  bcd|ghijkl|mnopqr|stuvwx", {1, 0}},
        {"deleted", "\033[2G\033[2P", "adef|ghijkl|mnopqr|stuvwx", {1, 0}},
        {"more than there are", "\033[2G\033[99@", "a|ghijkl|mnopqr|stuvwx", {1, 0}},
        {"printed in between", "\033[4h\033[2Gxy\033[4lz", "axyzcd|ghijkl|mnopqr|stuvwx", {4, 0}},
        {"between margins", "\033[?69h\033[2;4s\033[2G\033[@", "a bcef|ghijkl|mnopqr|stuvwx", {1, 0}},
        {"deleted between margins",
         "\033[?69h\033[2;4s\033[3G\033[9P",
         "ab  ef|ghijkl|mnopqr|stuvwx",
         {2, 0}},
        {"not outside of them", "\033[?69h\033[2;4s\033[@\033[P", "abcdef|ghijkl|mnopqr|stuvwx", {0, 0}},
        {"into a wide one", "漢字\033[2G\033[@", "   字e|ghijkl|mnopqr|stuvwx", {1, 0}},
        {"a wide one pushed over the edge", "\033[5G漢\033[G\033[@", " abcd|ghijkl|mnopqr|stuvwx", {0, 0}},
        {"half of a wide one deleted", "漢\033[G\033[P", " cdef|ghijkl|mnopqr|stuvwx", {0, 0}},
    };
    expectScreens(cases, size, letters);
}

TEST(Editing, movesLines) {
    const ScreenCase cases[] = {
        {"inserted", "\033[2;3H\033[L", "abcdef||ghijkl|mnopqr", {2, 1}},
        {"deleted", "\033[2;3H\033[M", "abcdef|mnopqr|stuvwx", {2, 1}},
        {"inserted in a region", "\033[2;3r\033[2H\033[L", "abcdef||ghijkl|stuvwx", {0, 1}},
        {"deleted in a region", "\033[2;3r\033[2H\033[9M", "abcdef|||stuvwx", {0, 1}},
        {"not below it", "\033[2;3r\033[4H\033[L\033[M", "abcdef|ghijkl|mnopqr|stuvwx", {0, 3}},
        {"inserted between margins",
         "\033[?69h\033[2;4s\033[2;2H\033[L",
         "abcdef|g   kl|mhijqr|snopwx",
         {1, 1}},
        {"deleted between margins",
         "\033[?69h\033[2;4s\033[2;2H\033[2M",
         "abcdef|gtuvkl|m   qr|s   wx",
         {1, 1}},
        {"not outside of them",
         "\033[?69h\033[2;4s\033[2H\033[L\033[M",
         "abcdef|ghijkl|mnopqr|stuvwx",
         {0, 1}},
    };
    expectScreens(cases, size, letters);
}

TEST(Editing, cutsTextThatWentOn) {
    const ScreenCase cases[] = {
        {"uncut", "abcdefgh", "abcdef|~gh", {2, 1}},
        {"a line inserted", "abcdefgh\033[L", "abcdef||gh", {2, 1}},
        {"the first line deleted", "abcdefgh\033[1H\033[M", "gh", {0, 0}},
        {"the last character pushed out", "abcdefgh\033[H\033[@", " abcde|+gh", {0, 0}},
        {"columns moved", "abcdefgh\033[H\033['~", "bcdef|h", {0, 0}},
    };
    expectScreens(cases, size);
}

TEST(Editing, movesColumns) {
    const ScreenCase cases[] = {
        {"inserted", "\033[2G\033[2'}", "a  bcd|g  hij|m  nop|s  tuv", {1, 0}},
        {"deleted", "\033[2G\033[2'~", "adef|gjkl|mpqr|svwx", {1, 0}},
        {"only in the region", "\033[2;3r\033[2H\033['~", "abcdef|hijkl|nopqr|stuvwx", {0, 1}},
        {"not from outside of it", "\033[2;3r\033['~", "abcdef|ghijkl|mnopqr|stuvwx", {0, 0}},
        {"between margins", "\033[?69h\033[2;4s\033[3G\033[9'}", "ab  ef|gh  kl|mn  qr|st  wx", {2, 0}},
        {"scrolled left", "\033[3G\033[2 @", "cdef|ijkl|opqr|uvwx", {2, 0}},
        {"scrolled right", "\033[3G\033[2 A", "  abcd|  ghij|  mnop|  stuv", {2, 0}},
        {"by going back at the edge", "\0336", " abcde| ghijk| mnopq| stuvw", {0, 0}},
        {"by going on at the other edge", "\033[6G\0339", "bcdef|hijkl|nopqr|tuvwx", {5, 0}},
        {"elsewhere these only move the cursor",
         "\033[3G\0336\0339\0339",
         "abcdef|ghijkl|mnopqr|stuvwx",
         {3, 0}},
    };
    expectScreens(cases, size, letters);
}

TEST(Editing, repeatsTheLastCharacter) {
    const ScreenCase cases[] = {
        {"a few times", "a\033[3b", "aaaa", {4, 0}},
        {"after a full line", "012345\033[b", "012345|~5", {1, 1}},
        {"a wide one", "漢\033[b", "漢漢", {4, 0}},
        {"there is none", "\033[3b", "", {3, 0}},
        {"too often", "a\033[65535b", "~aaaaaa|~aaaaaa|~aaaaaa|~a", {1, 3}},
    };
    expectScreens(cases, size);
}
