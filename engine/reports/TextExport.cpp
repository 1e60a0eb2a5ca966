/*
 * Turns rows of a buffer into text, either all of them encoded as bytes or a stretch between two
 * positions. getText orders and limits its positions, then joins the fragments from
 * getSelectedLines, so both give the same text. There a line feed stands only before a row that
 * isn't wrapped, while getBufferAsData puts one after each row that it could encode.
 */
#include "engine/reports/TextExport.h"

#include "engine/model/GraphemeBreaker.h"
#include "engine/terminal/Terminal.h"
#include "platform/TextEncoder.h"

#include <algorithm>

namespace cobaltine {

namespace {

std::string textOf(const BufferLine& line, std::int64_t start, std::optional<std::int64_t> end) {
    std::string text = line.translateToString({.trimRight = true,
                                               .startCol = std::max<std::int64_t>(start, 0),
                                               .endCol = end,
                                               .skipNullCellsFollowingWide = true});
    // Cells never written within the text arrive as U+0000 and are made spaces here, before
    // anything is counted or encoded.
    std::ranges::replace(text, '\0', ' ');
    return text;
}

/// Of the text of a row, which holds no line break.
std::int64_t characterCount(std::string_view text) {
    // Bytes and characters are the same number in ASCII, except that a carriage return and a line
    // feed form one character. The shortcut therefore relies on the row holding no line break.
    const bool isAscii = std::ranges::all_of(text, [](unsigned char byte) { return byte < 0x80; });
    if (isAscii) return std::ssize(text);
    std::int64_t count = 0;
    for (; !text.empty(); text.remove_prefix(firstCharacterLength(text))) ++count;
    return count;
}

LineFragment fragment(std::string text, std::int64_t row, std::int64_t column) {
    // Counted before the text is moved into the fragment, since the moved string could no longer
    // be measured.
    const std::int64_t length = characterCount(text);
    return {.text = std::move(text), .line = row, .location = column, .length = length};
}

} // namespace

std::string getBufferAsData(Terminal& terminal, BufferKind kind, std::string_view encoding) {
    const CircularBufferLineList& lines = bufferOf(terminal, kind).lines();
    auto encoder = platform::TextEncoder::open(encoding);
    std::string data;
    // An encoding that can't be opened leaves no encoder, so the loop never starts and the result
    // is empty.
    for (std::int64_t row = 0; encoder && row < lines.count(); ++row)
        if (const auto line = encoder->encode(textOf(lines[row], 0, {}))) data += *line + '\n';
    return data;
}

std::string getText(const Terminal& terminal, Position start, Position end) {
    const Buffer& buffer = terminal.buffer();
    const std::int64_t lineCount = buffer.lines().count();
    if (end < start) std::swap(start, end);
    if (start == end || start.row < 0 || start.row >= lineCount) return "";
    // The start is at or before the end and on an existing row by now, so lowering the end's row
    // can't put it above the start's.
    end.row = std::min(end.row, lineCount - 1);

    std::string text;
    for (const Line& line : getSelectedLines(buffer, start, end))
        for (const LineFragment& piece : line.fragments())
            if (piece.text) text += *piece.text;
    return text;
}

// Both rows have to exist and the start must not come after the end; getText sees to that, and any
// other caller has to do the same.
std::vector<Line> getSelectedLines(const Buffer& buffer, Position start, Position end) {
    const CircularBufferLineList& lines = buffer.lines();
    // A screen without scrollback that has become narrower keeps the cells that it no longer shows.
    const auto endOf = [&](std::int64_t row) {
        return row == end.row ? std::min(end.col, buffer.cols()) : buffer.cols();
    };
    // There is one line from the beginning, so `back()` is valid even if the first row has no
    // content and adds no fragment.
    std::vector<Line> result(1);
    if (lines[start.row].hasAnyContent())
        result.back().append(
            fragment(textOf(lines[start.row], start.col, endOf(start.row)), start.row, start.col));

    std::int64_t last = end.row;
    while (last > start.row && !lines[last].hasAnyContent()) --last;
    for (std::int64_t row = start.row + 1; row <= last; ++row) {
        // The line feed belongs to the line that ends, with the row before as its place and -1 as
        // its column because no cell holds it. The rows "a", "b" wrapped and "c" give two lines,
        // "ab" with a line feed and "c".
        if (!lines[row].isWrapped()) {
            result.back().append({.text = "\n", .line = row - 1, .location = -1, .length = 1});
            result.emplace_back();
        }
        result.back().append(fragment(textOf(lines[row], 0, endOf(row)), row, 0));
    }
    return result;
}

} // namespace cobaltine
