#include "engine/reports/LinkedLine.h"

#include "engine/model/Buffer.h"
#include "engine/reports/ImplicitLinks.h"
#include "platform/Text.h"

#include <algorithm>

namespace cobaltine {

using platform::TextRange;

namespace {

constexpr std::int64_t longestLink = 16'384; ///< in characters

bool goesOnBelow(std::int64_t row, const Buffer& buffer) {
    if (row + 1 >= buffer.lines().count()) return false;
    if (buffer.lines()[row + 1].wrapCause() != BufferLine::WrapCause::screenEdge) return false;
    const BufferLine& line = buffer.lines()[row];
    return line.count() <= buffer.cols() || line.getTrimmedLength() <= buffer.cols();
}

/// The part of a command that a cell belongs to. No link reaches from one to the next.
enum class Zone : std::uint8_t { output, prompt, input };

Zone zoneOf(PackedCell cell) {
    if (cell.content() == SemanticContent::input) return Zone::input;
    return promptKind(cell.content()) ? Zone::prompt : Zone::output;
}

std::u16string textOf(PackedCell cell, const CellArena& arena) {
    return cell.hasCharacter() ? platform::utf16FromUtf8(arena.text(cell)) : u" ";
}

} // namespace

LinkedLine::Rows LinkedLine::rowsAround(std::int64_t row, const Buffer& buffer) {
    const std::int64_t reach = longestLink / buffer.cols() + 1;
    Rows rows{.first = row, .end = row + 1};
    const auto comesFromAbove = [&] { return rows.first > 0 && goesOnBelow(rows.first - 1, buffer); };
    while (rows.first > row - reach && comesFromAbove()) --rows.first;
    while (rows.end <= row + reach && goesOnBelow(rows.end - 1, buffer)) ++rows.end;
    rows.isCutAbove = comesFromAbove();
    rows.isCutBelow = goesOnBelow(rows.end - 1, buffer);
    return rows;
}

LinkedLine::LinkedLine(Rows rows, const Buffer& buffer) : columns_(buffer.cols()) {
    std::optional<Zone> zone;
    for (std::int64_t row = rows.first; row < rows.end; ++row) {
        const BufferLine& line = buffer.lines()[row];
        rows_.push_back(stateOf(line));
        const std::int64_t length = line.trimmedLength(columns_);
        for (std::int64_t column = 0; column < length; ++column) {
            const PackedCell cell = line[column];
            if (column > 0 && !cell.hasCharacter() && line[column - 1].isWide()) continue;
            if (zone != zoneOf(cell)) pieces_.push_back(std::ssize(text_));
            zone = zoneOf(cell);
            text_ += textOf(cell, *line.arena());
            cells_.resize(text_.size(), {.row = static_cast<std::int32_t>(row - rows.first),
                                         .column = static_cast<std::int32_t>(column),
                                         .width = std::max(cell.columns(), 1)});
        }
    }
    findLinks();
}

void LinkedLine::findLinks() {
    for (std::size_t i = 0; i < pieces_.size(); ++i) {
        const std::int64_t start = pieces_[i];
        const std::int64_t end = i + 1 < pieces_.size() ? pieces_[i + 1] : std::ssize(text_);
        const auto piece = std::make_shared<const std::u16string>(text_.substr(start, end - start));
        for (const TextRange link : findImplicitLinks(piece))
            links_.push_back({link.start + start, link.end + start});
    }
}

bool LinkedLine::isUnchanged(Rows rows, const Buffer& buffer) const {
    if (buffer.cols() != columns_ || rows.end - rows.first != std::ssize(rows_)) return false;
    for (std::int64_t i = 0; i < std::ssize(rows_); ++i)
        if (rows_[i] != stateOf(buffer.lines()[rows.first + i])) return false;
    return true;
}

std::optional<LinkMatch> LinkedLine::linkAt(Position at, Rows rows) const {
    const auto place = [](const Cell& cell) { return Position{.col = cell.column, .row = cell.row}; };
    const Position wanted{.col = at.col, .row = at.row - rows.first};
    const auto cell = std::ranges::lower_bound(cells_, wanted, {}, place);
    if (cell == cells_.end() || place(*cell) != wanted) return std::nullopt;
    const std::int64_t unit = cell - cells_.begin();
    const auto link = std::ranges::upper_bound(links_, unit, {}, &TextRange::end);
    if (link == links_.end() || link->start > unit) return std::nullopt;
    if ((rows.isCutAbove && link->start == 0) || (rows.isCutBelow && link->end == std::ssize(text_)))
        return std::nullopt;

    LinkMatch match{
        .text = platform::utf8FromUtf16(std::u16string_view(text_).substr(link->start, link->length())),
        .row = at.row,
        .range = {},
        .isExplicit = false,
        .rowRanges = {}};
    for (const Cell& covered : std::span(cells_).subspan(link->start, link->length())) {
        const std::int64_t row = covered.row + rows.first;
        if (match.rowRanges.empty() || match.rowRanges.back().row != row)
            match.rowRanges.push_back({row, {covered.column, covered.column}});
        match.rowRanges.back().range.end = covered.column + covered.width;
    }
    match.range = std::ranges::find(match.rowRanges, at.row, &LinkMatch::RowRange::row)->range;
    return match;
}

} // namespace cobaltine
