/*
 * Checks the geometry of a selection: which columns of a row it covers, which end stays fixed when
 * it is extended, and how it follows rows that move. Each test builds a service on a screen,
 * selects by cell positions, and then extends the selection or reports a scroll or a set of row
 * moves to it. The result is read back as a column range for one row or as the pair of start and
 * end. A selection that cannot follow its text as a whole is expected to become inactive.
 */
#include "engine/selection/SelectionService.h"

#include "tests/engine/terminal/ScreenFixture.h"

namespace cobaltine {

namespace {

constexpr Terminal::Size size{.cols = 80, .rows = 24};

using Range = std::pair<Position, Position>;
// The ends come in the order of selecting, not of the text, so the start may lie behind the end.
Range range(const SelectionService& selection) {
    return {selection.start(), selection.end()};
}

// Ranges exclude their end, so {5, 80} reaches through column 79. A drag to column 79 includes
// that cell, as there is no cell edge further right to point at. Starting there and dragging back
// within the row leaves it out, giving {5, 79}, but over several rows it is covered in either
// direction. A row that the drag has only reached at column 0 has no range.
TEST(SelectionService, SelectsFromOneCellEdgeToAnother) {
    struct Case {
        const char* name;
        Position from, to;
        std::int64_t row;
        std::optional<ColumnRange> columns;
    };
    const Case cases[] = {
        {"within a row", {5, 3}, {10, 3}, 3, ColumnRange{5, 10}},
        {"the same backwards", {10, 3}, {5, 3}, 3, ColumnRange{5, 10}},
        {"to the last column, which belongs to it", {5, 3}, {79, 3}, 3, ColumnRange{5, 80}},
        {"from the last column, which does not", {79, 3}, {5, 3}, 3, ColumnRange{5, 79}},
        {"the first of several rows", {5, 3}, {79, 5}, 3, ColumnRange{5, 80}},
        {"a row between", {5, 3}, {79, 5}, 4, ColumnRange{0, 80}},
        {"the last of several rows", {5, 3}, {79, 5}, 5, ColumnRange{0, 80}},
        {"the last row, backwards", {79, 5}, {5, 3}, 5, ColumnRange{0, 80}},
        {"a row outside", {5, 3}, {79, 5}, 6, {}},
        {"nothing", {5, 3}, {5, 3}, 3, {}},
        {"nothing on a last row that has just been reached", {5, 3}, {0, 4}, 4, {}},
    };
    Screen screen(size);
    SelectionService selection(*screen);
    for (const Case& expected : cases) {
        selection.startSelection(expected.from);
        selection.dragExtend(expected.to);
        EXPECT_EQ(selection.selectedColumns(expected.row, 80), expected.columns) << expected.name;
    }
}

TEST(SelectionService, AnExactEndOnTheLastColumnLeavesItOut) {
    Screen screen(size);
    SelectionService selection(*screen);
    // Unlike a drag, this takes the end as given: 79 excludes the last column and 80 includes it.
    selection.selectExactly({5, 3}, {79, 3});
    EXPECT_EQ(selection.selectedColumns(3, 80), (ColumnRange{5, 79}));
    selection.selectExactly({5, 3}, {80, 3});
    EXPECT_EQ(selection.selectedColumns(3, 80), (ColumnRange{5, 80}));

    // Also while it grows at its other end, until the user points elsewhere.
    selection.selectExactly({5, 3}, {79, 3});
    // Extends the start upwards. Row 3 is now covered from column 0, but its exact end at 79
    // stays.
    selection.shiftExtend({2, 2});
    EXPECT_EQ(selection.selectedColumns(3, 80), (ColumnRange{0, 79}));
    // This moves the end itself, so the rule for pointing applies again and column 79 is included.
    selection.shiftExtend({79, 4});
    EXPECT_EQ(selection.selectedColumns(4, 80), (ColumnRange{0, 80}));
}

TEST(SelectionService, ShiftClicksTurnASelectionRoundItsFixedEnd) {
    Screen screen(size);
    SelectionService selection(*screen);
    selection.setSelection({2, 3}, {10, 3});
    selection.shiftExtend({7, 3});
    EXPECT_EQ(range(selection), Range({2, 3}, {7, 3}));
    // Column 1 lies before the whole selection from 2 to 7, so its far end at 7 becomes the fixed
    // one and the start is now behind the end.
    selection.shiftExtend({1, 3});
    EXPECT_EQ(range(selection), Range({7, 3}, {1, 3}));

    selection.startBlockSelection({2, 3});
    selection.dragExtend({10, 9});
    // For a block, column and row are settled separately: column 2 and row 9 stay fixed, which
    // makes {2, 9} the new start although no click was ever there.
    selection.shiftExtend({9, 4});
    EXPECT_EQ(range(selection), Range({2, 9}, {9, 4}));
    EXPECT_EQ(selection.selectedColumns(6, 80), (ColumnRange{2, 9}));
}

// A positive delta moves the text up, so rows 5 and 6 become 4 and 5, and -2 moves them to 7 and
// 8. The bottom row belongs to the region. A selection outside the region stays as it is, one that
// lies partly in it ends, and so does one whose first row is pushed out at the top.
TEST(SelectionService, FollowsTheTextThatScrollsInARegion) {
    struct Case {
        const char* name;
        Range selected;
        CellArea region;
        std::int64_t delta;
        std::optional<Range> after;
    };
    const Case cases[] = {
        {"inside", {{3, 5}, {4, 6}}, {.top = 0, .bottom = 23}, 1, Range{{3, 4}, {4, 5}}},
        {"inside, down", {{3, 5}, {4, 6}}, {.top = 0, .bottom = 23}, -2, Range{{3, 7}, {4, 8}}},
        {"pushed out", {{3, 0}, {4, 6}}, {.top = 0, .bottom = 23}, 1, {}},
        {"across the edge", {{3, 5}, {4, 6}}, {.top = 6, .bottom = 23}, 1, {}},
        {"below", {{3, 5}, {4, 6}}, {.top = 0, .bottom = 4}, 1, Range{{3, 5}, {4, 6}}},
    };
    for (const Case& expected : cases) {
        Screen screen(size);
        SelectionService selection(*screen);
        selection.setSelection(expected.selected.first, expected.selected.second);
        selection.adjustForRegionScroll(expected.region.top, expected.region.bottom, expected.delta);
        EXPECT_EQ(selection.isActive(), expected.after.has_value()) << expected.name;
        if (expected.after) EXPECT_EQ(range(selection), *expected.after) << expected.name;
    }
}

TEST(SelectionService, FollowsItsRowsOnlyTogether) {
    struct Case {
        const char* name;
        // Each move names a first and a last row, both included, and a shift that is empty if the
        // rows are gone. Rows not named stay where they are, so moving 5 and 7 by 2 without 6
        // tears the selection apart.
        std::vector<RowMove> moves;
        std::optional<std::int64_t> firstRow;
    };
    // Rows 5 to 7 are selected.
    const Case cases[] = {
        {"the oldest line is gone", {{0, 0, {}}, {1, 23, -1}}, 4},
        {"rows elsewhere moved", {{0, 4, 3}, {8, 23, {}}}, 5},
        {"one of them is gone", {{6, 6, {}}}, {}},
        {"some stayed", {{6, 23, 1}}, {}},
        {"the middle one moved alone", {{5, 5, 2}, {7, 7, 2}}, {}},
        {"each line moved by itself, and all alike", {{5, 5, 2}, {6, 6, 2}, {7, 7, 2}}, 7},
        {"lines between them are new", {{5, 5, 2}, {6, 6, 2}, {7, 7, 3}}, {}},
    };
    for (const Case& expected : cases) {
        Screen screen(size);
        SelectionService selection(*screen);
        selection.selectRows(5, 7);
        selection.rowsMoved(screen->buffer(), expected.moves);
        EXPECT_EQ(selection.isActive(), expected.firstRow.has_value()) << expected.name;
        if (expected.firstRow) EXPECT_EQ(selection.start().row, *expected.firstRow) << expected.name;
    }
}

TEST(SelectionService, IsQuietWhileNothingIsSelected) {
    Screen screen(size);
    SelectionService selection(*screen);
    const std::uint64_t revision = selection.revision();
    selection.selectNone();
    EXPECT_EQ(selection.revision(), revision);
    // The pivot outlasts selectNone and is cleared only by setActive(false).
    EXPECT_EQ(selection.pivot, Position{});
    selection.setActive(false);
    EXPECT_EQ(selection.pivot, std::nullopt);
}

} // namespace

} // namespace cobaltine
