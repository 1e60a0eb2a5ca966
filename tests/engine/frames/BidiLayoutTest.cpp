/*
 * Feeds text and escape sequences to a framed terminal and checks in which column each character
 * is shown. Most tests compare whole rows through shownRows, which prepares a frame and then reads
 * the snapshot; the others ask the frame's cursor or the owner's column and layout lookups.
 * Without other dimensions the screen has ten columns, so a right-to-left row of one-column
 * characters shows logical column n at 9 - n.
 */
#include "tests/engine/frames/FrameFixture.h"

namespace cobaltine {

namespace {

/// The rows as people see them, from the left edge on. A row with a layout begins with "<" or ">".
std::vector<std::string> shownRows(FramedTerminal& framed) {
    std::vector<std::string> rows;
    framed.frame();
    framed.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
        for (const auto& row : snapshot.rows) {
            // No sign is put before such a row, so the expected texts also tell a missing layout
            // from one that runs left to right.
            if (!row->bidiLayout) {
                rows.push_back(FramedTerminal::textOf(*row, snapshot.cols));
                continue;
            }
            std::string text = row->bidiLayout->baseDirection == BidiDirection::rightToLeft ? "<" : ">";
            // The walk is in visual order, but a cell without a display text of its own is looked
            // up by its logical column.
            for (const BidiCell& cell : row->bidiLayout->visualCells)
                text += cellText(cell.display.empty() ? row->text(cell.logicalCol) : cell.display);
            // Blanks on the left stay, as they show that the text sits at the right edge.
            text.erase(text.find_last_not_of(' ') + 1);
            rows.push_back(text);
        }
    });
    while (!rows.empty() && rows.back().empty()) rows.pop_back();
    // Blank rows above the last text are kept, so an index here is still the row on the screen.
    return rows;
}

TEST(BidiLayout, ShowsTextAsPeopleReadIt) {
    struct Case {
        const char* name;
        std::string_view input;
        std::vector<std::string> rows;
    };
    // The blanks count: "שלום ab" fills seven of ten columns, so three come first. The
    // double-width row has five columns, so two letters leave three. In the last case only the
    // second row is reversed cell by cell, with its bracket mirrored, while the row it runs on
    // into still follows its letters.
    const Case cases[] = {
        {"Latin text needs no order", "abc (1)", {"abc (1)"}},
        {"Hebrew begins at the right edge", "שלום ab", {"<   ab םולש"}},
        {"within Latin text it is turned around", "ab שלום", {">ab םולש"}},
        {"brackets open to the other side", "אב(ג)", {"<     (ג)בא"}},
        {"a text goes on over the edge of the screen", "אבגדהוזחטיab", {"<יטחזוהדגבא", "<        ab"}},
        {"wide characters keep both columns", "אב漢", {"<      漢בא"}},
        {"Arabic letters are joined, also over the edge", "ab       بب", {">ab       ﺑ", ">ﺐ"}},
        {"LAM and ALEF share a sign", "لا", {"<         ﻻ"}},
        {"mathematical letters keep their order", "א𝐀𝐁𝟎", {"<      𝐀𝐁𝟎א"}},
        {"a row of double width has half of the columns", "\x1b#6אב", {"<   בא"}},
        {"a program may order its text itself", "\x1b[8l\x1b[2 k(ab", {"<       ba)"}},
        {"and so from left to right", "\x1b[8l\x1b[1 kאב", {"אב"}},
        {"also of one row within a text",
         "\x1b[2;1H(bcdefghijאב cd\x1b[8l\x1b[2 k\x1b[H\n",
         {"", "<jihgfedcb)", "<     cd בא"}},
    };
    for (const Case& expected : cases) {
        // Each case needs a fresh terminal, because modes such as the one set by \x1b[8l would
        // last into the next.
        FramedTerminal framed;
        framed.feed(expected.input);
        EXPECT_EQ(shownRows(framed), expected.rows) << expected.name;
    }
}

TEST(BidiLayout, PutsTheCursorOnItsCharacter) {
    FramedTerminal framed;
    framed.feed("אבג\x1b[D");
    const std::optional<PreparedFrame> frame = framed.frame();
    ASSERT_TRUE(frame && frame->cursor);
    // Three letters leave the cursor in column 3 and the sequence moves it back to 2, which is
    // shown at 9 - 2 = 7.
    EXPECT_EQ(frame->cursor->logicalCol, 2);
    EXPECT_EQ(frame->cursor->visualCol, 7);
    EXPECT_EQ(framed.owner.visualColumn(0, 0), 9);
    // Row 1 is blank and has no layout to give a column.
    EXPECT_EQ(framed.owner.visualColumn(1, 0), std::nullopt);
}

TEST(BidiLayout, AnswersForTheTextOfThisMoment) {
    FramedTerminal framed;
    // This frame comes before the text and none follows, so the lookups below can't be answered
    // from a prepared frame.
    framed.frame();
    framed.feed("אב");
    EXPECT_EQ(framed.owner.rowLayout(1), nullptr);
    EXPECT_EQ(framed.owner.rowLayout(99), nullptr);
    const std::shared_ptr<const BidiRowLayout> layout = framed.owner.rowLayout(0);
    ASSERT_TRUE(layout);
    EXPECT_EQ(layout->visualToLogicalCol[8], 1);
}

TEST(BidiLayout, FollowsTheWholeParagraph) {
    FramedTerminal framed;
    framed.feed("abcdefghijklmno");
    EXPECT_EQ(shownRows(framed), (std::vector<std::string>{"abcdefghij", "klmno"}));
    // Replacing the first letter turns both rows, as the second continues the same paragraph.
    framed.feed("\x1b[Hא");
    EXPECT_EQ(shownRows(framed), (std::vector<std::string>{"<bcdefghijא", "<     klmno"}));

    // Also of what has left the view.
    framed.feed("\x1b[4;1H\n");
    EXPECT_EQ(shownRows(framed), (std::vector<std::string>{"<     klmno"}));

    // With a limit of one row, klmno is judged by its own letters and needs no layout any more.
    framed.owner.setMaximumBidiParagraphRows(1);
    EXPECT_EQ(shownRows(framed), (std::vector<std::string>{"klmno"}));
    framed.owner.setMaximumBidiParagraphRows(0); // counts as 1
    framed.feed("\x1b[3;1Hא");
    EXPECT_EQ(shownRows(framed), (std::vector<std::string>{"klmno", "", "<         א"}));

    // Nothing is fed in between: the policy alone takes the layout away from the same text.
    framed.view.bidiHostPolicy = BidiHostPolicy::legacyLeftToRight;
    EXPECT_EQ(shownRows(framed), (std::vector<std::string>{"klmno", "", "א"}));
}

TEST(BidiLayout, TakesSeparatorsAndManyBracketsAsText) {
    FramedTerminal framed({.cols = 300, .rows = 100});
    framed.feed("אa b" + std::string(25'000, '('));
    // Column 2 is the blank between a and b. It becomes a paragraph separator, which must not end
    // the paragraph.
    framed.withTerminal([](Terminal& terminal) { // only a host can put it there
        terminal.buffer().lines()[0].setCharData(2, CharData::character(0x2029, 1));
    });
    const std::vector<std::string> rows = shownRows(framed);
    // 4 + 25,000 characters at 300 to a row fill 83 rows and part of another.
    ASSERT_EQ(rows.size(), 84U);
    EXPECT_TRUE(rows[0].starts_with("<))))")) << rows[0];
    // From the right edge come the Hebrew letter, then a, separator and b in their own order, then
    // the mirrored brackets. The literal is split because the b would otherwise be read as another
    // hex digit of \xA9.
    EXPECT_TRUE(rows[0].ends_with(")a\xE2\x80\xA9"
                                  "bא"))
        << rows[0];
}

} // namespace

} // namespace cobaltine
