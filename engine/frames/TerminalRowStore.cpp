/*
 * Packs cells for lines that share one arena, which holds the styles and the characters made of
 * several scalars. `setCell` checks the line, column and text, has the arena pack the cell, and
 * writes to the line only as its last step. The capacity queries read the counts of the same
 * arena.
 */
#include "engine/frames/TerminalRowStore.h"

#include "platform/Text.h"

#include <algorithm>
#include <string>

namespace cobaltine {

namespace {

WidthState widthState(int width) {
    if (width == 2) return WidthState::wide;
    return width == 0 ? WidthState::spacerTail : WidthState::narrow;
}

std::int64_t stylesInUse(const CellArena& arena) {
    return arena.attributeCount() - 1; // but for the default one
}

} // namespace

std::unique_ptr<BufferLine> TerminalRowStore::makeLine(std::int64_t columns) const {
    return std::make_unique<BufferLine>(std::max<std::int64_t>(columns, 1), arena_, BufferLine::Blank{});
}

bool TerminalRowStore::setCell(BufferLine& line, std::int64_t column, const Cell& cell) {
    // A packed cell is read back through the arena of its line, so a line with another arena can't
    // take it.
    if (!owns(line) || column < 0 || column >= line.count() || !platform::isValidUtf8(cell.text))
        return false;
    CharData data{
        .widthState = widthState(cell.width), .isProtected = cell.isProtected, .attribute = cell.attribute};
    std::u32string scalars;
    for (std::string_view rest = cell.text; !rest.empty();) scalars += platform::takeScalar(rest);
    // One scalar needs `code` alone. For several, `code` has the first and the list has all of
    // them: "e" with U+0301 gives U+0065 and a list of two. The move empties `scalars`, so it
    // comes last.
    if (!scalars.empty()) data.code = scalars.front();
    if (scalars.size() > 1) data.graphemeScalarValues = std::move(scalars);
    const std::optional<PackedCell> packed = arena_->pack(data);
    if (!packed) return false;
    *line.edit({column, column + 1}) = *packed;
    return true;
}

void TerminalRowStore::setLineState(BufferLine& line, const LineState& state) {
    line.setWrapped(state.isWrapped);
    line.setRenderMode(state.renderMode);
    line.setBidiState(state.bidiState);
}

void TerminalRowStore::clear(BufferLine& line) {
    if (owns(line)) line.fill(PackedCell{});
}

std::int64_t TerminalRowStore::remainingStyleCapacity() const {
    return std::max<std::int64_t>(arena_->capacity().attributes - stylesInUse(*arena_), 0);
}

std::int64_t TerminalRowStore::remainingGraphemeCapacity() const {
    return std::max<std::int64_t>(arena_->capacity().graphemes - arena_->graphemeCount(), 0);
}

bool TerminalRowStore::isNearCapacity() const {
    const auto isNearlyFull = [](std::int64_t used, std::int64_t capacity) {
        // Multiplying keeps this in whole numbers: of 100 entries, 90 give 900 >= 900 and count as
        // nearly full, 89 don't.
        return used * 10 >= capacity * 9;
    };
    return isNearlyFull(stylesInUse(*arena_), arena_->capacity().attributes) ||
           isNearlyFull(arena_->graphemeCount(), arena_->capacity().graphemes);
}

} // namespace cobaltine
