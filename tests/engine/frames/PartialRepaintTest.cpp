/*
 * Checks at random that painting only the regions named by prepared frames gives the same picture
 * as painting the whole screen. Commotion changes the terminal, the selection or the view; the
 * frame that follows names a region, and one StandInPainter repaints just those rows while a new
 * one paints them all. The first keeps its old rows between frames, so a changed row that no
 * region names shows up as a difference.
 */
#include "engine/glyphs/CellAttributes.h"
#include "tests/engine/frames/FrameFixture.h"

#include <random>

namespace cobaltine {

namespace {

/// Paints rows as text that names everything a person could see of them.
class StandInPainter {
  public:
    void paint(const TerminalSnapshot& snapshot, std::int64_t first, std::int64_t last) {
        // Rows outside the given range keep their earlier picture, which is how a missed repaint
        // becomes visible.
        rows_.resize(static_cast<std::size_t>(snapshot.rowCount));
        for (std::int64_t row = first; row <= last; ++row)
            rows_[static_cast<std::size_t>(row)] = picture(snapshot, row);
    }
    const std::vector<std::string>& rows() const { return rows_; }

  private:
    static std::string picture(const TerminalSnapshot& snapshot, std::int64_t screenRow) {
        // The selection and the rows are found by absolute row, but the search matches by row on
        // the screen.
        const std::int64_t absoluteRow = snapshot.firstRow + screenRow;
        const TerminalSnapshot::Row* row = snapshot.row(absoluteRow);
        if (!row) return "nothing";
        const SnapshotRenderContext& context = *snapshot.renderContext;
        std::string picture = row->line.renderMode() == RenderLineMode::single ? "" : "large ";
        if (const auto selected = context.selection.columns(absoluteRow))
            addRange(picture, "selected", *selected);
        // The list of matches may be shorter than the screen.
        if (screenRow < std::ssize(context.searchMatchRows))
            for (const ColumnRange& match : context.searchMatchRows[static_cast<std::size_t>(screenRow)])
                addRange(picture, "found", match);
        // Cells of a row with a layout are taken in visual order, so a change of order alone
        // alters the picture. The loop below has the layout in its condition and runs just for
        // rows without one.
        if (row->bidiLayout)
            for (const BidiCell& cell : row->bidiLayout->visualCells)
                addCell(picture, *row, cell.logicalCol, context, cell.display);
        for (std::int64_t column = 0; column < snapshot.cols && !row->bidiLayout; ++column)
            addCell(picture, *row, column, context, {});
        return picture;
    }
    static void addRange(std::string& picture, std::string_view name, ColumnRange range) {
        picture += std::string(name) + std::to_string(range.start) + "-" + std::to_string(range.end) + " ";
    }
    static void addCell(std::string& picture, const TerminalSnapshot::Row& row, std::int64_t column,
                        const SnapshotRenderContext& context, std::u32string_view display) {
        const Attribute attribute = row.line.arena()->attribute(row.line[column]);
        // Blinking text in its hidden phase loses its characters but keeps its attributes in the
        // picture.
        const bool isHidden =
            attribute.style.contains(CharacterStyle::blink) && !context.style.textBlinkVisible;
        const SnapshotTextAttributes drawn = cellAttributes(attribute, false, context);
        if (!isHidden) picture += cellText(display.empty() ? row.text(column) : display);
        // The red part of the drawn colour brings in the palette and the view's colour settings,
        // which the cell's own attribute doesn't show. Cells with the default attribute leave it
        // out.
        if (attribute != Attribute{})
            picture +=
                "{" + attribute.sgrParameters() + "/" + std::to_string(drawn.foregroundColor.red) + "}";
    }

    std::vector<std::string> rows_;
};

/// Does what programs and people do to a terminal, at random.
class Commotion {
  public:
    // The generator gives the same numbers for the same seed, so a failure that names its seed can
    // be run again.
    Commotion(FramedTerminal& framed, unsigned seed) : framed_(framed), random_(seed) {}

    /// Returns what was done, for the message.
    std::string step() {
        // Five of the sixteen numbers have a step of their own, and the other eleven print.
        switch (number(16)) {
        case 0: return select();
        case 1: return scroll();
        case 2: return resize();
        case 3: return changeView();
        // Refreshes the snapshot without preparing a frame. What it takes in must still be named
        // by a later region, or the partial picture stays old.
        case 4: framed_.owner.updateSnapshot(framed_.view); return "caret";
        default: return print();
        }
    }

  private:
    int number(int below) { return static_cast<int>(random_() % static_cast<unsigned>(below)); }
    // Puts a number from 0 to 11 in place of each #, so "\x1b[#;#H" may become "\x1b[3;11H". Zeros
    // and places outside the grid are wanted too.
    std::string numbers(std::string_view format) {
        std::string text;
        for (const char character : format)
            text += character == '#' ? std::to_string(number(12)) : std::string(1, character);
        return text;
    }

    std::string print() {
        // The colour sequence varies just the red part, the one that the painter writes down.
        static const std::string_view pieces[] = {
            "\x1b[#;#H",   "\x1b[#;#H",   "hello",          "a longer line of text that wraps",
            "\r\n",        "\n",          "שלום",           "ab אבגדהוזחט cd",
            "漢字",        "e\xCC\x81",   "\x1b[5mx\x1b[m", "\x1b[3#mcolour\x1b[m",
            "\x1b[#K",     "\x1b[J",      "\x1b[2J",        "\x1b[#L",
            "\x1b[#M",     "\x1b[#@",     "\x1b[#P",        "\x1b[#X",
            "\x1b[2;#r",   "\x1b[r",      "\x1bM",          "\x1b[#S",
            "\x1b[#T",     "\x1b#6",      "\x1b#5",         "\x1b[?1049h",
            "\x1b[?1049l", "\x1b[?5h",    "\x1b[?5l",       "\x1b]4;3;rgb:#1/22/33\x07",
            "\x1b[?2026h", "\x1b[?2026l", "\x1b[!p",        "\x1b[3J",
        };
        std::string text;
        // Counting down to 0 joins one to four pieces into a single feed.
        for (int i = number(4); i >= 0; --i) text += numbers(pieces[number(std::size(pieces))]);
        framed_.feed(text);
        return testing::PrintToString(text);
    }
    std::string select() {
        framed_.withTerminal([&](Terminal& terminal) {
            // Columns go up to 19 and may lie beyond the right edge, and the two ends can come in
            // either order.
            const auto place = [&] { return Position{number(20), terminal.buffer().yDisp() + number(6)}; };
            if (number(3) == 0)
                framed_.selection->selectNone();
            else
                framed_.selection->setSelection(place(), place());
        });
        return "select";
    }
    std::string scroll() {
        framed_.withTerminal([&](Terminal& terminal) {
            Buffer& buffer = terminal.buffer();
            // Goes at most four rows above the bottom and not before row 0. The flag below has to
            // agree with the position, since it tells whether the user has left the bottom.
            buffer.setYDisp(std::max<std::int64_t>(0, buffer.yBase() - number(5)));
            terminal.userScrolling = buffer.yDisp() != buffer.yBase();
        });
        return "scroll";
    }
    std::string resize() {
        const FrameTerminalSize size{.cols = 8 + number(8), .rows = 3 + number(5)};
        framed_.view.fitGrid(size.cols, size.rows, 1);
        // The view has its new size at once, while the terminal's size waits in the mailbox for
        // the next request.
        framed_.owner.mailbox.state.withLock([&](auto& state) { state.pendingSize = size; });
        return "resize";
    }
    std::string changeView() {
        // None of these touches the terminal, so the owner has to notice the change from the view
        // alone.
        FrameViewState& view = framed_.view;
        switch (number(4)) {
        case 0: view.useBrightColors = !view.useBrightColors; return "bright";
        case 1: view.textBlinkVisible = !view.textBlinkVisible; return "blink";
        case 2: view.highlightsAllSearchMatches = !view.highlightsAllSearchMatches; return "highlight";
        default:
            view.bidiHostPolicy = view.bidiHostPolicy == BidiHostPolicy::respectTerminal
                                      ? BidiHostPolicy::legacyLeftToRight
                                      : BidiHostPolicy::respectTerminal;
            return "policy";
        }
    }

    FramedTerminal& framed_;
    std::mt19937 random_;
};

/// The rows that a region names. One that doesn't reach the bottom covers a hair of the row below it.
std::pair<std::int64_t, std::int64_t> paintedRows(const FrameViewState& view, const platform::Rect& region) {
    const auto row = [&](double y) {
        return std::lround((view.viewFrameHeight - y) / view.cellDimension.height);
    };
    // With a frame 60 high and cells of 10, a region from y 20 to 50 gives first row 1 and last
    // row 4 - 2 = 2. One that reaches y 0 ends with row 6 - 1 = 5. The row below isn't painted, so
    // a change there that the region doesn't name is still found.
    return {row(region.maxY()), row(region.y) - (region.y > 0 ? 2 : 1)};
}

TEST(PartialRepaint, ShowsTheSameAsPaintingEverything) {
    for (unsigned seed = 0; seed < 40; ++seed) {
        FramedTerminal framed({.cols = 12, .rows = 6});
        // The limit is far beyond the length of a run, so a slow machine can't cut the search
        // short and change the matches.
        framed.search->engine().visibleMatchTimeLimit = std::chrono::hours(1);
        // The letter occurs in several of the printed pieces, so matches come and go with the
        // text.
        framed.search->highlightPatterns[SearchHighlightOwner::host] = {.term = "l", .options = {}};
        Commotion commotion(framed, seed);
        StandInPainter partial;
        std::string done;
        for (int i = 0; i < 300; ++i) {
            done += "\n" + commotion.step();
            // Leaves out a frame after every third step, so the next one has to cover the changes
            // of two steps.
            if (i % 3 == 1) continue;
            const std::optional<PreparedFrame> frame = framed.frame();
            if (!frame) continue; // the program holds its screen back
            StandInPainter whole;
            // Both painters read the same snapshot within one call, so a difference can come only
            // from the rows chosen.
            framed.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
                whole.paint(snapshot, 0, snapshot.rowCount - 1);
                // A frame without a region claims that nothing changed, and the comparison below
                // still checks that.
                if (!frame->region) return;
                const auto [first, last] = paintedRows(framed.view, *frame->region);
                partial.paint(snapshot, first, last);
            });
            ASSERT_EQ(partial.rows(), whole.rows()) << "seed " << seed << ", step " << i << done;
        }
    }
}

} // namespace

} // namespace cobaltine
