/*
 * Checks how SemanticPrompts keeps track of a prompt while its line scrolls, is copied, is cleared
 * or is laid out anew at another width. The fixture starts with one screen of empty rows; a test
 * marks prompts by row, moves the lines through the buffer and then asks the prompts where things
 * are now. Rows are indexes into buffer.lines().
 */
#include "engine/model/Buffer.h"
#include "tests/engine/model/Typist.h"

#include <gtest/gtest.h>

namespace cobaltine {
namespace {

using Kind = SemanticPromptKind;

class SemanticPromptsTest : public testing::Test {
  protected:
    // The rows have to exist before a test can mark them or write in them. The cursor goes to the
    // top because Typist writes from there.
    SemanticPromptsTest() {
        buffer.fillViewportRows();
        buffer.setY(0);
    }
    // Begins a new group, so two calls make two separate prompts. A test that wants a further mark
    // in the same group calls addMark itself.
    void prompt(std::int64_t row, Kind kind = Kind::initial) {
        prompts.beginGroup(row);
        prompts.addMark(kind, row, 0);
    }
    // Tags the single cell in column 3, which is enough for the row to count in commandOutputRows.
    void output(std::int64_t row) {
        *buffer.lines()[row].edit({3, 4}) = PackedCell::decorated({.content = SemanticContent::output});
    }

    Buffer buffer{{.cols = 10, .rows = 12}, {.scrollback = 20}};
    // Refers into buffer, so it has to be declared after it.
    SemanticPrompts& prompts = buffer.semantics;
};

TEST_F(SemanticPromptsTest, FindsThePromptWhereverItMoves) {
    prompt(5);
    prompts.input = SemanticInputState::prompt;
    EXPECT_EQ(prompts.startRow(), 5);
    EXPECT_TRUE(prompts.isActiveStartRow(5));

    // Two scrolls of all twelve rows carry the prompt from row 5 to row 3.
    buffer.lines().scrollUp({0, 11}, {});
    buffer.lines().scrollUp({0, 11}, {});
    EXPECT_EQ(prompts.startRow(), 3);

    // Its text is moved to another line, as a scroll between margins does.
    buffer.lines()[2].copyFrom(buffer.lines()[3], {.count = 5});
    EXPECT_EQ(prompts.activeOrigin(), (Position{0, 2}));
    prompts.input = SemanticInputState::submitted;
    // The mark is still where it was; the input state alone ends the row's active role.
    EXPECT_FALSE(prompts.isActiveStartRow(2));

    // Within rows 0 to 2 the prompt moves up to row 1, then to row 0, then out, so no start row is
    // left.
    buffer.lines().scrollUp({0, 2}, {});
    buffer.lines().scrollUp({0, 2}, {});
    buffer.lines().scrollUp({0, 2}, {});
    EXPECT_FALSE(prompts.startRow()) << "the line was blanked";
}

TEST_F(SemanticPromptsTest, KeepsThePromptsBeginningWhenMarksMeet) {
    prompt(1);
    prompt(2);
    prompts.addMark(Kind::initial, 1, 8); // of the same group, so that only the line tells them apart
    // Row 1 now has the beginning that came from row 2 at column 0, beside its own mark of the
    // same group at column 8. The origin has to be the former.
    buffer.lines()[1].copyFrom(buffer.lines()[2], {.count = 5});
    EXPECT_EQ(prompts.activeOrigin(), (Position{0, 1}));
}

TEST_F(SemanticPromptsTest, TellsWhichRowsBelongToAPrompt) {
    prompt(2);
    // Rows 3 and 5 continue the prompt because they are wrapped, row 4 because it carries the
    // group's number. Rows 6 and 9 carry another number and belong to nothing.
    buffer.lines()[3].setWrapCause(BufferLine::WrapCause::soft);
    buffer.lines()[4].setSemanticHardContinuationGroup(prompts.activeGroup());
    buffer.lines()[5].setWrapCause(BufferLine::WrapCause::screenEdge);
    buffer.lines()[6].setSemanticHardContinuationGroup(prompts.activeGroup() + 1);
    prompts.addMark(Kind::secondary, 8, 3);
    buffer.lines()[9].setSemanticHardContinuationGroup(prompts.activeGroup() + 1);

    const std::optional<Kind> expected[] = {{},
                                            {},
                                            Kind::initial,
                                            Kind::continuation,
                                            Kind::continuation,
                                            Kind::continuation,
                                            {},
                                            {},
                                            Kind::continuation,
                                            {}};
    for (std::int64_t row = 0; row < std::ssize(expected); ++row)
        EXPECT_EQ(prompts.rowKind(row), expected[row]) << "row " << row;
    EXPECT_TRUE(prompts.belongsToActiveGroup(4));
    // Row 3 continues by its wrap and stores no group, which is what this question is about.
    EXPECT_FALSE(prompts.belongsToActiveGroup(3));
    // A row beyond the buffer gives an empty answer.
    EXPECT_FALSE(prompts.rowKind(99));
}

TEST_F(SemanticPromptsTest, FindsTheOutputOfACommand) {
    prompt(1);
    output(2);
    output(4);
    prompt(6);
    // The range runs from the first to the last tagged row, so row 3 lies inside though it has no
    // output.
    EXPECT_EQ(prompts.commandOutputRows(1), (RowRange{2, 4}));
    EXPECT_EQ(prompts.commandOutputRows(), (RowRange{2, 4})) << "the last command gave none";
    EXPECT_FALSE(prompts.commandOutputRows(6));
    EXPECT_FALSE(prompts.commandOutputRows(2)) << "no prompt there";
    output(7);
    EXPECT_EQ(prompts.commandOutputRows(), (RowRange{7, 7}));
}

TEST_F(SemanticPromptsTest, NumbersPromptsAnewAfterAReset) {
    // Row 99 does not exist, so no number is used up and the next two prompts get 1 and 2.
    prompts.beginGroup(99);
    EXPECT_EQ(prompts.activeGroup(), 0);
    prompt(0);
    prompt(1);
    EXPECT_EQ(prompts.activeGroup(), 2);
    buffer.clear();
    buffer.fillViewportRows();
    prompt(0);
    EXPECT_EQ(prompts.activeGroup(), 1);
}

TEST_F(SemanticPromptsTest, MovesWithTextThatIsLaidOutAnew) {
    Typist typist(buffer);
    // Ten columns give the rows "0123456789", "abcde", "$ ls", an empty one and "end".
    typist.type(U"0123456789abcde\n$ ls\n\nend");
    prompt(2);
    prompts.addMark(Kind::right, 1, 3);
    buffer.resize({20, 12});
    EXPECT_EQ(prompts.startRow(), 1);
    // The mark at column 3 of the wrapped row was 10 + 3 = 13 columns into its text.
    EXPECT_EQ(prompts.anchors(0), (std::vector<SemanticPromptAnchor>{{{13, 0}, Kind::right}}));
    buffer.resize({7, 12});
    EXPECT_EQ(prompts.startRow(), 3);
    // At seven columns, 13 = 1 * 7 + 6 puts the mark in row 1 at column 6, and the first text
    // takes rows 0 to 2.
    EXPECT_EQ(prompts.anchors(1), (std::vector<SemanticPromptAnchor>{{{6, 1}, Kind::right}}));
}

TEST_F(SemanticPromptsTest, KeepsThePromptsBeginningWhenItsLineJoinsAnother) {
    Typist(buffer).type(U"no newline$ cat <<.\n> text\n.\nend");
    prompt(0);
    prompt(1); // where the text above only wrapped
    prompts.addMark(Kind::secondary, 2, 0);
    buffer.resize({20, 12});
    // "no newline" fills ten columns, so the second prompt lands at column 10 of the joined line,
    // behind the first group's mark at column 0.
    EXPECT_EQ(prompts.activeOrigin(), (Position{10, 0}));
}

} // namespace
} // namespace cobaltine
