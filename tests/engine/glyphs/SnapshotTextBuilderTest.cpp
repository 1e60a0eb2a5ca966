/*
 * Feeds text with escape sequences to a small terminal, has the builder turn the first row of its
 * snapshot into line segments, and compares these with what is expected. A row breaks into
 * segments where the look or the width of its characters changes, and box drawings, blocks and
 * separators leave the text for lists of their own. Most tests set the view, selection or search
 * between two calls of built(), which takes a new frame each time, so that the same text is seen
 * under both settings.
 */
#include "engine/glyphs/SnapshotTextBuilder.h"

#include "platform/Text.h"
#include "tests/engine/frames/FrameFixture.h"

#include <gtest/gtest.h>

#include <string>

namespace cobaltine {

namespace {

/// The first row of a screen as its segments: "0-3 abc|3-5 日". Marks and selectors show as they are.
class BuiltRow : public FramedTerminal {
  public:
    explicit BuiltRow(FrameTerminalSize size = {.cols = 10, .rows = 2}) : FramedTerminal(size) {}

    // Column and endColumn count cells, while begin and end count UTF-16 units of the line's text.
    // The two part ways at wide characters and marks, so the text is cut by units and only then
    // turned into UTF-8.
    std::string segments() {
        const LineSegments line = built();
        std::string result;
        for (const ViewLineSegment& segment : line.segments) {
            if (!result.empty()) result += '|';
            result += std::to_string(segment.column) + "-" + std::to_string(segment.endColumn) + " " +
                      platform::utf8FromUtf16(
                          std::u16string_view(line.text).substr(segment.begin, segment.end - segment.begin));
        }
        return result;
    }

    LineSegments built() {
        frame();
        LineSegments line;
        // The snapshot is handed to the callback alone, so the line is filled in there and carried
        // out by reference.
        owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
            builder.buildLineSegments(*snapshot.rows[0], snapshot.firstRow, *snapshot.renderContext, line);
        });
        return line;
    }

    SnapshotTextBuilder builder;
};

struct SegmentCase {
    const char* what;
    const char* text;
    const char* segments;
};

// The expected text goes on to column 10, with one blank for each empty cell. In the last two rows
// the text runs from the right edge: the first letter stands in column 9 and the second in column
// 8. The Arabic pair comes out as a final and an initial form, each in a segment of its own.
const SegmentCase rows[] = {
    {"a blank row", "", "0-10           "},
    {"cells of one look", "abc", "0-10 abc       "},
    {"another look", "a\x1b[1mb\x1b[mc", "0-1 a|1-2 b|2-10 c       "},
    {"the same look set anew", "a\x1b[1m\x1b[22mb", "0-10 ab        "},
    {"wide characters", "a日本b", "0-1 a|1-5 日本|5-10 b    "},
    {"a letter with marks", "e\u0301\u0323x", "0-10 e\u0301\u0323x        "},
    {"a sign that stays black and white", "☺x", "0-10 ☺\uFE0Ex        "},
    {"but not when it is hidden", "\x1b[8m☺\x1b[mx", "0-1  |1-10 x        "},
    {"a shape leaves a blank", "a│b", "0-10 a b       "},
    {"a right-to-left word", "\u05D0\u05D1", "0-10         \u05D1\u05D0"},
    {"Arabic letters stand alone", "\u0628\u062A", "0-8         |8-9 \uFE96|9-10 \uFE91"},
};

TEST(SnapshotTextBuilder, DividesARowByLookAndWidth) {
    for (const SegmentCase& row : rows) {
        BuiltRow built;
        built.feed(row.text);
        EXPECT_EQ(built.segments(), row.segments) << row.what;
    }
}

TEST(SnapshotTextBuilder, TellsTheCellOfEveryUnitOfText) {
    BuiltRow built({.cols = 6, .rows = 2});
    built.feed("a日e\u0301😀");
    // One entry for each UTF-16 unit: 日 takes columns 1 and 2 but is a single unit, the mark
    // shares column 3 with its letter, and the emoji is a surrogate pair, which gives column 4
    // twice.
    EXPECT_EQ(built.built().columns, (std::vector<std::int32_t>{0, 1, 3, 3, 4, 4}));
}

TEST(SnapshotTextBuilder, DrawsNoEndlessPileOfMarks) {
    BuiltRow built;
    std::string pile = "a";
    for (int i = 0; i < 40; ++i) pile += "\u0301";
    built.feed(pile);
    // Of the 40 marks 15 are kept, which makes 16 units in column 0 together with the letter.
    EXPECT_EQ(std::ranges::count(built.built().columns, 0), 16);
}

TEST(SnapshotTextBuilder, MakesShapesOfBoxesBlocksAndSeparators) {
    BuiltRow built;
    built.feed("\x1b[38;2;255;0;0m─\x1b[m█\uE0B0");
    const LineSegments line = built.built();
    ASSERT_EQ(line.boxDrawings.size(), 1U);
    EXPECT_EQ(line.boxDrawings[0].codePoint, U'─');
    EXPECT_EQ(line.boxDrawings[0].foregroundColor, (platform::Color{1, 0, 0}));
    ASSERT_EQ(line.blockElements.size(), 1U);
    EXPECT_EQ(line.blockElements[0].column, 1);
    ASSERT_EQ(line.powerlineGlyphs.size(), 1U);
    EXPECT_EQ(line.powerlineGlyphs[0].column, 2);

    // Without shapes of their own the same characters stay in the text. The line still breaks
    // after column 0, where the red ends.
    built.view.customBlockGlyphs = false;
    EXPECT_EQ(built.segments(), "0-1 ─|1-10 █\uE0B0       ");
    built.view.minimumContrastRatio = 2;
    EXPECT_EQ(built.segments(), "0-1 ─|1-3 █\uE0B0|3-10        ") << "a higher contrast is for text only";
}

/// Columns whose background isn't the view's.
std::string filledColumns(const LineSegments& line) {
    // Writes one sign per cell rather than per segment: a visible background from column 1 to 4
    // gives "xxx".
    std::string columns;
    for (const ViewLineSegment& segment : line.segments)
        columns.append(static_cast<std::size_t>(segment.endColumn - segment.column),
                       segment.look.background.isVisible() ? 'x' : '.');
    return columns;
}

TEST(SnapshotTextBuilder, LaysSelectionAndMatchesOverTheCells) {
    BuiltRow built;
    built.feed("ab cd ab");
    // The end is exclusive: columns 1, 2 and 3 are selected, and 4 is not.
    built.withTerminal([&](Terminal&) { built.selection->selectExactly({1, 0}, {4, 0}); });
    EXPECT_EQ(filledColumns(built.built()), ".xxx......");

    built.withTerminal([&](Terminal&) {
        // The selection has to go first, or its cells would count as filled along with the
        // matches.
        built.selection->selectNone();
        // An hour is more than any run takes, so the result doesn't hang on how fast the machine
        // is.
        built.search->engine().visibleMatchTimeLimit = std::chrono::hours(1);
        built.search->highlightPatterns[SearchHighlightOwner::host] = {.term = "ab", .options = {}};
    });
    built.view.highlightsAllSearchMatches = true;
    EXPECT_EQ(filledColumns(built.built()), "xx....xx..");
}

TEST(SnapshotTextBuilder, FindsMatchesInTextThatRunsBackwards) {
    BuiltRow built;
    built.feed("\u05D0\u05D1 \u05D2\u05D3 \u05D0\u05D1");
    built.withTerminal([&](Terminal&) {
        built.search->engine().visibleMatchTimeLimit = std::chrono::hours(1);
        built.search->highlightPatterns[SearchHighlightOwner::host] = {.term = "\u05D0\u05D1", .options = {}};
    });
    built.view.highlightsAllSearchMatches = true;
    // The eight characters fill columns 9 down to 2. The first match is in columns 9 and 8, the
    // last one in 3 and 2.
    EXPECT_EQ(filledColumns(built.built()), "..xx....xx");
}

/// Has a glyph for one character.
struct Host final : TerminalGlyphFallbackProvider {
    std::optional<TerminalGlyphPlacementPolicy> placementPolicy(char32_t character) const override {
        // The letter a is offered too, although the view's font has it: only so can the test tell
        // that the host is asked second.
        if (character != U'\uF000' && character != U'a') return std::nullopt;
        return TerminalGlyphPlacementPolicy{};
    }
    std::optional<platform::Font> fallbackFont(double pointSize) const override {
        return platform::Font::named("DejaVu Sans", pointSize);
    }
    std::int64_t revision() const override { return 0; }
};

TEST(SnapshotTextBuilder, TakesAHostsGlyphOnlyWhereTheViewsFontHasNone) {
    BuiltRow built({.cols = 3, .rows = 2});
    built.view.glyphFallbackProvider = std::make_shared<Host>();
    built.feed("a\uF000b");
    const LineSegments line = built.built();
    // Each character stands alone, since the middle one differs in font and policy from both its
    // neighbours. Three columns leave no room for a segment of blanks at the end.
    ASSERT_EQ(line.segments.size(), 3U);
    EXPECT_FALSE(line.segments[0].policy);
    EXPECT_TRUE(line.segments[1].policy);
    EXPECT_EQ(line.segments[1].look.font.family(), "DejaVu Sans");
    EXPECT_FALSE(line.segments[2].policy);
}

} // namespace

} // namespace cobaltine
