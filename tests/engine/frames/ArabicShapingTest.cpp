/*
 * Runs a table of cell rows through shapeArabicCells and compares the drawn texts with the
 * expected ones. Each case lists its cells in reading order, because the form of a letter depends
 * on the cells before and after it as well as on joiners and marks in its own. A whole row is
 * shaped in one call, and nothing carries over from one case to the next.
 */
#include "engine/frames/ArabicShaping.h"

#include <gtest/gtest.h>

namespace cobaltine {
namespace {

struct ShapingCase {
    const char* name;
    std::vector<std::u32string> cells;
    std::vector<std::u32string> drawn; ///< empty where a cell is drawn as it is
};

// Beh, U+0628, shows the pattern: FE8F alone, FE91 before a letter it joins, FE92 between two,
// FE90 after one. Alef joins only the letter before it. When lam and alef merge, the lam's cell
// takes the sign and the marks of both, and the alef's cell gets a blank, since an empty text
// would mean drawing the alef as it is.
const ShapingCase shapings[] = {
    {"beh joins the alef after it", {U"\u0628", U"\u0627"}, {U"\uFE91", U"\uFE8E"}},
    {"alef never joins what follows", {U"\u0627", U"\u0628"}, {U"\uFE8D", U"\uFE8F"}},
    {"three letters that join on both sides",
     {U"\u0628", U"\u0628", U"\u0628"},
     {U"\uFE91", U"\uFE92", U"\uFE90"}},
    {"a space parts letters", {U"\u0628", U" ", U"\u0628"}, {U"\uFE8F", U"", U"\uFE8F"}},
    {"so does a non-joiner", {U"\u0628", U"\u200C", U"\u0628"}, {U"\uFE8F", U"", U"\uFE8F"}},
    {"also in the cell of the letter before it", {U"\u06CC\u200C", U"\u0631"}, {U"\uFBFC\u200C", U"\uFEAD"}},
    {"and behind its marks",
     {U"\u0628", U"\u0628\u064E\u200C", U"\u0628"},
     {U"\uFE91", U"\uFE90\u064E\u200C", U"\uFE8F"}},
    {"a joiner there asks for joined forms on both sides",
     {U"\u0647\u200D", U" ", U"\u0627\u200D", U"\u0647"},
     {U"\uFEEB\u200D", U"", U"\uFE8D\u200D", U"\uFEEA"}},
    {"a joiner and a stroke ask for joined forms", {U"\u200D", U"\u0628", U"\u0640"}, {U"", U"\uFE92", U""}},
    {"marks in cells of their own don't part letters",
     {U"\u0628", U"\u064E", U"\u0628"},
     {U"\uFE91", U"", U"\uFE90"}},
    {"marks stay with their letter", {U"\u0628\u064E", U"\u0628"}, {U"\uFE91\u064E", U"\uFE90"}},
    {"hamza stands alone", {U"\u0628", U"\u0621", U"\u0628"}, {U"\uFE8F", U"\uFE80", U"\uFE8F"}},
    {"lam and alef become one sign", {U"\u0644\u064E", U"\u0627\u0653"}, {U"\uFEFB\u064E\u0653", U" "}},
    {"but not across a non-joiner", {U"\u0644\u200C", U"\u0627"}, {U"\uFEDD\u200C", U"\uFE8D"}},
    {"also after a letter that joins it, and a letter after it stands apart",
     {U"\u0628", U"\u0644", U"\u0627", U"\u0628"},
     {U"\uFE91", U"\uFEFC", U" ", U"\uFE8F"}},
    {"lam at the end", {U"\u0628", U"\u0644"}, {U"\uFE91", U"\uFEDE"}},
    {"a letter without a medial form ends the word",
     {U"\u0628", U"\u06BA", U"\u0628"},
     {U"\uFE91", U"\uFB9F", U"\uFE90"}},
    {"other text", {U"a", U"", U"\u05D0"}, {U"", U"", U""}},
};

TEST(ArabicShapingTest, GivesLettersTheFormThatJoinsTheirNeighbours) {
    for (const ShapingCase& test : shapings) {
        std::vector<TerminalBidi::Cell> cells;
        for (const std::u32string& text : test.cells) cells.push_back({.text = text});
        std::vector<std::u32string> drawn;
        // A cell without a drawn text becomes an empty string here, to match the table.
        for (const auto& text : shapeArabicCells(cells)) drawn.push_back(text.value_or(U""));
        // The lengths must agree too, so a lost or added cell fails the case.
        EXPECT_EQ(drawn, test.drawn) << test.name;
    }
}

} // namespace
} // namespace cobaltine
