/*
 * Checks the two ways text leaves a buffer: getBufferAsData writes out all its rows in a chosen
 * encoding, and getText reads the stretch between two positions. The first breaks the text at each
 * screen row, while the second joins wrapped rows again. Both work on a small screen fed with
 * ordinary terminal input.
 */
#include "engine/reports/TextExport.h"

#include "tests/engine/terminal/ScreenFixture.h"

namespace cobaltine {
namespace {

using namespace std::literals;

TEST(TextExport, writesEveryLineOfABuffer) {
    struct Case {
        const char* name;
        std::string_view input;
        std::string_view utf8;
        std::string_view ascii;
    };
    // Each row ends in a line feed, written or not, so three empty rows give three. A row that
    // US-ASCII can't express disappears together with its line end, which leaves two.
    const Case cases[] = {
        {"nothing written", "", "\n\n\n", "\n\n\n"},
        {"an empty line between others", "one\r\n\r\ntwo", "one\n\ntwo\n", "one\n\ntwo\n"},
        {"lines above the screen", "1\r\n2\r\n3\r\n4", "1\n2\n3\n4\n", "1\n2\n3\n4\n"},
        {"what was skipped, and written spaces", "\x1B[3Ca  ", "   a  \n\n\n", "   a  \n\n\n"},
        {"wide characters once", "漢字a", "漢字a\n\n\n", "\n\n"},
        {"a row for each row, wrapped or not", "12345678901", "1234567890\n1\n\n", "1234567890\n1\n\n"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        Screen screen({.cols = 10, .rows = 3});
        screen.feed(each.input);
        EXPECT_EQ(getBufferAsData(*screen, BufferKind::active), each.utf8);
        EXPECT_EQ(getBufferAsData(*screen, BufferKind::active, "US-ASCII"), each.ascii);
    }
}

TEST(TextExport, readsFromOnePositionToAnother) {
    // Row 0 fills the screen and goes on in row 1; rows 2 and 4 are empty.
    Screen screen({.cols = 5, .rows = 6});
    screen.feed("ab漢cde\r\n\r\nf  g\r\n");
    struct Case {
        const char* name;
        Position start;
        Position end;
        std::string_view text;
    };
    // Positions are column, row, and the end is excluded: columns 1 to 3 of row 0 hold "b漢". Ends
    // may come in either order. A column before the first counts as 0, but a start before the
    // first row yields nothing.
    const Case cases[] = {
        {"part of a row", {1, 0}, {4, 0}, "b漢"},
        {"the other way round", {4, 0}, {1, 0}, "b漢"},
        {"the same place twice", {1, 0}, {1, 0}, ""},
        {"across a wrap", {2, 0}, {1, 1}, "漢cd"},
        {"across line ends and an empty row", {1, 1}, {3, 3}, "e\n\nf  "},
        {"without the empty rows at the end", {0, 3}, {5, 5}, "f  g"},
        {"from an empty row", {0, 2}, {1, 3}, "\nf"},
        {"up to beyond the last row", {3, 3}, {0, 99}, "g"},
        {"from beyond the last row", {0, 6}, {0, 99}, ""},
        {"from before the first column", {-9, 0}, {1, 0}, "a"},
        {"from before the first row", {0, -1}, {1, 0}, ""},
    };
    for (const Case& each : cases) EXPECT_EQ(getText(*screen, each.start, each.end), each.text) << each.name;
}

} // namespace
} // namespace cobaltine
