/*
 * Edits single lines of cells and compares the outcome with a short text. Besides the characters
 * it checks what a line carries along: semantic marks, the wrap cause, the bidi state, the arena
 * that its packed cells refer to, and the generation by which changes are noticed. lineOf() and
 * text() translate between strings and cells. Several tests change one line step by step, so their
 * later checks depend on the earlier steps.
 */
#include "engine/model/BufferLine.h"
#include "engine/model/Buffer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <string>

namespace cobaltine {
namespace {

// The generation holds two counters in one number: a change of content adds 1 and a change of
// decoration adds 2^40, so a difference tells which kind it was.
constexpr std::uint64_t decoration = std::uint64_t{1} << 40;
using WrapCause = BufferLine::WrapCause;

/// CJK ideographs take two columns.
BufferLine lineOf(std::u32string_view text) {
    // The width has to be known before the line is made: U"ab一" needs 1 + 1 + 2 = 4 columns.
    std::int64_t cols = 0;
    for (const char32_t c : text) cols += c >= 0x4E00 ? 2 : 1;
    BufferLine line(cols);
    std::int64_t column = 0;
    for (const char32_t c : text) {
        const int width = c >= 0x4E00 ? 2 : 1;
        line.setCharData(column, CharData::character(c, width));
        // A wide character owns two cells, and the second is a spacer with no character and no
        // width.
        if (width == 2) line.setCharData(column + 1, CharData::character(0, 0));
        column += width;
    }
    return line;
}

/// With "_" for empty cells.
std::string text(const BufferLine& line) {
    // The spacer is left out, so a wide character takes one place in the text, but two underscores
    // once it is blanked.
    std::string text = line.translateToString({.skipNullCellsFollowingWide = true});
    std::ranges::replace(text, '\0', '_');
    return text;
}

struct EditCase {
    const char* what;
    const char32_t* before;
    bool inserts;
    // Column, count and right margin, which is the last column that moves. With {2, 2, 5} two
    // blanks enter at column 2, c and d move to 4 and 5, e and f drop out, and g and h stay.
    BufferLine::Shift shift;
    const char* after;
};

// A wide character that an edit or the margin splits is blanked on both sides. In "abc一fgh" an
// insertion at 1 would put its halves at 4 and 5, with the margin between them, so column 4 ends
// up empty and f stays at 5.
TEST(BufferLine, InsertsAndDeletesCellsUpToTheMargin) {
    const EditCase cases[] = {
        {"insert", U"abcdefgh", true, {2, 2, 5}, "ab__cdgh"},
        {"insert more than there is room for", U"abcdefgh", true, {2, 99, 5}, "ab____gh"},
        {"insert right of the margin", U"abcdefgh", true, {6, 1, 5}, "abcdefgh"},
        {"insert pushes a wide character over the margin", U"abc一fgh", true, {1, 1, 4}, "a_bc_fgh"},
        {"insert into a wide character", U"a一def", true, {2, 1, 5}, "a___de"},
        {"delete", U"abcdefgh", false, {2, 2, 5}, "abef__gh"},
        {"delete more than there is", U"abcdefgh", false, {2, 99, 5}, "ab____gh"},
        {"delete the end of a wide character", U"a一def", false, {2, 1, 5}, "a_def_"},
        {"delete the start of a wide character", U"a一def", false, {0, 2, 5}, "_def__"},
        {"delete pulls half a wide character from behind the margin", U"abc一f", false, {0, 1, 3}, "bc___f"},
    };
    for (const EditCase& param : cases) {
        SCOPED_TRACE(param.what);
        BufferLine line = lineOf(param.before);
        param.inserts ? line.insertCells(param.shift, {}) : line.deleteCells(param.shift, {});
        EXPECT_EQ(text(line), param.after);
    }
}

TEST(BufferLine, TellsContentFromDecorationByItsGeneration) {
    BufferLine line(10);
    const auto grownBy = [&](auto&& change) {
        const std::uint64_t before = line.generation();
        change();
        return line.generation() - before;
    };
    EXPECT_EQ(grownBy([&] { line.replaceCells({12, 20}, {}); }), 1) << "counted, though nothing was written";
    EXPECT_EQ(grownBy([&] { line.setWrapCause(WrapCause::screenEdge); }), 1);
    // The line is still wrapped, only for another reason, and that does not count as a change.
    EXPECT_EQ(grownBy([&] { line.setWrapCause(WrapCause::soft); }), 0);
    EXPECT_EQ(grownBy([&] { line.setWrapped(true); }), 0);
    EXPECT_EQ(grownBy([&] { line.setBidiState({.boxMirroring = true}); }), 1);
    EXPECT_EQ(grownBy([&] { line.setRenderMode(RenderLineMode::doubleWidth); }), decoration);
    EXPECT_EQ(grownBy([&] { line.addSemanticMark({}); }), decoration);
    EXPECT_EQ(grownBy([&] { line.addSemanticMark({}); }), 0);
    EXPECT_EQ(grownBy([&] { line.rebind(std::make_shared<CellArena>()); }), decoration);
    EXPECT_EQ(grownBy([&] { line.resize(8, {}); }), decoration) << "only empty cells were cut";
    // Now the last column holds text, so cutting it counts as content, unlike the cut before.
    line.setCharData(7, {.code = 'x'});
    EXPECT_EQ(grownBy([&] { line.resize(7, {}); }), 1);
}

TEST(BufferLine, RecyclesIntoABlankLineWhateverWasWritten) {
    BufferLine line(10);
    const PackedCell blue = line.arena()->blankCell({.bg = Attribute::Color::ansi256(4)});
    // Blue comes twice in a row, so the line also has to be cleaned when it is recycled with the
    // fill it already had.
    for (const PackedCell fill : {PackedCell{}, blue, blue, PackedCell{}}) {
        line.setCharData(3, {.code = 'x'});
        line.fill(blue, {5, 7});
        line.setRenderMode(RenderLineMode::doubledTop);
        line.addSemanticMark({});
        line.setSemanticHardContinuationGroup(5);
        line.setBidiState({.boxMirroring = true});
        line.recycle({.fill = fill, .wrap = WrapCause::soft});
        EXPECT_TRUE(std::ranges::all_of(line.cells(), [&](PackedCell cell) { return cell == fill; }));
        EXPECT_TRUE(line.semanticMarks().empty());
        EXPECT_FALSE(line.semanticHardContinuationGroup());
        EXPECT_EQ(line.bidiState(), BidiPresentationState{});
        EXPECT_EQ(line.renderMode(), RenderLineMode::single);
        EXPECT_EQ(line.wrapCause(), WrapCause::soft);
    }
    EXPECT_EQ(line.recycleGeneration(), 4);
}

TEST(BufferLine, MovesMarksWithTheirText) {
    using Kind = SemanticPromptKind;
    BufferLine from(10);
    from.addSemanticMark({Kind::right, 8, 1});
    from.addSemanticMark({Kind::initial, 2, 1});
    from.setSemanticHardContinuationGroup(5);
    BufferLine to(10);
    to.addSemanticMark({Kind::initial, 9, 2});

    // Columns 7 to 9 land on 0 to 2, so the mark at 8 arrives at 1 and leaves its source. The mark
    // at 9 lies outside the target range and stays.
    to.copyFrom(from, {.from = 7, .to = 0, .count = 3});
    EXPECT_THAT(to.semanticMarks(),
                testing::ElementsAre(SemanticMark{Kind::right, 1, 1}, SemanticMark{Kind::initial, 9, 2}));
    EXPECT_THAT(from.semanticMarks(), testing::ElementsAre(SemanticMark{Kind::initial, 2, 1}));
    EXPECT_FALSE(to.semanticHardContinuationGroup()) << "it moves with whole lines only";

    // A copy of the full width replaces all marks of the target and takes the continuation group
    // along, leaving the source with neither.
    to.copyFrom(from, {.count = 10});
    EXPECT_THAT(to.semanticMarks(), testing::ElementsAre(SemanticMark{Kind::initial, 2, 1}));
    EXPECT_TRUE(from.semanticMarks().empty());
    EXPECT_EQ(to.semanticHardContinuationGroup(), 5);
    EXPECT_FALSE(from.semanticHardContinuationGroup());

    // The mark would move to 2 + 3 = 5, past the margin, so it stops at 4.
    to.insertCells({.column = 1, .count = 3, .rightMargin = 4}, {});
    EXPECT_THAT(to.semanticMarks(), testing::ElementsAre(SemanticMark{Kind::initial, 4, 1}));
    to.copyFrom(to, {.from = 4, .to = 0, .count = 2});
    EXPECT_THAT(to.semanticMarks(), testing::ElementsAre(SemanticMark{Kind::initial, 0, 1}));
}

TEST(BufferLine, ForgetsWhatWasPromptAndInput) {
    using enum SemanticContent;
    const SemanticContent before[] = {none,  initialPrompt, rightPrompt, continuationPrompt, secondaryPrompt,
                                      input, output};
    BufferLine line(7);
    for (std::int64_t column = 0; column < 7; ++column)
        line.setCharData(column, {.code = 'x', .semanticContent = before[column]});
    const std::uint64_t generation = line.generation();
    line.clearPromptAndInputSemantics();
    // Only the output in the last column keeps its meaning; the characters themselves stay in
    // every column.
    for (std::int64_t column = 0; column < 7; ++column)
        EXPECT_EQ(line.charData(column),
                  (CharData{.code = 'x', .semanticContent = column == 6 ? output : none}));
    EXPECT_NE(line.generation(), generation);
}

TEST(BufferLine, KeepsItsLookInAnotherArena) {
    BufferLine line(3, CharData{.attribute = {.style = CharacterStyle::inverse}});
    line.setCharData(1, {.code = 'x', .attribute = {.fg = Attribute::Color::ansi256(1)}});
    const CharData blank = line.charData(0);
    const CharData letter = line.charData(1);

    const auto arena = std::make_shared<CellArena>();
    (void)arena->internAttribute({.style = CharacterStyle::dim}); // so that the numbers differ
    // Packed cells hold numbers that mean something only in their own arena, so rebinding has to
    // translate them, and the tail blank cell with them.
    line.rebind(arena);
    EXPECT_EQ(line.charData(0), blank);
    EXPECT_EQ(line.charData(1), letter);
    EXPECT_EQ(line.tailBlankCell(), line[2]);

    BufferLine other(3);
    other.copyFrom(line);
    EXPECT_EQ(other.charData(1), letter);
    BufferLine moved(3);
    // A partial copy leaves the rest of the target as it was, so the copied cell has to fit in
    // with cells that did not come from the same line.
    moved.copyFrom(line, {.from = 1, .to = 0, .count = 1});
    EXPECT_EQ(moved.charData(0), letter);
}

TEST(BufferLine, IsPicturedForDrawing) {
    BufferLine line = lineOf(U"ab一");
    line.addSemanticMark({});
    const auto arena = line.arena()->makeSnapshotCopy();
    BufferLine picture(1);
    // The picture begins with one column and takes over the width along with the cells, which it
    // reads through the copied arena instead of the live one.
    picture.copySnapshot(line, arena);
    EXPECT_EQ(text(picture), "ab一");
    EXPECT_EQ(picture.arena(), arena);
    EXPECT_TRUE(picture.semanticMarks().empty());
}

} // namespace
} // namespace cobaltine
