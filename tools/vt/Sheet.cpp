/*
 * Draws a fixed set of sample lines into a PNG, to show how text and self-drawn characters look in
 * a font. Each line is split into cells with a column and a width, and the widest line sets the
 * width of the sheet. Only then can lines from right to left be turned around, as they align to
 * that common right edge. Every cell is then drawn alone, by the engine's renderer for its kind of
 * character or as shaped text. Lengths are in points, and the scale turns them into pixels.
 */
#include "tools/vt/Sheet.h"

#include "engine/frames/ArabicShaping.h"
#include "engine/frames/BidiMirroring.h"
#include "engine/glyphs/BlockElements.h"
#include "engine/glyphs/BoxDrawing.h"
#include "engine/glyphs/PowerlineRenderer.h"
#include "engine/model/GraphemeBreaker.h"
#include "platform/PixelGrid.h"
#include "platform/Text.h"
#include "platform/text/ShapedText.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <vector>

namespace {

using namespace cobaltine;
using platform::Font;

// The values are indexes into Sheet::fonts_, which has to list its fonts in this order.
enum class Style { normal, bold, italic, boldItalic };
enum class Direction { leftToRight, rightToLeft };

// The text is in reading order for both directions. The direction is stated with the line, not
// found from its characters, and a line needs at least one character.
struct Line {
    std::string text;
    Style style = Style::normal;
    Direction direction = Direction::leftToRight;
};

// An empty font means the default monospaced one, while an empty file is refused by parse().
struct Options {
    std::string file;
    std::string font;
    double size = 14;
    double scale = 1;
};

/// All characters of a range that the engine draws itself.
Line shapes(char32_t first, char32_t last) {
    Line line;
    // Below U+E000 the whole range is taken. Above it are private characters, of which only those
    // that the renderer knows are of use here.
    for (char32_t c = first; c <= last; ++c)
        if (c < 0xE000 || PowerlineRenderer::classify(c)) platform::appendScalar(line.text, c);
    return line;
}

std::vector<Line> contents() {
    std::vector<Line> lines;
    for (const Style style : {Style::normal, Style::bold, Style::italic, Style::boldItalic})
        lines.push_back(
            {.text = "Sphinx of black quartz 0O1lI| Щётки, объём, эй Ψυχή, ξύλο, ώρα", .style = style});
    lines.push_back({.text = "漢字かな交じり文 한국어 中文 हिन्दी में नमस्ते "
                             "😀👩‍💻🇨🇭🍎🖤⬜ "
                             "❤ "
                             "❤️ "
                             "x́ "
                             "é"});
    for (const char* text : {"שלום עולם (אבג) שָׁלוֹם", "السلام عليكم [لا] بِسْمِ"})
        lines.push_back({.text = text, .direction = Direction::rightToLeft});
    // These four lines form one picture: they must stay together and in this order, so that
    // strokes meet across the rows.
    for (const char* text : {
             "┌─┬─┐┏━┳━┓╔═╦═╗╭─┬─╮┍━┯━┑╓─╥─╖┎─┰─┒╒═╤═╕ ╲  ╱ ░░▒▒▓▓██ ▛▀▜ ",
             "│ │ │┃ ┃ ┃║ ║ ║│ │ ││ │ │║ ║ ║┃ ┃ ┃│ │ │  ╲╱  ░░▒▒▓▓██ ▌█▐ ",
             "├─┼─┤┣━╋━┫╠═╬═╣├─┼─┤┝━┿━┥╟─╫─╢┠─╂─┨╞═╪═╡  ╱╲  ░░▒▒▓▓██ ▙▄▟ ",
             "└─┴─┘┗━┻━┛╚═╩═╝╰─┴─╯┕━┷━┙╙─╨─╜┖─┸─┚╘═╧═╛ ╱  ╲ ░░▒▒▓▓██ ▞▚▞ ",
         })
        lines.push_back({.text = text});
    // Box drawing has 128 characters. Two lines of 64 keep it from making the whole sheet twice as
    // wide.
    for (const auto& [first, last] : {std::pair{U'\u2500', U'\u253F'}, // box drawing
                                      {U'\u2540', U'\u257F'},
                                      {U'\u2580', U'\u259F'},  // blocks
                                      {U'\uE0B0', U'\uE0D7'}}) // separators of status lines
        lines.push_back(shapes(first, last));
    return lines;
}

std::vector<TerminalBidi::Cell> cellsOf(std::string_view text) {
    std::vector<TerminalBidi::Cell> cells;
    std::int64_t column = 0;
    GraphemeBreaker breaker;
    while (!text.empty()) {
        const char32_t scalar = platform::takeScalar(text);
        // A break comes before the first scalar, so there is a cell for back() to give. A
        // combining mark brings no break and joins the cell of its letter.
        if (breaker.breaksBefore(scalar)) cells.emplace_back();
        cells.back().text += scalar;
    }
    // Widths wait until the cells are complete, as a later scalar can still change how wide a cell
    // is. For "漢字" the two cells start at columns 0 and 2.
    for (TerminalBidi::Cell& cell : cells) {
        cell.width = UnicodeUtil::columnWidth(cell.text);
        cell.logicalCol = column;
        column += cell.width;
    }
    return cells;
}

/// From the right, in the forms that join: what a terminal shows for a paragraph of such a script.
void turnAround(std::vector<TerminalBidi::Cell>& cells, std::int64_t columns) {
    // Joining depends on the neighbors in reading order, so the forms are found for all cells
    // before any text is changed.
    const auto forms = shapeArabicCells(cells);
    for (std::size_t i = 0; i < cells.size(); ++i) {
        TerminalBidi::Cell& cell = cells[i];
        // A joined form goes first, then the mirror image, as for a bracket; with neither, the
        // text stays.
        if (const auto shown = forms[i] ? forms[i] : mirroredText(cell.text, false)) cell.text = *shown;
        // In 80 columns, a cell of width 1 at column 0 moves to 79, and one of width 2 at column 3
        // to 75. The width is subtracted because a cell is placed by its left edge.
        cell.logicalCol = columns - cell.logicalCol - cell.width;
    }
}

class Sheet {
  public:
    // The regular font alone sets the size of the cells, so all styles share one grid.
    Sheet(const Font& font, double scale, std::vector<Line> lines)
        : fonts_{font, font.bold(), font.italic(), font.boldItalic()}, lines_(std::move(lines)) {
        const platform::FontMetrics& measures = font.metrics();
        const double height = std::ceil(measures.ascent + measures.descent + measures.leading);
        // Cells are whole pixels in size, so that neighboring shapes meet without a seam. An
        // advance of 8.4 points at scale 2 is 16.8 pixels, rounded to 17, which makes a cell 8.5
        // points wide.
        metrics_ = {
            .cellSize = {platform::nearestPixel(font.advance(font.glyph(U'W').value_or(0)) * scale) / scale,
                         platform::pixelAbove(height * scale) / scale},
            .scale = scale,
            .underlineThickness = measures.underlineThickness};
        // The leading lies below the text, so the baseline is raised by it along with the descent.
        baseline_ = std::ceil(measures.descent + measures.leading);
    }

    platform::Bitmap draw() const {
        std::vector<std::vector<TerminalBidi::Cell>> rows;
        std::int64_t columns = 0;
        for (const Line& line : lines_) {
            rows.push_back(cellsOf(line.text));
            // The last cell ends where its line ends. This relies on every line having a cell.
            columns = std::max(columns, rows.back().back().logicalCol + rows.back().back().width);
        }
        const auto pixels = [&](double points) {
            return int(platform::nearestPixel(points * metrics_.scale));
        };
        // The two extra columns and rows make a margin of one cell on each side.
        platform::Bitmap bitmap(pixels(metrics_.cellSize.width * double(columns + 2)),
                                pixels(metrics_.cellSize.height * double(rows.size() + 2)));
        platform::Canvas canvas(bitmap, metrics_.scale);
        canvas.fill({0, 0, 1e6, 1e6}, {1, 1, 1});
        for (std::size_t row = 0; row < rows.size(); ++row) {
            if (lines_[row].direction == Direction::rightToLeft) turnAround(rows[row], columns);
            // The y axis points up, so the first row gets the greatest y and the last one starts
            // one cell above the lower edge.
            const platform::Point origin{metrics_.cellSize.width,
                                         metrics_.cellSize.height * double(rows.size() - row)};
            for (const TerminalBidi::Cell& cell : rows[row])
                drawCell(cell, fonts_[std::size_t(lines_[row].style)], canvas, origin);
        }
        return bitmap;
    }

  private:
    void drawCell(const TerminalBidi::Cell& cell, const Font& font, platform::Canvas& canvas,
                  platform::Point origin) const {
        // The first scalar alone decides who draws the cell. Blocks are asked for by their
        // rectangles; a character without any falls through to the later tests and in the end to
        // the font.
        const char32_t character = cell.text[0];
        if (const auto rects = blockElementRects(character); !rects.empty()) {
            const BlockElementRenderItem item{cell.logicalCol, cell.width, character, rects, ink};
            drawBlockElements({&item, 1}, canvas, metrics_, origin);
        } else if (character >= 0x2500 && character < 0x2580) {
            const BoxDrawingRenderItem item{cell.logicalCol, cell.width, character, ink};
            drawBoxDrawings({&item, 1}, canvas, metrics_, origin);
        } else if (PowerlineRenderer::classify(character)) {
            const PowerlineRenderItem item{cell.logicalCol, cell.width, character, ink};
            drawPowerlineGlyphs({&item, 1}, RenderLineMode::single, canvas, metrics_, origin);
        } else {
            drawText(cell, font, canvas, origin);
        }
    }

    /// Other fonts than the sheet's may be too wide for its cells: their glyphs shrink to fit.
    void drawText(const TerminalBidi::Cell& cell, const Font& font, platform::Canvas& canvas,
                  platform::Point origin) const {
        std::string text;
        for (const char32_t scalar : cell.text) platform::appendScalar(text, scalar);
        const auto shaped = platform::shape(platform::utf16FromUtf8(text), font);
        if (shaped->runs.empty() || shaped->runs[0].glyphs.empty()) return;

        // The first glyph stands for the cell: its advance decides the size, and the others, such
        // as marks, keep their place relative to it.
        const platform::ShapedGlyph& first = shaped->runs[0].glyphs[0];
        const double advance = shaped->runs[0].font.advance(first.glyph);
        const double slot = metrics_.cellSize.width * double(cell.width);
        // Glyphs only ever shrink: an advance of 20 in a slot of 16 gives 0.8, one of 10 stays at
        // 1.
        const double shrink = advance > slot ? slot / advance : 1;
        // Only wide cells are centered. An advance of 14 in a slot of 17 starts 1.5 points to the
        // right, while a cell of width 1 starts at its left edge.
        const double left = origin.x + metrics_.cellSize.width * double(cell.logicalCol) +
                            (cell.width > 1 ? (slot - advance * shrink) / 2 : 0);
        // Each run may have another font, so the size is reduced run by run, by the same factor as
        // the distances between the glyphs.
        for (const platform::ShapedRun& run : shaped->runs) {
            std::vector<platform::PlacedGlyph> glyphs;
            for (const platform::ShapedGlyph& glyph : run.glyphs)
                glyphs.push_back({glyph.glyph,
                                  {left + (glyph.position.x - first.position.x) * shrink,
                                   origin.y + baseline_ + glyph.position.y * shrink}});
            canvas.drawGlyphs(run.font.withSize(run.font.size() * shrink), glyphs, ink);
        }
    }

    static constexpr platform::Color ink{0.1, 0.1, 0.2};

    std::vector<Font> fonts_; ///< by style
    std::vector<Line> lines_;
    CustomGlyphMetrics metrics_;
    double baseline_ = 0; ///< above a row's lower edge
};

double positiveNumber(std::string_view text, double limit) {
    double number = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    // The range is tested by what must hold and then negated, which also refuses "nan", for which
    // every comparison is false. The check of the end refuses "12pt".
    if (error != std::errc() || end != text.end() || !(number > 0 && number <= limit))
        throw vt::BadArguments(std::string(text) + " is not above 0 and at most " +
                               platform::formatted("%g", limit));
    return number;
}

Options parse(vt::Arguments arguments) {
    Options options;
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        const std::string_view argument = arguments[i];
        // Anything without two dashes is the file, and the last one given wins.
        if (!argument.starts_with("--")) {
            options.file = argument;
            continue;
        }
        // The next argument is taken as the value whatever it looks like, so "--font --size" asks
        // for a font named "--size".
        if (++i == arguments.size()) throw vt::BadArguments(std::string(argument) + " of what?");
        if (argument == "--font")
            options.font = arguments[i];
        else if (argument == "--size")
            options.size = positiveNumber(arguments[i], 100);
        else if (argument == "--scale")
            options.scale = positiveNumber(arguments[i], 10);
        else
            throw vt::BadArguments("no option '" + std::string(argument) + "'");
    }
    if (options.file.empty()) throw vt::BadArguments("which file to draw into?");
    return options;
}

int run(vt::Arguments arguments) {
    const Options options = parse(arguments);
    const auto font =
        options.font.empty() ? Font::monospaced(options.size) : Font::named(options.font, options.size);
    if (!font) throw vt::BadArguments("no font '" + options.font + "'");
    // Bad arguments leave by an exception, but a file that cannot be written gives a message and
    // the exit code 1.
    if (Sheet(*font, options.scale, contents()).draw().writePng(options.file)) return 0;
    std::fprintf(stderr, "vt: cannot write %s\n", options.file.c_str());
    return 1;
}

} // namespace

// constinit demands a constant initializer, so the command is ready before any dynamic
// initialization runs.
constinit const vt::Command vt::sheet{"sheet", "FILE.png [--font NAME] [--size POINTS] [--scale S]", run};
